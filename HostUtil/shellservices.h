#pragma once
// Documents and the desktop, and the files that go with a style.

#include <QString>
#include <functional>

/// Whether the desktop keeps a list of recent documents, and adding one to it.
bool HUTIL_RegistJumpList();
bool HUTIL_AddJumpList(const QString &path);

/// Opens an existing document with the desktop's program for its type.
bool ShellOpenCommand(const QString &document);

enum SendMailResult { MailHandedOver = 0, MailUnavailable = -3, MailFailed = -5 };
/// Opens a new mail in the user's mail program. Address and attachment may be empty; the file must outlast the mail.
/// `failedLater` is called when it was handed over, but fails after all.
SendMailResult SendQ3DMail(const QString &address, const QString &subject, const QString &text,
                           const QString &attachment, const std::function<void()> &failedLater = {});

/// The path of the file that the folder's list "stylewith.qwm" pairs with a style file; empty when there is none.
QString GetStyleFileName(const QString &folder, const QString &styleFile);
