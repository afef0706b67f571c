#pragma once
// The mail to the support centre.

#include "platform/mail.h"

#include <QDateTime>
#include <QImage>

struct Inquiry {
    QString familyName, givenName, message, report;
    bool withLogs = false;
    QImage capture; // null: none
};

/// Empty unless whoever installs the program has set one; the user then enters it in the mail program.
QString supportAddress();

/// The picture on the clipboard, else the primary screen; null where the desktop gives neither.
QImage capturePicture();

/// The capture and the archive of run logs are written into `folder`. What can't be written or read is left out.
Mail inquiryMail(const Inquiry &inquiry, const QString &folder, const QDateTime &now);
