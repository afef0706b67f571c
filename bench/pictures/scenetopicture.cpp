// Writes what the perspective pane shows of a scene file or script, with the whole scene fitted. Needs no
// window system.

#include "engine/files.h"
#include "engine/session.h"
#include "engine/views.h"

#include <QCoreApplication>

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    const QSize size(arguments.value(3).toInt(), arguments.value(4).toInt());
    if (arguments.size() != 5 || size.isEmpty()) {
        fputs("usage: scene-to-picture FILE PICTURE WIDTH HEIGHT\n", stderr);
        return 2;
    }
    const Engine engine;
    if (Qmi_LoadFile(-1, arguments[1]) < 0 && Qmi_LoadScript(0, arguments[1]) < 0) {
        fprintf(stderr, "%s is neither a scene file nor a script.\n", argv[1]);
        return 1;
    }
    Qmi_ViewInitialize();
    Qmi_SetScreenSize(3, size.width(), size.height());
    Qmi_ViewWholePerspective(0);
    constexpr int Quick = 80; // packs a PNG file less tightly
    if (!Qmi_RenderPicture(3, size).save(arguments[2], nullptr, Quick)) {
        fprintf(stderr, "%s could not be written.\n", argv[2]);
        return 1;
    }
}
