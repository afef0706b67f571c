#pragma once
// The folders at which a user begins to look for a file.

#include <QList>
#include <QString>

struct Place {
    QString name, path;
    bool operator==(const Place &) const = default;
};

/// Documents, desktop and home, as far as they exist.
QList<Place> ownPlaces();

/// Where the system and the desktop put what they mount.
struct MountFolders {
    QString table;      ///< the file that lists all mounts
    QStringList drives; ///< each folder in these is a drive
    QString shares;     ///< each folder in this is a share that the desktop has opened

    static MountFolders ofSystem();
};
struct Mounts {
    QList<Place> drives, shares;
};
/// Asks no server, so one that does not answer keeps nobody waiting.
Mounts findMounts(const MountFolders &folders = MountFolders::ofSystem());
