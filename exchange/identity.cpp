/*
 * Keeps the list of receivers as one JSON file each in the runtime folder. The file's name comes
 * from the class name alone, so `publish` and `withdraw` meet at the same file, and publishing
 * again replaces what was told before. `published` reads back whatever lies there and doesn't ask
 * whether a receiver still answers.
 */
#include "exchange/identity.h"

#include "platform/files.h"
#include "platform/folders.h"

#include <QCryptographicHash>
#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

static QString pathOf(const ReceiverIdentity &identity)
{
    return runtimeFolder() + u'/' + identity.socketName() + u".json"_s;
}

// Always 17 characters: "link-" and the first 12 hex digits of the hash.
QString ReceiverIdentity::socketName() const
{
    // The path of a socket is short, and a class name may hold anything.
    return u"link-"_s +
           QString::fromLatin1(QCryptographicHash::hash(className.toUtf8(), QCryptographicHash::Md5).toHex().first(12));
}

bool ReceiverIdentity::publish() const
{
    QJsonObject values;
    for (auto property = properties.begin(); property != properties.end(); ++property)
        values.insert(property.key(), property.value());
    const QJsonObject all{{u"class"_s, className}, {u"title"_s, title}, {u"properties"_s, values}};
    return replaceFile(pathOf(*this), QJsonDocument(all).toJson()) == WriteResult::Done;
}

void ReceiverIdentity::withdraw() const { QFile::remove(pathOf(*this)); }

QList<ReceiverIdentity> ReceiverIdentity::published()
{
    QList<ReceiverIdentity> all;
    // The pattern leaves out other entries of the folder, such as a name without ".json".
    for (const QFileInfo &entry : QDir(runtimeFolder()).entryInfoList({u"link-*.json"_s}, QDir::Files)) {
        QFile file(entry.filePath());
        // A receiver may withdraw between the listing and the opening; its file is then passed
        // over.
        if (!file.open(QIODevice::ReadOnly))
            continue;
        const QJsonDocument read = QJsonDocument::fromJson(file.readAll());
        ReceiverIdentity identity{read[u"class"].toString(), read[u"title"].toString(), {}};
        const QJsonObject values = read[u"properties"].toObject();
        for (auto value = values.begin(); value != values.end(); ++value)
            identity.properties.insert(value.key(), value->toInt());
        all.append(identity);
    }
    return all;
}

// Compares whole numbers: `LinkMenu` and `LinkFloorPlan` added, 3, name no program.
QString suiteProperty(int target)
{
    const QString program = target == LinkMenu        ? u"Menu"_s
                            : target == LinkFloorPlan ? u"Diruva"_s
                            : target == LinkDesigner  ? u"3D"_s
                                                      : QString();
    return program.isEmpty() ? program : u"3DDomivaDesignerVE4"_s + program;
}
