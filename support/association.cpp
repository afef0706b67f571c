/*
 * Makes the design program the desktop's choice for design files, and checks whether it already
 * is. Shipped templates for the media type and the desktop entry are copied into the user's data
 * folder, the entry with full paths filled in, and the xdg tools then register them. The check
 * builds the same command line again and looks for it in the installed entry, so both sides must
 * go through commandLine().
 */
#include "support/association.h"

#include "platform/childprocess.h"
#include "platform/files.h"
#include "platform/folders.h"

#include <QtCore>

using namespace Qt::StringLiterals;

namespace
{
const QString Designer = u"3dkvVE4"_s, EntryName = u"domiva-designer.desktop"_s, TypeName = u"domiva-designer.xml"_s;

// Gives an empty text for an empty path and for a file that can't be read, so callers need one
// test for both.
QString textOf(const QString &path)
{
    QFile file(path);
    return !path.isEmpty() && file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

QString shipped(const QString &name) { return textOf(dataFolder() + u"/desktop/"_s + name); }

/// The line of an entry that starts the program beside this one.
QString commandLine()
{
    // The order matters. A path with a$b first becomes a\$b for the quoted argument, then a\\$b
    // for the entry's value. Percent signs and line breaks follow, because the backslash in their
    // "\n" must not be doubled again.
    QString program = findProgram(Designer); // quoted for the command line, and once more as a value of the entry
    program.replace(QRegularExpression(uR"((["`$\\]))"_s), uR"(\\1)"_s).replace(u'\\', uR"(\\)"_s);
    program.replace(u'%', "%%"_L1).replace(u'\n', "\\n"_L1);
    return u"Exec=\"%1\""_s.arg(program);
}

/// The shipped entry relies on the desktop's search paths. This one tells where the program and its picture are.
QString entryWithPaths()
{
    // Only the program's name is exchanged, so whatever follows it on the Exec line stays.
    return shipped(EntryName)
        .replace(u"Exec="_s + Designer, commandLine())
        .replace("Icon=domiva-designer"_L1, u"Icon="_s + dataFolder() + u"/pictures/program.svg"_s);
}

bool write(const QString &path, const QString &text)
{
    // Empty text is refused, so a template that can't be read doesn't wipe out an installed file.
    return !text.isEmpty() && QDir().mkpath(QFileInfo(path).path()) &&
           replaceFile(path, text.toUtf8()) == WriteResult::Done;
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
    // A tool that is missing or doesn't finish within Qt's default wait gives an empty answer, the
    // same as no association.
    return query.waitForFinished() ? QString::fromUtf8(query.readAllStandardOutput()).trimmed() : QString();
}

bool designsAreAssociated()
{
    // Being the default isn't enough: after the program has moved, the old entry is still chosen
    // but starts the wrong path, and this gives false.
    const QString entry = textOf(QStandardPaths::locate(QStandardPaths::ApplicationsLocation, EntryName));
    return entry.contains(commandLine()) && AssociatedProgram(DesignType) == EntryName;
}

QString associateDesigns()
{
    if (findProgram(Designer).isEmpty())
        return Designer;
    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    const QString database = u"update-mime-database"_s, chooser = u"xdg-mime"_s;
    // The media type has to be known before an entry can become its default, so this step comes
    // first. A file that can't be written is reported under the name of the tool that needed it.
    if (!write(data + u"/mime/packages/"_s + TypeName, shipped(TypeName)) || !run(database, {data + u"/mime"_s}))
        return database;
    if (!write(data + u"/applications/"_s + EntryName, entryWithPaths()) ||
        !run(chooser, {u"default"_s, EntryName, DesignType}))
        return chooser;
    return {};
}
