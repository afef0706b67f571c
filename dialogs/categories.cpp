#include "dialogs/categories.h"

#include "dialogs/twins.h"
#include "platform/codepage.h"
#include "platform/filecontent.h"
#include "platform/filemoves.h"
#include "platform/files.h"
#include "platform/library.h"
#include "platform/usersettings.h"

#include <QDir>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace
{
bool mayWrite(const QString &path)
{
    const QFileInfo file(path);
    return file.isWritable() && file.permission(QFile::WriteOwner);
}

QString readable(const QString &name) { return name.normalized(QString::NormalizationForm_KC); }

bool isTaken(const QString &path) { return !findFile(path).isEmpty(); }
} // namespace

QStringList partsLibraries(const QString &regKey)
{
    constexpr int MostLibraries = 10;
    const QString key = productKey(regKey, u"Directories"_s);
    QStringList libraries;
    for (QString folder; libraries.size() < MostLibraries; libraries += QDir::cleanPath(folder))
        if ((folder = storedText(key, u"PartsLibDir%1"_s.arg(libraries.size()))).isEmpty())
            break;
    if (libraries.isEmpty() && regKey == DesignerRegKey)
        libraries += libraryFolder() + u"/PARTS"_s;
    return libraries;
}

QStringList categoriesIn(const QString &folder)
{
    QStringList paths;
    if (folder.isEmpty())
        return paths;
    for (const QFileInfo &entry :
         QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name | QDir::IgnoreCase))
        if (entry.fileName().compare("expired"_L1, Qt::CaseInsensitive) != 0)
            paths += entry.filePath();
    return paths;
}

QStringList categoriesOf(const QStringList &libraries) { return categoriesIn(libraries.value(0)) + libraries.mid(1); }

QString shownCategoryName(const QString &folder)
{
    QFile file(findFile(folder + u"/tabname.txt"_s));
    if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly))
        return shownFolderName(folder);
    static const QRegularExpression lineEnd(u"[\r\n\x1A]"_s);
    return readable(fromStoredText(file.read(127)).section(lineEnd, 0, 0));
}

QStringList levelsOf(const QString &file, const QStringList &libraries)
{
    constexpr int MostLevels = 3;
    const QString path = QDir::cleanPath(file);
    QStringList levels;
    for (const QString &library : libraries) {
        if (!path.startsWith(library + u'/', Qt::CaseInsensitive))
            continue;
        if (library != libraries.front())
            levels += library;
        for (qsizetype end = library.size(); levels.size() < MostLevels && (end = path.indexOf(u'/', end + 1)) >= 0;)
            levels += path.left(end);
        break;
    }
    return levels;
}

QString freePath(const QString &source, const QString &folder, bool withTwin)
{
    constexpr int HighestNumber = 9999;
    const QString name = QFileInfo(source).fileName(), title = PathTitle(source), plain = folder + u'/' + name;
    QString twin, stem = title, side;
    const bool pair = FindLRTwin(source, twin);
    if (pair) {
        stem.chop(1);
        side = title.right(1).toUpper();
    }
    for (int number = 0; number <= HighestNumber; ++number) {
        const QString path = number == 0 ? plain
                                         : folder + u'/' + stem + u"_%1"_s.arg(number, 2, 10, QChar(u'0')) + side +
                                               name.mid(title.size());
        if (!isTaken(path) && !(pair && withTwin && isTaken(twinPath(path))))
            return path;
    }
    return plain;
}

namespace
{
/// On the disk before anyone deletes the source.
bool copyFile(const QString &source, const QString &target)
{
    const std::optional<QByteArray> content = wholeContentOf(source);
    return content && replaceFile(target, *content) == WriteResult::Done;
}
} // namespace

Transfer transferFile(MoveMode mode, const QString &source, const QString &target, bool withTwin)
{
    QStringList sources{source}, targets{target};
    if (QString twin; withTwin && FindLRTwin(source, twin)) {
        sources += twin;
        targets += twinPath(target);
    }
    const QString folder = QFileInfo(target).path();
    if (QFileInfo::exists(folder) && !mayWrite(folder))
        return {false, u"'%1'は読み取り専用のため%2できません。\n元のファイルはそのまま残っています。"_s.arg(
                           folder, verbOf(mode))};
    for (qsizetype i = 0; i < sources.size(); ++i) {
        if (isTaken(targets[i]) || !copyFile(sources[i], targets[i])) {
            for (const QString &copy : targets.first(i))
                QFile::remove(copy);
            return {false, u"'%1'を'%2'へ%3できませんでした。\n元のファイルはそのまま残っています。"_s.arg(
                               QFileInfo(sources[i]).fileName(), folder, verbOf(mode))};
        }
    }
    if (mode == MoveMode::Copy)
        return {true, {}};
    QStringList left;
    for (qsizetype i = 0; i < sources.size(); ++i) {
        const QDateTime time = QFileInfo(sources[i]).lastModified();
        if (!mayWrite(sources[i]) || !mayWrite(QFileInfo(sources[i]).path()) || !QFile::remove(sources[i])) {
            left += sources[i];
            continue;
        }
        if (QFile moved(targets[i]); moved.open(QFile::ReadWrite))
            moved.setFileTime(time, QFile::FileModificationTime);
        emit fileMoves().moved(sources[i], targets[i]);
    }
    if (left.isEmpty())
        return {true, {}};
    return {true, u"移動先へコピーしましたが、元のファイルを削除できませんでした。\n"_s + left.join(u'\n')};
}

QString verbOf(MoveMode mode) { return mode == MoveMode::Move ? u"移動"_s : u"コピー"_s; }

QString faultOfSource(MoveMode mode, const QString &source)
{
    if (!QFileInfo::exists(source))
        return u"'%1'は存在しないため%2できません"_s.arg(source, verbOf(mode));
    if (mode == MoveMode::Move && !mayWrite(source))
        return u"'%1'は読み取り専用です。\n移動することはできません。"_s.arg(source);
    return {};
}
