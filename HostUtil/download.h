#pragma once
// The small window in which one file is fetched from the web.

#include <QString>

class QUrl;
class QWidget;

/// Asks first, unless `autoDownload` is set, and shows the progress. True when the whole file lies in the folder: then
/// `fileName` is its plain name there and `autoDownload` the user's choice for the next time. A failure is told in the
/// window and leaves no file.
bool DownloadProgressDoModal(QWidget *parent, const QString &caption, const QUrl &url, const QString &folder,
                             QString &fileName, bool &autoDownload);
