#pragma once
// The album service, where users publish their designs.

class QWidget;

/// Logs in and opens the user's album in the browser. False at once where no such service is named.
bool LoginAlbum(QWidget *owner);
