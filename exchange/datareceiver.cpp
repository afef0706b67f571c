/*
 * Receives streams on a listening thread and emits them on the thread of the receiver. Each
 * message goes through `AddData`, which first fetches the content if the message only announces a
 * file, then queues `handOver` and lets the sender have its answer. `Initialize` starts the thread
 * before it publishes the identity; `Terminate` withdraws the identity before it stops the thread.
 */
#include "exchange/datareceiver.h"

#include "exchange/dataanalyzer.h"
#include "platform/codepage.h"
#include "platform/messages.h"
#include "platform/system.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

// A running `QThread` must not be destroyed, so the thread has to end before the members go.
DataReceiver::~DataReceiver() { Terminate(); }

bool DataReceiver::Initialize(const QString &className, const QString &windowName, const QMap<QString, int> &properties)
{
    Terminate();
    m_log.line(u"Initialize() - 初期化処理開始");
    m_identity = {className, windowName, properties};
    // The sender takes 0 as a refusal, and may try again or send the stream as a file.
    const auto answer = [this](quint32 kind, const QByteArray &stream) {
        m_log.line(u"WM_COPYDATA - メッセージ受信");
        if (AddData(int(kind), stream)) {
            m_log.line(u"WM_COPYDATA - データ登録成功");
        } else {
            m_log.failure(u"WM_COPYDATA - データ登録失敗"_s);
            m_log.detail(u"  データタイプ：", u"%1byte"_s.arg(int(kind)));
            return 0;
        }
        if (m_log.isOpen())
            m_log.detail(u"  データサイズ：", u"%1byte"_s.arg(stream.size()));
        return 1;
    };

    // Lives on the listening thread and owns the `MessageReceiver`, which is therefore made and
    // deleted there too.
    auto *onThread = new QObject;
    onThread->moveToThread(&m_listening);
    connect(&m_listening, &QThread::finished, onThread, &QObject::deleteLater);
    m_listening.start();
    // The call below blocks until the lambda has run, so its references to local variables hold
    // and this is set before it is read.
    bool listening = false;
    QMetaObject::invokeMethod(
        onThread, [&] { listening = (new MessageReceiver(m_identity.socketName(), answer, onThread))->isListening(); },
        Qt::BlockingQueuedConnection);

    // Published only once the socket listens, so that no sender finds a name behind which nobody
    // answers yet.
    if (!listening || !m_identity.publish()) {
        m_log.failure(u"Initialize() - 受信用ウィンドウ初期化失敗"_s);
        m_log.detail(u"  クラス名：", className);
        m_listening.quit();
        m_listening.wait();
        return false;
    }
    m_log.line(u"Initialize() - 受信用ウィンドウ初期化成功");
    m_log.line(u"Initialize() - 初期化処理完了");
    return true;
}

void DataReceiver::Terminate()
{
    m_log.line(u"Terminate() - 終了処理開始");
    if (m_listening.isRunning()) {
        m_identity.withdraw();
        m_listening.quit();
        m_listening.wait();
        // Only after `wait` can no further stream be queued. This drops every queued call to this
        // object, not just those of `handOver`.
        QCoreApplication::removePostedEvents(this, QEvent::MetaCall);
    }
    m_identity = {};
    m_log.line(u"Terminate() - 終了処理完了");
}

bool DataReceiver::SetProperty(const QString &name, int value)
{
    if (!m_listening.isRunning()) {
        m_log.line(u"プロパティセット失敗");
        return false;
    }
    m_identity.properties.insert(name, value);
    m_log.line(u"プロパティセット");
    m_log.detail(u"  プロパティ名：", name);
    m_log.detail(u"  値：", QString::number(value));
    return m_identity.publish();
}

bool DataReceiver::BeginLogging(const QString &fileName, int flags)
{
    return m_log.open(fileName, flags, u"ＸＥＬ４ モジュール間データ通信ログ"_s);
}

bool DataReceiver::AddData(int dataType, QByteArray stream)
{
    if (dataType == FileAnnouncement) {
        stream = ReadDataFromFile(stream);
        // The command number of a leading command block lies at byte 8: a stream that begins with
        // command 105 is handed over as type 105.
        dataType = stream.size() >= 12 ? int32At(stream, 8) : 0;
    }
    // Covers an empty message as well as a file that could not be read.
    if (stream.isEmpty())
        return false;
    if (m_log.isOpen()) {
        m_log.line(u"AddData() - データコピー成功");
        m_log.detail(u"  データサイズ：", QString::number(stream.size()));
        m_log.detail(u"  データ内容：", {});
        m_log.dump(stream);
    }
    QMetaObject::invokeMethod(this, [=, this] { handOver(dataType, stream); }, Qt::QueuedConnection);
    return true;
}

void DataReceiver::handOver(int dataType, const QByteArray &stream)
{
    m_log.line(u"APM_DATA_RECEIVED - イベント発行/アプリ側処理開始");
    emit OnDataArrived(dataType, stream);
    m_log.line(u"APM_DATA_RECEIVED - アプリ側処理終了");
}

/// Only a plain file of this user that a sender has put into the temporary folder: no link, no way out of the folder.
static bool openAnnounced(const QString &path, QFile &file)
{
    const QString name = QFileInfo(path).fileName();
    // Only the last component is put back behind the folder, so a path with a subfolder or with
    // dots in between does not match.
    if (path != Qmi_GetTempFolder() + u'/' + name || !name.startsWith(AnnouncedFilePrefix))
        return false;
    // `O_NOFOLLOW` refuses a link as the last component, and `O_NONBLOCK` keeps a named pipe from
    // holding up the listening thread.
    const int handle = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    struct stat status{};
    if (handle < 0 || !file.open(handle, QIODevice::ReadOnly, QFile::AutoCloseHandle))
        return false;
    // Asked of the open handle and not of the path, so the answers concern the very file that is
    // read.
    return ::fstat(handle, &status) == 0 && S_ISREG(status.st_mode) && status.st_uid == ::geteuid() &&
           status.st_nlink == 1 && status.st_size <= std::numeric_limits<int>::max();
}

QByteArray DataReceiver::ReadDataFromFile(const QByteArray &announcement)
{
    const auto refuse = [this](QStringView why) {
        m_log.failure(u"ReadDataFromFile() - %1"_s.arg(why));
        return QByteArray();
    };
    m_log.line(u"ReadDataFromFile() - ファイル経由でコマンドを受信");
    // A command block takes the first 20 bytes. The string block behind it has its length at 28
    // and the path from 32.
    if (announcement.size() < 32)
        return refuse(u"受信サイズ不正");
    if (int32At(announcement, 8) != FileAnnouncement)
        return refuse(u"受信データ部コマンド不正");
    const int length = int32At(announcement, 28);
    if (length < 0 || length > announcement.size() - 32)
        return refuse(u"受信データ部サイズ不正");

    const QString path = fromStoredText(announcement.mid(32, length));
    m_log.detail(u"  ファイルパス：", path);
    QFile file;
    if (!openAnnounced(path, file))
        return refuse(u"ファイルオープンに失敗");
    m_log.detail(u"  データサイズ：", QString::number(file.size()));
    const QByteArray stream = file.read(file.size());
    if (stream.size() != file.size())
        return refuse(u"ファイル読み込みに失敗");
    return stream;
}
