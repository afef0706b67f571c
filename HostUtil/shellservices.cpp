#include "HostUtil/shellservices.h"

#include "platform/codepage.h"
#include "platform/filecontent.h"
#include "platform/files.h"
#include "platform/mail.h"
#include "platform/system.h"

#include <QDesktopServices>
#include <QDir>
#include <QRegularExpression>
#include <QUrl>

using namespace Qt::StringLiterals;

bool HUTIL_RegistJumpList() { return KvzReg_RegisterAppID(); }

bool HUTIL_AddJumpList(const QString &path) { return !path.isEmpty() && KvzReg_AddToRecentDocs(path); }

bool ShellOpenCommand(const QString &document)
{
    const QFileInfo file(document);
    return file.exists() && QDesktopServices::openUrl(QUrl::fromLocalFile(file.absoluteFilePath()));
}

SendMailResult SendQ3DMail(const QString &address, const QString &subject, const QString &text,
                           const QString &attachment, const std::function<void()> &failedLater)
{
    const MailResult result =
        openMail({address, subject, text, attachment.isEmpty() ? QStringList() : QStringList{attachment}}, failedLater);
    return result == MailResult::Opened          ? MailHandedOver
           : result == MailResult::NoMailProgram ? MailUnavailable
                                                 : MailFailed;
}

QString GetStyleFileName(const QString &folder, const QString &styleFile)
{
    static const QRegularExpression separators(u"[, \r\t/]"_s);
    const QByteArray list = contentOf(findFile(QDir(folder).filePath(u"stylewith.qwm"_s)));
    for (const QString &line : fromStoredText(list).split(u'\n')) {
        const QStringList names = line.split(separators, Qt::SkipEmptyParts);
        if (!line.startsWith(u'/') && !line.startsWith(u'#') && !names.isEmpty() && names[0] == styleFile)
            return names.size() > 1 ? QDir(folder).filePath(names[1]) : QString();
    }
    return {};
}
