#include "main/mainwindow/mainwindow.h"

#include "controls/style.h"
#include "engine/session.h"
#include "main/mainwindow/startup.h"

#include <QApplication>

int main(int argc, char **argv)
{
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    QApplication application(argc, argv);
    applyStyle(application);
    Engine engine;
    const auto window = startProgram(startOptions(QCoreApplication::arguments().mid(1)));
    return application.exec();
}
