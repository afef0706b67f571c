#include <QApplication>
#include <QMainWindow>

int main(int argc, char **argv)
{
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    QApplication application(argc, argv);
    QMainWindow window;
    window.setWindowTitle(QStringLiteral("3D Domiva Designer"));
    window.resize(1280, 800);
    window.show();
    return application.exec();
}
