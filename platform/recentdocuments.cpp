#include "platform/system.h"

#include <QFile>
#include <QMimeDatabase>
#include <QStandardPaths>
#include <QUrl>
#include <glib.h>
#include <memory>

using namespace Qt::StringLiterals;

namespace
{
/// The list that file dialogs and start menus of all desktops read.
QByteArray listPath()
{
    return QFile::encodeName(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) +
                             u"/recently-used.xbel"_s);
}
} // namespace

bool KvzReg_RegisterAppID()
{
    // Where the user has switched the list off, the desktop has deleted it.
    return QFile::exists(QFile::decodeName(listPath()));
}

bool KvzReg_AddToRecentDocs(const QString &path)
{
    const std::unique_ptr<GBookmarkFile, decltype(&g_bookmark_file_free)> list(g_bookmark_file_new(),
                                                                               g_bookmark_file_free);
    if (!QFile::exists(path) || !g_bookmark_file_load_from_file(list.get(), listPath().constData(), nullptr))
        return false;
    const QByteArray address = QUrl::fromLocalFile(path).toEncoded();
    const QByteArray type = QMimeDatabase().mimeTypeForFile(path).name().toUtf8();
    g_bookmark_file_set_mime_type(list.get(), address.constData(), type.constData());
    g_bookmark_file_add_application(list.get(), address.constData(), "3D Domiva Designer", "3dkvVE4 %f");
    return g_bookmark_file_to_file(list.get(), listPath().constData(), nullptr);
}
