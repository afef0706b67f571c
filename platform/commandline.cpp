/*
 * Goes through the arguments in order and ends the program at the first one with two dashes; plain
 * words and those with one dash pass. So "--help --other" shows the help and succeeds, while
 * "--other --help" is refused with code 2. Answers go to the standard output, refusals to the
 * error output.
 */
#include "platform/commandline.h"

#include "platform/usersettings.h"

#include <QFileInfo>
#include <span>

using namespace Qt::StringLiterals;

namespace
{
/// Without the ends of objects: there may be half an application.
[[noreturn]] void leave(int code)
{
    // std::_Exit doesn't write out buffers, so without this the text just printed could be lost in
    // a pipe.
    fflush(nullptr);
    std::_Exit(code);
}
} // namespace

void answerCommandLine(int argc, char **argv, const ProgramUsage &usage)
{
    const QString program = QFileInfo(QString::fromLocal8Bit(argv[0])).fileName();
    for (const char *argument : std::span(argv, size_t(argc)).subspan(1)) {
        const QString option = QString::fromLocal8Bit(argument);
        if (option == u"--help") {
            const QString call = (program + u' ' + usage.arguments).trimmed();
            printf("使い方: %s\n%s\n\n  --help     使い方を表示します\n  --version  バージョンを表示します\n",
                   qUtf8Printable(call), qUtf8Printable(usage.purpose));
            leave(EXIT_SUCCESS);
        }
        if (option == u"--version") {
            const QString version = storedText("VersionInfo", "CurrentVersion", Branch::Machine);
            printf("%s %s\n", qUtf8Printable(program), qUtf8Printable(version));
            leave(EXIT_SUCCESS);
        }
        if (option.startsWith(u"--"_s))
            refuseOption(option);
    }
}

void refuseOption(const QString &option)
{
    constexpr int WrongCall = 2;
    fprintf(stderr, "「%s」というオプションはありません。--help で使い方を表示します。\n", qUtf8Printable(option));
    leave(WrongCall);
}
