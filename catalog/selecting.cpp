/*
 * Fills the selection and the list of makers, from the database or straight from the folders.
 * `narrowing` gathers popularity, taste and maker into one value for the queries; the maker is set
 * beforehand by `setMaker` and holds for later selections too. `SelectDB` and `SelectFile` each
 * replace `m_selection` and give its new length.
 */
#include "catalog/indexer.h"
#include "catalog/library.h"
#include "companions/families.h"
#include "platform/codepage.h"
#include "platform/files.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace
{
QStringList linesOfList(const QString &listFile)
{
    QFile file(findFile(listFile));
    if (!file.exists() || !file.open(QFile::ReadOnly))
        return {};
    const QString ending = listFile.right(4).toUpper();
    // The ending is compared in capitals, so "list.dat" loses one line as well. A file with no
    // more lines than its heading gives an empty list.
    return fromStoredText(file.readAll()).split(u'\n').mid(ending == ".DAT"_L1 ? 1 : ending == ".TXT"_L1 ? 2 : 0);
}
} // namespace

Narrowing CQX_Lib::narrowing(bool popular, const QString &taste) const
{
    const bool byTaste = !meansEverything(taste);
    // A taste without a profile still counts as a taste, only with no styles.
    return {popular, byTaste,
            byTaste ? qdHouseholdWiz(m_library).FindProfile(taste).value_or(QStringList()) : QStringList(),
            MakerFilter};
}

bool CQX_Lib::setMaker(const QString &shown)
{
    QString maker = shown;
    // `NoMaker` is taken as it is, without the database. For other names a failure leaves the old
    // filter in force.
    if (shown != NoMaker &&
        !withDatabase(u"AddKeyword"_s, [&](auto &database, auto &) { maker = makerShownAs(database, shown); }))
        return false;
    MakerFilter = maker;
    return true;
}

int CQX_Lib::ListUpMaker(const CataloguePlace &place)
{
    QStringList makers;
    withDatabase(u"ListUpMaker"_s, [&](auto &database, auto &) { makers = makersOf(database, m_library, place); });
    MakerList = makers;
    return int(makers.size());
}

int CQX_Lib::SelectDB(const CataloguePlace &place, bool popular, const QString &taste)
{
    m_selection.clear();
    if (place.kind == SearchKind::Changer)
        return SelectChangerStyles(place.folder, taste);
    const Narrowing wanted = narrowing(popular, taste);
    QList<PARTNAME> entries;
    if (wanted.popular || wanted.filters())
        withDatabase(u"DoSelectDB"_s, [&](auto &database, auto &) {
            entries = selectionOf(selectFiles(database, m_library, place, wanted), place.kind);
        });
    // Reached also when only the popularity was wanted and the database gave nothing: the folder's
    // files then come unranked. With a filter an empty result stays empty, since these files have
    // not been tested against it.
    if (entries.isEmpty() && !wanted.filters())
        for (const QString &file : filesOfPlace(m_library, place))
            entries.append(
                {u"0"_s, file.section(u'/', -1), pathBelow(m_library, file.section(u'/', 0, -2) + u'/', place.kind)});
    m_selection = entries;
    return int(entries.size());
}

int CQX_Lib::SelectChangerStyles(const QString &folder, const QString &taste)
{
    const QString packs = findFile(m_library + u"/CHANGER/"_s + folder);
    for (const QString &style : narrowing(false, taste).styles) {
        const QString name = halfWidth(style);
        // The style must begin at the third character of the folder's name: "01ABC" and "01ABCD"
        // both fit the style "ABC", while "ABC" and "1ABC" do not. A style without a folder still
        // gets its entry, with an empty path.
        const QStringList folders = subFolders(packs);
        const auto found = std::ranges::find_if(
            folders, [&](const QString &path) { return path.section(u'/', -1).indexOf(name) == 2; });
        m_selection.append({u"0"_s, name, found == folders.end() ? QString() : found->mid(m_library.size()) + u'/'});
    }
    return int(m_selection.size());
}

int CQX_Lib::SelectFile(const QString &listFile, SearchKind kind, bool popular, const QString &taste)
{
    QStringList files;
    // A line `PARTS\DOOR\A.Q3D` is read as `/PARTS/DOOR/A.Q3D`; blank lines are passed over.
    for (const QString &line : linesOfList(listFile))
        if (const QString path = line.trimmed().replace(u'\\', u'/'); !path.isEmpty())
            files += pathBelow(m_library, QDir::cleanPath(u'/' + path), kind);
    if (const Narrowing wanted = narrowing(popular, taste);
        (wanted.popular || wanted.filters()) && kind != SearchKind::Changer)
        withDatabase(u"RequerySelection"_s,
                     [&](auto &database, auto &) { files = narrowFiles(database, files, kind, wanted); });
    m_selection = selectionOf(files, kind);
    return int(m_selection.size());
}
