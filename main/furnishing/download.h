#pragma once
// Brings files and links from outside into the library. Pictures become textures, archives are unpacked and never
// run, and what the user has there stays.

#include "main/core/palettepages.h"

#include <QStringList>
#include <QUrl>

namespace Furnishing
{

class DownloadClass
{
public:
    /// Files of this kind go into the folder, all others, and all without a folder, into the favourites of theirs.
    explicit DownloadClass(PaletteKind kind = PaletteKind::None, const QString &folder = {})
        : m_kind(kind), m_folder(folder)
    {
    }

    /// Whether its name is that of something for the palettes, or of an archive.
    static bool takes(const QUrl &address);

    /// False after Cancel, which keeps what had been brought until then, and after a failure, which the user was told.
    bool Execute(const QList<QUrl> &addresses);
    int FileNum() const { return int(m_placed.size()); }
    const QStringList &placedFiles() const { return m_placed; }
    /// The last one.
    QString SavedFileName() const { return m_placed.value(m_placed.size() - 1); }

private:
    bool CheckTargetFolder() const;
    bool place(const QStringList &files);

    const PaletteKind m_kind;
    const QString m_folder;
    QStringList m_placed;
};

} // namespace Furnishing
