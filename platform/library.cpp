#include "platform/library.h"

#include "platform/filecontent.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/replacedfile.h"
#include "platform/usersettings.h"

#include <QCryptographicHash>
#include <QDirIterator>
#include <QLockFile>

using namespace Qt::StringLiterals;

namespace
{
const QString Folder = u"folder"_s; // in place of a digest

QString digestOf(const QString &path)
{
    return QString::fromLatin1(QCryptographicHash::hash(contentOf(path), QCryptographicHash::Md5).toHex());
}

/// By path, so that a folder comes before what lies in it.
using Digests = QMap<QString, QString>;

Digests digestsIn(const QByteArray &list)
{
    Digests digests;
    for (const QString &line : QString::fromUtf8(list).split(u'\n', Qt::SkipEmptyParts))
        digests[line.section(u' ', 1)] = line.section(u' ', 0, 0);
    return digests;
}

QByteArray listOf(const Digests &digests)
{
    QString list;
    for (const auto &[path, digest] : digests.asKeyValueRange())
        list += digest + u' ' + path + u'\n';
    return list.toUtf8();
}

/// Not flushed: a first start would wait for the disk a thousand times, and the installed file is still there.
/// The time stays, for by it the catalogue knows that its rows hold.
bool copyOver(const QString &source, const QString &target)
{
    const QByteArray content = contentOf(source);
    ReplacedFile file(target);
    file.write(content);
    QFile copy(file.name());
    return !content.isEmpty() && copy.open(QIODevice::Append) &&
           copy.setFileTime(QFileInfo(source).lastModified(), QFile::FileModificationTime) &&
           file.putInPlace(Flush::Later) == WriteResult::Done;
}

/// What a file is after a power failure or on a full disk: no work of the user's.
bool isCutShort(const QString &file, const QString &whole)
{
    const QFileInfo info(file);
    if (!info.isFile() || info.size() >= QFileInfo(whole).size())
        return false;
    const std::optional<QByteArray> content = wholeContentOf(file);
    return content && contentOf(whole).startsWith(*content);
}

/// What was delivered under a former name is known, and lies there, under the present one; of two that have become one,
/// one goes. A file that the user has changed keeps its name.
void followRenames(const QString &source, const Digests &offered, const QString &target, Digests &delivered)
{
    for (const QString &list : offered.keys())
        if (const QString folder = QFileInfo(list).path(); QFileInfo(list).fileName() == RenamedList)
            for (const auto &[formerName, presentName] : renamedFiles(source + u'/' + folder)) {
                const QString former = folder + u'/' + formerName, present = folder + u'/' + presentName;
                const QString digest = delivered.value(former), file = target + u'/' + former;
                const bool second = delivered.contains(present);
                if (digest.isEmpty() ||
                    (QFile::exists(file) &&
                     (digestOf(file) != digest ||
                      !(second ? QFile::remove(file) : QFile::rename(file, target + u'/' + present)))))
                    continue;
                delivered.remove(former);
                if (!second)
                    delivered[present] = digest;
            }
}

bool complete = true;

QString sharedLibrary()
{
    const QString folder = installedText("Directories", "CommonDataDir");
    return folder.isEmpty() ? folder : QDir::cleanPath(folder);
}
} // namespace

QString generatedFolder()
{
    const QString installed = dataFolder() + u"/generated"_s;
    return QDir(installed).exists() ? installed : QDir::cleanPath(programFolder() + u"/../generated"_s);
}

QString shownFolderName(const QString &folder)
{
    static const QHash<QString, QString> names = {
        {u"back"_s, u"背景"_s},          {u"changer"_s, u"一括変更"_s},    {u"color"_s, u"色"_s},
        {u"documents"_s, u"資料"_s},     {u"door"_s, u"ドア"_s},           {u"environment"_s, u"映り込み"_s},
        {u"exterior"_s, u"外構"_s},      {u"kagu"_s, u"家具"_s},           {u"komono"_s, u"小物・人物"_s},
        {u"light"_s, u"光源"_s},         {u"lightandback"_s, u"昼夕夜"_s}, {u"mycol"_s, u"お気に入り"_s},
        {u"myprts"_s, u"お気に入り"_s},  {u"mystyle"_s, u"お気に入り"_s},  {u"mytx"_s, u"お気に入り"_s},
        {u"parts"_s, u"パーツ"_s},       {u"setsubi"_s, u"設備"_s},        {u"shomei"_s, u"照明"_s},
        {u"sounds"_s, u"効果音"_s},      {u"stairs"_s, u"階段"_s},         {u"style"_s, u"スタイル別"_s},
        {u"tenjo"_s, u"天井"_s},         {u"texture"_s, u"テクスチャ"_s},  {u"window"_s, u"窓"_s},
        {u"引違い窓"_s, u"引き違い窓"_s}};
    static const QRegularExpression digits(u"^[0-9]{1,2}"_s);
    const QString name = QFileInfo(folder).fileName().remove(digits);
    return names.value(name.toLower(), name.normalized(QString::NormalizationForm_KC));
}

QString samplesFolder() { return generatedFolder() + u"/samples"_s; }

bool isSample(const QString &path)
{
    const QFileInfo file(path);
    const QString samples = QDir(samplesFolder()).canonicalPath();
    const QString real = file.exists() ? file.canonicalFilePath() : file.dir().canonicalPath();
    return !path.isEmpty() && !samples.isEmpty() && (real == samples || real.startsWith(samples + u'/'));
}

QString ownLibraryFolder() { return userDataFolder() + u"/library"_s; }

QString libraryFolder()
{
    static const QString folder = [] {
        const QString shared = sharedLibrary();
        if (!shared.isEmpty())
            return shared;
        const QString own = ownLibraryFolder(), installed = generatedFolder() + u"/library"_s;
        complete = deliverLibrary(installed, contentOf(installed + u".txt"_s), own);
        return own;
    }();
    return folder;
}

bool isLibraryComplete()
{
    libraryFolder();
    return complete;
}

void setDefaultLibraryFolders()
{
    const QString library = libraryFolder();
    const SettingsTogether together;
    const QString former = storedText("Directories", "DefaultLibDir"); // they follow when an office moves its library
    for (const auto &[name, folder] :
         {std::pair{"ColorLibDir0", u"/COLOR"_s}, {"TextureLibDir0", u"/TEXTURE"_s}, {"PartsLibDir0", u"/PARTS"_s}}) {
        const QString chosen = storedText("Directories", name);
        if (chosen.isEmpty() || (former != library && chosen == former + folder))
            setSetting("Directories", name, library + folder);
    }
    if (former != library)
        setSetting("Directories", "DefaultLibDir", library);
}

QByteArray listOfLibrary(const QString &folder)
{
    Digests digests;
    for (QDirIterator all(folder, QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
         all.hasNext();) {
        const QFileInfo file = all.nextFileInfo();
        digests[QDir(folder).relativeFilePath(file.filePath())] = file.isDir() ? Folder : digestOf(file.filePath());
    }
    return listOf(digests);
}

bool deliverLibrary(const QString &source, const QByteArray &list, const QString &target)
{
    const QString recordFile = target + u"/.delivered"_s;
    const Digests offered = digestsIn(list);
    const auto due = [&](const Digests &delivered) {
        Digests due;
        for (const auto &[path, digest] : offered.asKeyValueRange())
            if (delivered.value(path) != digest || isCutShort(target + u'/' + path, source + u'/' + path))
                due[path] = digest;
        return due;
    };
    if (due(digestsIn(contentOf(recordFile))).isEmpty())
        return true;                      // also where nothing can be written
    QLockFile lock(target + u"/.lock"_s); // two programs of the suite may start at once
    if (!QDir().mkpath(target) || !lock.lock())
        return false;
    const Digests recorded = digestsIn(contentOf(recordFile));
    Digests before = recorded;
    followRenames(source, offered, target, before);
    Digests delivered = before;
    bool complete = true;
    for (const auto &[path, digest] : due(before).asKeyValueRange()) {
        const QString known = before.value(path), original = source + u'/' + path;
        const QFileInfo own(target + u'/' + path);
        const bool wanted =
            isCutShort(own.filePath(), original) ||
            (known.isEmpty() ? !own.exists() && own.dir().exists() : own.isFile() && digestOf(own.filePath()) == known);
        if (wanted && !(digest == Folder ? QDir().mkdir(own.filePath()) : copyOver(original, own.filePath())))
            complete = false;
        else if (wanted || complete) // after a failure, a missing folder need not be the user's doing
            delivered[path] = digest;
    }
    return (delivered == recorded || replaceFile(recordFile, listOf(delivered)) == WriteResult::Done) && complete;
}
