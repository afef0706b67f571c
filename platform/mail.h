#pragma once
#include <QStringList>

struct Mail {
    QString to; // may be empty
    QString subject, text;
    QStringList attachments; // existing files; they must stay until the mail has been sent
};

enum class MailResult { Opened, NoMailProgram, Failed };

/// Opens the mail in the user's mail program, where he checks and sends it.
MailResult openMail(const Mail &mail);
