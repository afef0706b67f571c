// Keeps a picture of the whole screen in a file, for programs on a virtual display: screenshot FILE

#include <QGuiApplication>
#include <QPixmap>
#include <QSaveFile>
#include <QScreen>
#include <QTimer>

int main(int argc, char **argv)
{
    QGuiApplication application(argc, argv);
    if (application.arguments().size() != 2)
        return 1;
    QTimer timer;
    QImage last;
    QObject::connect(&timer, &QTimer::timeout, &application, [&] {
        const QImage screen = application.primaryScreen()->grabWindow(0).toImage();
        if (screen == last)
            return;
        last = screen;
        QSaveFile file(application.arguments()[1]); // never a half written picture
        if (file.open(QIODevice::WriteOnly) && screen.save(&file, "PNG"))
            file.commit();
    });
    timer.start(1000);
    return application.exec();
}
