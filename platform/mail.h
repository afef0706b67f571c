#pragma once
#include <QStringList>
#include <functional>

struct Mail {
    QString to; // may be empty
    QString subject, text;
    QStringList attachments; // existing files, which must stay until the mail has been sent
};

enum class MailResult { Opened, NoMailProgram, Failed };

/// Opens the mail in the user's mail program, where he checks and sends it. Some mail programs let the command wait
/// until they are closed, so after a moment it counts as opened; `failedLater` is called should it fail after all.
MailResult openMail(const Mail &mail, const std::function<void()> &failedLater = {});

/// A new private folder for the files of one mail. It outlives this program, because mail programs read attachments as
/// late as they send. Empty after a failure.
QString newMailFolder();
/// Deletes the folders of mails that are a week old. A new one does so, too.
void removeOldMailFolders();
