#include "controls/program.h"

#include "controls/pictures.h"
#include "controls/style.h"
#include "platform/threads.h"

using namespace Qt::StringLiterals;

namespace
{
QtMessageHandler usualHandler;

/// Qt tells of each display that it tries, and aborts when none will do.
void tellOfMissingDisplay(QtMsgType type, const QMessageLogContext &context, const QString &message)
{
    if (type == QtFatalMsg) {
        fputs("画面（ディスプレイ）に接続できないため、起動できません。\n", stderr);
        std::_Exit(EXIT_FAILURE);
    }
    if (!QByteArrayView(context.category).startsWith("qt.qpa"))
        usualHandler(type, context, message);
}

int &readyForDisplay(int &argc, char **argv, const ProgramUsage &usage)
{
    answerCommandLine(argc, argv, usage);
    if (!holdThreads()) {
        fputs("このユーザーのプログラムが多すぎるため、起動できません。\n", stderr);
        std::_Exit(EXIT_FAILURE);
    }
    usualHandler = qInstallMessageHandler(tellOfMissingDisplay);
    return argc;
}
} // namespace

Program::Program(int &argc, char **argv, const ProgramUsage &usage, const QString &desktopEntry)
    : QApplication(readyForDisplay(argc, argv, usage), argv)
{
    qInstallMessageHandler(usualHandler);
    if (!usage.readsDashes)
        for (const QString &argument : arguments().mid(1)) // Qt has taken its own
            if (argument.startsWith(u'-'))
                refuseOption(argument);
    setApplicationName(desktopEntry); // the class of the windows on X11
    setDesktopFileName(desktopEntry); // their name on Wayland
    applyStyle(*this);
    setWindowIcon(Pictures::icon(u"program"_s));
}
