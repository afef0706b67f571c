/*
 * Finds places and names for new files. addFile first looks for the same content among the
 * numbered names, then writes to a temporary name and renames that to what freeFileName gives.
 */
#include "platform/newfile.h"

#include "platform/filecontent.h"
#include "platform/files.h"

#include <QDir>
#include <QRandomGenerator>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace
{
/// -1: the plain name.
QString numbered(const QString &path, int number)
{
    // Only the last ending is split off: "a.b.pdf" with 3 becomes "a.b_03.pdf".
    const QFileInfo file(path);
    const QString ending = file.suffix().isEmpty() ? QString() : u'.' + file.suffix();
    return number < 0 ? path
                      : file.path() + u'/' + file.completeBaseName() + QString::asprintf("_%02d", number) + ending;
}

bool holds(const QString &path, const QByteArray &content)
{
    // Comparing sizes first spares reading files that can't be equal.
    return QFileInfo(path).size() == content.size() && contentOf(path) == content;
}

bool takesFiles(const QString &folder)
{
    // Really creates a file there, but as it is never put in place, it is gone again afterwards.
    return QFileInfo(folder).isDir() && tryReplacing(folder + u"/.~new"_s) == WriteResult::Done;
}
} // namespace

QString folderToSaveIn(const QStringList &wishes)
{
    const auto found = std::ranges::find_if(wishes, takesFiles);
    if (found != wishes.end())
        return QDir(*found).absolutePath();
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    return takesFiles(documents) ? documents : QDir::homePath();
}

QString freeFileName(const QString &path, int lastNumber)
{
    int number = -1;
    while (number < lastNumber && !findFile(numbered(path, number)).isEmpty())
        ++number;
    // The loop may stop at lastNumber without having tested it, so this name is looked up once
    // more.
    const QString name = numbered(path, number);
    return findFile(name).isEmpty() ? name : QString();
}

QString addFile(const QString &path, const QByteArray &content)
{
    const QFileInfo wanted(path);
    const QString known = findFile(wanted.path()), folder = known.isEmpty() ? wanted.path() : known;
    const QString plain = folder + u'/' + wanted.fileName();
    // The search ends at the first free name. If plan.pdf differs and plan_00.pdf is equal, the
    // latter is returned.
    for (int number = -1; !findFile(numbered(plain, number)).isEmpty(); ++number)
        if (const QString there = findFile(numbered(plain, number)); holds(there, content))
            return there;

    // The final name thus appears only with the whole content behind it.
    const QString whole = folder + u"/.~"_s + QString::number(QRandomGenerator::system()->generate64(), 36);
    if (!QDir().mkpath(folder) || replaceFile(whole, content) != WriteResult::Done)
        return {};
    // Another program may take a name in between; `QFile::rename` replaces nothing.
    for (QString name; !(name = freeFileName(plain, INT_MAX)).isEmpty();)
        if (QFile::rename(whole, name))
            return name;
        else if (!QFileInfo::exists(name))
            break;
    // Reached when no name was left or renaming failed for another reason than a taken name.
    QFile::remove(whole);
    return {};
}
