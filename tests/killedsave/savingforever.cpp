// The design program with a user who renames the first part again and again, and prints the new name before each time.
// With a file he saves it each time; without one he never does, and the names are milliseconds.

#include "engine/scene.h"
#include "engine/session.h"
#include "main/app/startup.h"
#include "main/commands/document.h"
#include "main/mainwindow/mainwindow.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QTimer>
#include <cstdio>

static void rename(int part, qint64 version)
{
    std::printf("%lld\n", static_cast<long long>(version));
    std::fflush(stdout);
    Qmi_SetPartsName(part, QString::number(version));
}

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    Engine engine;
    const auto window = startProgram({.file = {}, .hidden = true});
    const QString file = QCoreApplication::arguments().value(1);
    if (file.isEmpty()) {
        const int part = Qmi_CreateChildParts(0);
        QElapsedTimer time;
        time.start();
        QTimer work;
        work.callOnTimeout([&] { rename(part, time.elapsed()); });
        work.start(10);
        return QApplication::exec();
    }
    if (!OpenHandedOverFile(file))
        return EXIT_FAILURE;
    const int part = Qmi_GetChildPartsIndex(0, 0);
    do
        rename(part, Qmi_GetPartsName(part).toInt() + 1);
    while (Mai_WriteRxFile(SaveOverwrite));
    return EXIT_FAILURE;
}
