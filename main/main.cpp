#include "main/mainwindow/mainwindow.h"

#include "controls/style.h"
#include "engine/session.h"

#include <QApplication>

int main(int argc, char **argv)
{
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    QApplication application(argc, argv);
    applyStyle(application);
    Engine engine;
    Qmi_Initialize();
    MainWindow window;
    window.resize(1280, 800);
    window.show();
    return application.exec();
}
