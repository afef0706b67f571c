#include "platform/system.h"
#include "platform/threads.h"

#include <QFile>
#include <QStandardPaths>
#include <chrono>
#include <future>
#include <spawn.h>
#include <sys/wait.h>

using namespace Qt::StringLiterals;

namespace
{
bool isWave(const QString &path)
{
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return false;
    const QByteArray head = file.read(12);
    return head.startsWith("RIFF") && head.endsWith("WAVE");
}

/// Runs a player until it ends; posix_spawn, because a fork of a program with a large scene takes its time.
bool play(const QString &player, const QByteArray &path)
{
    const QByteArray program = QFile::encodeName(QStandardPaths::findExecutable(player));
    char *arguments[] = {const_cast<char *>(program.constData()), const_cast<char *>(path.constData()), nullptr};
    pid_t process = 0;
    int status = -1;
    return !program.isEmpty() &&
           posix_spawn(&process, program.constData(), nullptr, nullptr, arguments, environ) == 0 &&
           waitpid(process, &status, 0) == process && status == 0;
}
} // namespace

int Qmi_PlaySound(const QString &path, int mode)
{
    if (!isWave(path))
        return -1;
    const auto end = std::make_shared<std::promise<void>>();
    std::jthread player = tryThread([end, name = QFile::encodeName(path)](std::stop_token) {
        // The first one that finds its sound server or device.
        for (const QString &player : {u"paplay"_s, u"pw-play"_s, u"aplay"_s})
            if (play(player, name))
                break;
        end->set_value();
    });
    if (!player.joinable())
        return -1;
    player.detach();
    if (mode == 1)
        end->get_future().wait_for(std::chrono::seconds(10));
    return 0;
}
