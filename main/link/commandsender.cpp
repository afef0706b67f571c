/*
 * Collects blocks in one stream and sends them to a partner's window, which is remembered between
 * commands. PostCommand() empties the stream and SendCommand() delivers the bytes, looking for the
 * window again when it is gone.
 */
#include "main/link/commandsender.h"

#include "main/foundation/settings.h"
#include "main/materials/textures.h"
#include "platform/folders.h"

using namespace Qt::StringLiterals;

CommandSender::CommandSender(std::function<void(const QString &)> report) : m_report(std::move(report))
{
    m_sender.RetryCount = 3;
    if (Settings::Logging.value())
        m_sender.BeginLogging(userDataFolder() + u"/SendLog.txt"_s, 0);
}

void CommandSender::MakeTextureTable()
{
    QStringList files;
    // Collected first because the block opens with the number of files.
    for (const RX_MAIN::UsedTexture &used : RX_MAIN::CollectUsedTextures())
        files.append(used.path);
    m_stream.SetTextureBlock(u"全体"_s, 0, int(files.size()));
    for (const QString &file : files)
        m_stream.SetTexture(file);
    m_stream.EndTextureTable();
}

bool CommandSender::PostCommand(int target, int command)
{
    const QByteArray stream = m_stream.MakeSendData();
    // Cleared before sending, so a failed command leaves no blocks for the next one.
    m_stream.ClearSendData();
    return !stream.isEmpty() && SendCommand(target, command, stream);
}

bool CommandSender::findPartner(int target, int command)
{
    const QString property = suiteProperty(target), className = target == LinkDesigner ? property : QString();
    // Zero after a failed search makes the next command search again.
    m_LastTarget =
        m_sender.SetSendWindow(SuiteTitle.toString(), className, property, 1) == DataSender::Done ? target : 0;
    if (m_LastTarget == 0)
        m_report(
            u"SendCommand 送信先のウィンドウが見つかりませんでした。送信先：%1　コマンドタイプ：%2"_s.arg(target).arg(
                command));
    return m_LastTarget != 0;
}

bool CommandSender::SendCommand(int target, int command, const QByteArray &stream)
{
    if (suiteProperty(target).isEmpty())
        return false;
    m_sender.CdsData = command;
    // Another target than last time is treated like a lost window, which leads to a search before
    // anything is sent.
    DataSender::Result result = target == m_LastTarget ? m_sender.SendCommand(stream) : DataSender::TargetGone;
    if (result == DataSender::TargetGone) { // it may have been started again
        if (!findPartner(target, command))
            return false;
        // Tried once more only; a second loss is reported as a failure.
        result = m_sender.SendCommand(stream);
    }
    if (result != DataSender::Done)
        m_report(u"SendCommand コマンドの送信に失敗しました。ErrNum：%1"_s.arg(result));
    else if (m_sender.SendResult() != 1)
        m_report(u"SendCommand コマンドの送信が失敗で返されました。コマンドタイプ：%1"_s.arg(command));
    return result == DataSender::Done && m_sender.SendResult() == 1;
}
