#pragma once
// The album service, where users publish their designs.

#include <QString>
#include <optional>

class QWidget;

/// The session that the service's answer to a login names; nothing when it refuses.
std::optional<QString> albumSessionOf(const QByteArray &answer);

/// Logs in and opens the user's album in the browser. False at once where no such service is named.
bool LoginAlbum(QWidget *owner);
