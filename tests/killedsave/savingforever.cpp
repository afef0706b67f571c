// The design program with a user who renames the first part and saves, again and again. It prints the new name before
// each save.

#include "engine/scene.h"
#include "engine/session.h"
#include "main/app/startup.h"
#include "main/commands/document.h"
#include "main/mainwindow/mainwindow.h"

#include <QApplication>
#include <cstdio>

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    Engine engine;
    const auto window = startProgram({.file = {}, .hidden = true});
    if (!OpenHandedOverFile(QCoreApplication::arguments().value(1)))
        return EXIT_FAILURE;
    const int part = Qmi_GetChildPartsIndex(0, 0);
    do {
        const int version = Qmi_GetPartsName(part).toInt() + 1;
        Qmi_SetPartsName(part, QString::number(version));
        std::printf("%d\n", version);
        std::fflush(stdout);
    } while (Mai_WriteRxFile(SaveOverwrite));
    return EXIT_FAILURE;
}
