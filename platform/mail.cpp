/*
 * Turns a mail into arguments for xdg-email and its exit code into a MailResult. It also makes the
 * folders for attachments, all under one parent, where each new folder first has the old ones
 * cleared away.
 */
#include "platform/mail.h"

#include "platform/childprocess.h"
#include "platform/folders.h"
#include "platform/system.h"

#include <QDateTime>
#include <QDir>
#include <QStandardPaths>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

static QDir parentOfMailFolders()
{
    const QString temporary = Qmi_GetTempFolder();
    return temporary.isEmpty() ? runtimeFolder() : temporary;
}

MailResult openMail(const Mail &mail, const std::function<void()> &failedLater)
{
    const QString program = QStandardPaths::findExecutable(u"xdg-email"_s);
    if (program.isEmpty())
        return MailResult::NoMailProgram;
    QStringList arguments{u"--utf8"_s};
    const auto add = [&arguments](const QString &option, const QString &value) {
        // An empty value drops its option too, so that the command never gets an option with
        // nothing in it.
        if (!value.isEmpty())
            arguments << option << value;
    };
    add(u"--to"_s, mail.to);
    add(u"--subject"_s, mail.subject);
    add(u"--body"_s, mail.text);
    for (const QString &file : mail.attachments)
        add(u"--attach"_s, file);

    constexpr int aMoment = 3000, nothingToOpenWith = 3;
    // The callback holds its own copy of failedLater, because it may run after openMail has
    // returned.
    switch (runAndWait(program, arguments, aMoment, [failedLater](int exitCode) {
        if (exitCode != 0 && failedLater)
            failedLater();
    })) {
    case 0:
        return MailResult::Opened;
    case nothingToOpenWith:
        return MailResult::NoMailProgram;
    default:
        return MailResult::Failed;
    }
}

void removeOldMailFolders()
{
    constexpr int DaysKept = 7;
    // The six question marks match the six characters that QTemporaryDir puts in place of XXXXXX.
    for (const QFileInfo &old : parentOfMailFolders().entryInfoList({u"mail-??????"_s}, QDir::Dirs | QDir::NoSymLinks))
        if (old.lastModified().addDays(DaysKept) < QDateTime::currentDateTime())
            QDir(old.filePath()).removeRecursively();
}

QString newMailFolder()
{
    removeOldMailFolders();
    QTemporaryDir folder(parentOfMailFolders().filePath(u"mail-XXXXXX"_s));
    // Otherwise the destructor would delete the folder on return.
    folder.setAutoRemove(false);
    return folder.path();
}
