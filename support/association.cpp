#include "support/association.h"

#include "platform/childprocess.h"
#include "platform/files.h"
#include "platform/folders.h"

#include <QtCore>

using namespace Qt::StringLiterals;

namespace
{
const QString Designer = u"3dkvVE4"_s, EntryName = u"domiva-designer.desktop"_s;

/// Quoted for the command line, and once more as a value of the entry.
QString commandLine()
{
    QString program = findProgram(Designer);
    program.replace(QRegularExpression(uR"((["`$\\]))"_s), uR"(\\1)"_s).replace(u'\\', uR"(\\)"_s);
    return u"Exec=\""_s + program.replace(u'%', "%%"_L1).replace(u'\n', "\\n"_L1) + u"\" %f\n"_s;
}

bool write(const QString &path, const QString &text)
{
    return QDir().mkpath(QFileInfo(path).path()) && replaceFile(path, text.toUtf8()) == WriteResult::Done;
}

bool run(const QString &program, const QStringList &arguments)
{
    return runAndWait(QStandardPaths::findExecutable(program), arguments) == 0;
}
} // namespace

QString AssociatedProgram(const QString &mediaType)
{
    QProcess query;
    query.start(u"xdg-mime"_s, {u"query"_s, u"default"_s, mediaType});
    return query.waitForFinished() ? QString::fromUtf8(query.readAllStandardOutput()).trimmed() : QString();
}

bool designsAreAssociated()
{
    QFile entry(QStandardPaths::locate(QStandardPaths::ApplicationsLocation, EntryName));
    return entry.exists() && entry.open(QFile::ReadOnly) && entry.readAll().contains(commandLine().toUtf8()) &&
           AssociatedProgram(DesignType) == EntryName;
}

QString associateDesigns()
{
    if (findProgram(Designer).isEmpty())
        return Designer;
    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    const QString type = uR"(<?xml version="1.0" encoding="UTF-8"?>
<mime-info xmlns="http://www.freedesktop.org/standards/shared-mime-info">
  <mime-type type="%1">
    <comment>3D Domiva Designer Data File</comment>
    <glob pattern="*.q3d" weight="80"/>
  </mime-type>
</mime-info>
)"_s.arg(DesignType);
    const QString entry =
        u"[Desktop Entry]\nType=Application\nName=３Ｄドミバデザイナー\nCategories=Graphics;\n"
        "Icon=%1/pictures/program.svg\nMimeType=%2;\n%3"_s.arg(dataFolder(), DesignType, commandLine());
    const QString database = u"update-mime-database"_s, chooser = u"xdg-mime"_s;
    if (!write(data + u"/mime/packages/domiva-designer.xml"_s, type) || !run(database, {data + u"/mime"_s}))
        return database;
    if (!write(data + u"/applications/"_s + EntryName, entry) || !run(chooser, {u"default"_s, EntryName, DesignType}))
        return chooser;
    return {};
}
