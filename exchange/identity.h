#pragma once
// How the programs of the suite find each other. A receiver listens on a socket in the user's runtime folder, and a
// small file beside it tells its class name, its title and its properties.

#include <QMap>
#include <QStringList>

struct ReceiverIdentity {
    QString className, title;
    QMap<QString, int> properties;

    QString socketName() const;
    bool publish() const;
    void withdraw() const;

    /// Of the running receivers, and of those that died without a word: their sockets don't answer.
    static QList<ReceiverIdentity> published();
};

/// The programs of the suite, as the sender of a command names them.
enum LinkTarget { LinkMenu = 1, LinkFloorPlan = 2, LinkDesigner = 4 };

constexpr QStringView SuiteTitle = u"３Ｄドミバデザイナー";
/// The property whose value 1 marks that program; empty for another number.
QString suiteProperty(int target);

/// The kind of a message that names a temporary file with the real stream.
constexpr int FileAnnouncement = 9999;
constexpr QStringView AnnouncedFilePrefix = u"KVS";
