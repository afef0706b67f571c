/*
 * Collects what a support mail contains: address, subject, text, picture and logs. The log helpers
 * gather candidate paths without checking that each exists, and inquiryMail drops the unusable
 * ones at the end. Files made on the way go into the caller's folder, which must outlast the
 * mail's use of them.
 */
#include "support/inquiry.h"

#include "companions/archives.h"
#include "platform/folders.h"
#include "platform/system.h"
#include "platform/usersettings.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{
/// Of the logs "prefix<number>.log" with numbers above 1, the highest first.
QStringList numberedLogs(const QDir &logs, const QString &prefix, int most)
{
    // Sorting by number instead of by name puts 10 before 9. From "diruva12.log" the prefix and
    // the four characters of ".log" are cut, leaving 12; a rest that isn't a number reads as 0 and
    // is skipped.
    std::map<qint64, QString, std::greater<>> byNumber;
    for (const QString &name : logs.entryList({prefix + u"*.log"_s}, QDir::Files))
        if (const qint64 number = name.mid(prefix.size()).chopped(4).toLongLong(); number > 1)
            byNumber[number] = logs.filePath(name);
    QStringList paths;
    for (const auto &[number, path] : byNumber)
        paths += path;
    return paths.mid(0, most);
}

/// Each of these tells of a run that has not ended properly, or still goes on.
QString packedRunLogs(const QDir &logs, const QString &folder)
{
    // One failed addition gives up the whole archive and returns an empty path. Without any such
    // log the path names a file that was never made. The filter in inquiryMail removes both.
    const QString archive = folder + u"/3dkv_.glog.zip"_s;
    for (const QString &name : logs.entryList({u"3dkv_*.log"_s}, QDir::Files | QDir::Readable))
        if (ZipAdd(archive, logs.filePath(name)) < 0)
            return {};
    return archive;
}

QStringList logFiles(const QString &folder)
{
    const QDir logs(userDataFolder());
    return numberedLogs(logs, u"diruva"_s, 1) + numberedLogs(logs, u"proppane"_s, 1)
           << logs.filePath(u"3dkv.log"_s) << numberedLogs(logs, u"3dkvInfo_"_s, 2) << packedRunLogs(logs, folder)
           << logs.filePath(u"SendLog.txt"_s) << logs.filePath(u"ReceiveLog.txt"_s)
           << QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation) + u"/3DKVVE4/rittaika.rxs"_s;
}
} // namespace

QString supportAddress() { return installedText("Support", "MailAddress").trimmed(); }

QImage capturePicture()
{
    const QImage copied = QGuiApplication::clipboard()->image();
    const bool forbidden = !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"); // the screen would be black
    // A copied picture wins over the screen. Under Wayland the null image is returned, which tells
    // the caller that there is nothing to send.
    return copied.isNull() && !forbidden ? QGuiApplication::primaryScreen()->grabWindow(0).toImage() : copied;
}

Mail inquiryMail(const Inquiry &inquiry, const QString &folder, const QDateTime &now)
{
    Mail mail;
    mail.to = supportAddress();
    mail.subject = u"【3Dドミバデザイナー】サポート調査依頼"_s + now.toString(u"[yyMMdd-HHmm]");
    // All values are filled in by one call, so a "%1" typed into the message stays as it is
    // instead of being taken for a placeholder.
    mail.text = u"送信日： %1\n製品名： ３ＤドミバデザイナーVE4\nお名前： %2 %3\n%4\n通信欄： %5"_s.arg(
        now.toString(u"yyyy年MM月dd日 HH時mm分ss秒"), inquiry.familyName, inquiry.givenName, inquiry.report,
        inquiry.message);
    // The picture is attached only once it has been saved, so a failed save leaves the mail
    // without it.
    if (const QString jpeg = folder + u"/$stVE4.jpg"_s;
        !inquiry.capture.isNull() && inquiry.capture.save(jpeg, "JPEG", 60))
        mail.attachments += jpeg;
    if (inquiry.withLogs)
        mail.attachments += logFiles(folder);
    // Must stay behind the last addition, since the lists above may hold empty paths and files
    // that don't exist.
    mail.attachments.removeIf(
        [](const QString &path) { return !QFileInfo(path).isFile() || !QFileInfo(path).isReadable(); });
    return mail;
}
