#include "catalog/db/searchterm.h"

#include "catalog/db/catalogdb.h"
#include "catalog/keys.h"
#include "catalog/meanings.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace
{
/// The order of `searchedColumns`.
enum Column { File, Category, Maker, Series, Name, Number, Price, Remarks, Colour, Features, Material, Style };

bool isKana(QChar c) { return (c >= u'ぁ' && c <= u'ゖ') || c == u'ー'; }
bool isKanji(QChar c) { return c.script() == QChar::Script_Han; }
bool isLatin(QChar c) { return c >= u'！' && c <= u'～'; }
/// No word begins with them.
bool continues(QChar c) { return u"ぁぃぅぇぉゃゅょっんー"_s.contains(c); }
bool isSmall(QChar c) { return u"ぁぃぅぇぉゃゅょ"_s.contains(c); }
bool isParticle(QChar c) { return u"のをにがはでともやへな"_s.contains(c); }

qsizetype syllables(QStringView text)
{
    return std::ranges::count_if(text, [](QChar c) { return !isSmall(c); });
}

/// Katakana are hiragana here, so only the length of what is left of the kana around it can tell a word from a piece of
/// another one.
bool isWordAt(QStringView text, qsizetype from, qsizetype to)
{
    qsizetype start = from, end = to;
    while (isKana(text[from]) && start > 0 && isKana(text[start - 1]))
        --start;
    while (isKana(text[to - 1]) && end < text.size() && isKana(text[end]))
        ++end;
    const QStringView before = text.sliced(start, from - start), behind = text.sliced(to, end - to);
    const bool isAfterKanji = start > 0 && isKanji(text[start - 1]);
    if (!before.isEmpty() && syllables(before) < 2 && !(isAfterKanji && before.size() == 1)) // 白いドア
        return false;
    if (behind.isEmpty() || (behind.size() == 1 && isParticle(behind[0])))
        return true;
    if (continues(behind[0]) || syllables(behind) < 2)
        return false;
    const QStringView word = text.sliced(from, to - from);
    if (syllables(word) > 2 || !std::ranges::all_of(word, isKana) || isParticle(behind[0]))
        return true;
    for (qsizetype length = 2; length <= behind.size(); ++length) // ソファ in ソファベッド, but no カー in カーテン
        if (meaningsOf(behind.first(length).toString()))
            return true;
    return false;
}

/// `isKind`: the text is no name, and a single kanji in it means what the whole says: 本革 is leather, and no 本.
bool holds(QByteArrayView bytes, const QString &word, const QByteArray &wordBytes, bool isKind = false)
{
    static const QStringList othersByChance =
        u"すぽっと おれんじ かーぺっと べるべっと あっぷらいと くらしっく"_s.split(u' ');
    if (!bytes.contains(wordBytes))
        return false;
    QString text = QString::fromUtf8(bytes);
    for (const QString &other : othersByChance)
        if (other != word && other.contains(word))
            text.replace(other, u"・"_s);
    for (qsizetype at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1)) {
        const qsizetype end = at + word.size();
        const bool isInKanji =
            isKind && word.size() == 1 && isKanji(word[0]) && end < text.size() && isKanji(text[end]);
        if (!isInKanji && isWordAt(text, at, end))
            return true;
    }
    return false;
}

/// A compound is made of words, and not of pieces.
bool mayBePart(const QString &word)
{
    if (word.isEmpty() || continues(word[0]) || word.endsWith(u'っ'))
        return false;
    if (meaningsOf(word))
        return word.size() > 1 || isKanji(word[0]);
    return word.size() > 2 || (word.size() == 2 && std::ranges::none_of(word, isKana));
}
} // namespace

SearchTerm::Part SearchTerm::partOf(const QString &word)
{
    Part part;
    QStringList meanings;
    for (const QString &spelling : spellingsOf(word)) {
        part.append({spelling, spelling.toUtf8(), true});
        if (const QStringList *said = meaningsOf(spelling))
            meanings += *said;
    }
    for (const QString &meaning : std::as_const(meanings))
        part.append({meaning, meaning.toUtf8(), false});
    return part;
}

SearchTerm::SearchTerm(const QString &typed) : m_ways{{partOf(typed)}}
{
    constexpr qsizetype Longest = 16; // of compounds
    for (qsizetype end = 1; end < typed.size() && typed.size() <= Longest; ++end) {
        const QString first = typed.first(end);
        QString second = typed.sliced(end);
        if (isLatin(first.back()) && isLatin(second[0]))
            continue;
        if (second[0] == u'の')
            second.remove(0, 1);
        if (mayBePart(first) && mayBePart(second))
            m_ways.append({partOf(first), partOf(second)});
    }
}

bool SearchTerm::isToldBy(std::span<const QByteArrayView> texts, const Part &part, bool isWhole)
{
    return std::ranges::any_of(part, [&](const Word &word) {
        const auto isIn = [&](Column column, bool isKind = false) {
            return holds(texts[column], word.text, word.bytes, isKind);
        };
        if (isIn(File) || isIn(Series) || isIn(Name) || isIn(Colour, true) || isIn(Material, true) || isIn(Maker) ||
            texts[Style] == word.bytes)
            return true;
        // A folder for several kinds tells of none, and those of chairs hold tables as well.
        if (!texts[Category].contains("・") && word.text != u"椅子"_s && isIn(Category, true))
            return true;
        if (!word.isTyped)
            return false;
        // Short words are in every sentence, and those of a compound seldom mean the same there.
        const bool isTelling = std::ranges::all_of(word.text, isKana) ? isWhole && word.text.size() > 2
                                                                      : word.text.size() > (isWhole ? 1 : 2);
        if (isTelling && (isIn(Features) || isIn(Remarks)))
            return true;
        return isWhole && (texts[Number].contains(word.bytes) || texts[Price].contains(word.bytes));
    });
}

bool SearchTerm::isToldBy(std::span<const QByteArrayView> texts) const
{
    return std::ranges::any_of(m_ways, [&](const QList<Part> &way) {
        return std::ranges::all_of(way, [&](const Part &part) { return isToldBy(texts, part, way.size() == 1); });
    });
}

QString SearchTerm::query() const
{
    QStringList ways;
    for (const QList<Part> &way : m_ways) {
        QStringList parts;
        for (const Part &part : way) {
            QStringList words;
            for (const Word &word : part)
                words += wordsQuery(word.text);
            parts += u'(' + words.join(" OR "_L1) + u')';
        }
        ways += u'(' + parts.join(" AND "_L1) + u')';
    }
    return u'(' + ways.join(" OR "_L1) + u')';
}

QStringList SearchTerm::names() const
{
    QStringList names;
    for (const Word &word : m_ways[0][0])
        names += word.text;
    return names;
}
