#include "catalog/keys.h"

#include <QHash>
#include <QRegularExpression>
#include <ctime>

using namespace Qt::StringLiterals;

namespace
{
constexpr char16_t ToFullWidth = u'！' - u'!', ToHiragana = u'ァ' - u'ぁ';

/// The signs that the keyboards, fonts and code pages of Japan tell apart, and nobody who searches.
QChar plainSign(QChar character)
{
    static const QHash<QChar, QChar> twins = {{u'−', u'－'},  {u'‐', u'－'}, {u'–', u'－'}, {u'—', u'―'},
                                              {u'〜', u'～'}, {u'‖', u'∥'},  {u'¥', u'￥'}};
    return twins.value(character, character);
}

bool isNarrowKana(QChar character) { return character >= u'｡' && character <= u'ﾟ'; }

QString withoutBackslashes(QStringView text)
{
    while (text.startsWith(u'\\'))
        text = text.sliced(1);
    while (text.endsWith(u'\\'))
        text.chop(1);
    return text.toString();
}

/// Narrow kana become wide ones, and a kana and its sound mark one character.
QString wideKana(const QString &text)
{
    if (std::none_of(text.begin(), text.end(), [](QChar c) { return isNarrowKana(c) || c.isMark(); }))
        return text;
    QString wide;
    for (const QChar character : text)
        wide += isNarrowKana(character) ? character.decomposition() : QString(character);
    return wide.normalized(QString::NormalizationForm_C);
}
} // namespace

QString kindFolder(SearchKind kind)
{
    return kind == SearchKind::Parts ? u"PARTS"_s : kind == SearchKind::Textures ? u"TEXTURE"_s : u"CHANGER"_s;
}

QString CatalogueKeyOfPath(const QString &path, SearchKind kind)
{
    const QString marker = u'\\' + kindFolder(kind) + u'\\';
    return path.mid(
        std::max<qsizetype>(QString(path).replace(u'/', u'\\').lastIndexOf(marker, -1, Qt::CaseInsensitive), 0));
}

QString storedKey(const QString &path) { return path.toUpper().replace(u'/', u'\\'); }

QString TopFolderOfKey(const QString &key)
{
    QString folder = storedKey(key);
    if (!folder.isEmpty() && !folder.endsWith(u'\\'))
        folder += u'\\';
    qsizetype end = 0;
    for (int level = folder.contains("TEXTURE"_L1) ? 1 : 2; level > 0 && end >= 0; --level)
        end = folder.indexOf(u'\\', end + 1);
    return end < 0 ? folder : folder.left(end + 1);
}

QString FolderColumns::joined() const
{
    QString key = top;
    for (const QString &level : {first, rest})
        if (!level.isEmpty())
            key += level + u'\\';
    return key;
}

FolderColumns SplitCatalogueFolder(const QString &folderKey)
{
    const QString key = storedKey(folderKey), top = TopFolderOfKey(key);
    const QString below = withoutBackslashes(QStringView(key).mid(top.size()));
    FolderColumns columns{top, below.section(u'\\', 0, 0), withoutBackslashes(below.section(u'\\', 1))};
    const bool special =
        key.contains("\\99MYPRTS\\"_L1) || key.contains("\\99MYTX\\"_L1) || key.contains("\\KIGO\\"_L1);
    if (special && columns.rest.isEmpty())
        std::swap(columns.first, columns.rest);
    return columns;
}

QString GetCategoryName(const QString &folder)
{
    QString name = withoutBackslashes(QString(folder).replace(u'/', u'\\')).section(u'\\', -1);
    while (!name.isEmpty() && name.front() >= u'0' && name.front() <= u'9')
        name.remove(0, 1);
    return name;
}

QString NormaliseForSearch(const QString &text)
{
    QString folded = wideKana(text).toUpper();
    for (QChar &character : folded) {
        const char16_t code = character.unicode();
        if (code >= u'!' && code <= u'~')
            character = QChar(code + ToFullWidth);
        else if ((code >= u'ァ' && code <= u'ヶ') || code == u'ヽ' || code == u'ヾ')
            character = QChar(code - ToHiragana);
        else if (code == u'　')
            character = u' ';
        else
            character = plainSign(character);
    }
    return folded.trimmed();
}

QStringList spellingsOf(const QString &word)
{
    static const std::pair<QRegularExpression, QString> rules[] = {
        // Long vowels, where they are heard and left out, or written as in Japanese words.
        {QRegularExpression(u"(?<=..[ぁぃぅぇぉ])ー|(?<=[ぁぃぅぇぉ])ー(?=.)|(?<=.あ)ー"_s), {}},
        {QRegularExpression(u"(?<=[^ー]{3})ー$"_s), {}},
        {QRegularExpression(u"(?<=[うくすつぬふむゆゅるぐずぶぷおこそとのほもよょろごぞどぼぽ])ー"_s), u"う"_s},
        {QRegularExpression(u"(?<=[えけせてねへめれげぜでべぺ])ー"_s), u"い"_s},
        // Sounds from abroad.
        {QRegularExpression(u"(?<=う)い"_s), u"ぃ"_s},
        {QRegularExpression(u"(?<=う)ぃ"_s), u"い"_s},
        {QRegularExpression(u"(?<=う)お"_s), u"ぉ"_s},
        {QRegularExpression(u"(?<=う)ぉ"_s), u"お"_s},
        {QRegularExpression(u"ゔぁ"_s), u"ば"_s},
        {QRegularExpression(u"ゔぃ"_s), u"び"_s},
    };
    QStringList spellings{word};
    for (const auto &[pattern, other] : rules)
        spellings += QString(word).replace(pattern, other);

    static const QRegularExpression count(u"[１-９一二三四五六七八九](?=[人段畳階灯層枚])"_s);
    static const QString numbers = u"１２３４５６７８９一二三四五六七八九"_s;
    QString counted = word;
    for (const QRegularExpressionMatch &match : count.globalMatch(word))
        counted[match.capturedStart()] =
            numbers[(numbers.indexOf(match.captured()) + numbers.size() / 2) % numbers.size()];
    spellings += counted;
    spellings.removeDuplicates();
    return spellings;
}

QString halfWidth(const QString &text)
{
    static const QHash<QChar, QChar> narrowKana = [] {
        QHash<QChar, QChar> forms{{u'　', u' '}};
        for (char16_t narrow = u'｡'; narrow <= u'ﾟ'; ++narrow)
            forms[QChar(narrow).decomposition().front()] = narrow;
        return forms;
    }();
    QString narrow;
    for (const QChar character : text) {
        if (character >= u'！' && character <= u'～')
            narrow += QChar(character.unicode() - ToFullWidth);
        else if (const QString pieces = character.decomposition(); pieces.size() == 2 && narrowKana.contains(pieces[0]))
            narrow.append(narrowKana[pieces[0]]).append(narrowKana.value(pieces[1], pieces[1]));
        else
            narrow += narrowKana.value(character, character);
    }
    return narrow;
}

QString columnText(const QString &value, int mostBytes)
{
    if (value.startsWith(u'\r') || value.startsWith(u'\n'))
        return {};
    qsizetype length = 0;
    while (length < value.size() &&
           (mostBytes -= value[length].unicode() < 0x80 || isNarrowKana(value[length]) ? 1 : 2) >= 0)
        ++length;
    if (length > 0 && value[length - 1].isHighSurrogate())
        --length;
    const QString text = NormaliseForSearch(value.left(length));
    return text.isEmpty() ? QString() : text;
}

QString dateText(qint64 secondsSinceEpoch)
{
    const time_t seconds = secondsSinceEpoch;
    tm local = {};
    localtime_r(&seconds, &local);
    char text[32];
    return QString::fromLatin1(text, qsizetype(std::strftime(text, sizeof text, "%Y/%m/%d %H:%M:%S", &local)));
}

bool IsSameMinute(QStringView dateA, QStringView dateB)
{
    return dateA.size() == dateB.size() && dateA.size() >= 3 && dateA.chopped(3) == dateB.chopped(3);
}
