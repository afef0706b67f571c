#pragma once
#include <QStringList>
#include <functional>

struct Mail {
    QString to; // may be empty
    QString subject, text;
    QStringList attachments; // existing files; they must stay until the mail has been sent
};

enum class MailResult { Opened, NoMailProgram, Failed };

/// Opens the mail in the user's mail program, where he checks and sends it. Some mail programs let the command wait
/// until they are closed, so after a moment it counts as opened; `failedLater` is called should it fail after all.
MailResult openMail(const Mail &mail, const std::function<void()> &failedLater = {});
