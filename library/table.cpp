/*
 * Reads the text tables into lines and works out the formulas in their words. Each line that is
 * neither empty nor a comment is split into words and options and keeps its place for messages. A
 * scope then looks its words up as variables or hands them to a parser that calculates while it
 * reads. Scopes draw from dice they do not own, so the order in which formulas are evaluated
 * decides which random numbers they get.
 */
#include "library/table.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace workshop
{
namespace
{
/// Sums, products, remainders, `<`, `>`, brackets, a few functions, and `rnd`: each time another number from 0 to 1.
class Formula
{
public:
    Formula(QStringView text, const QHash<QString, QString> &values, Dice &dice)
        : m_text(text), m_values(values), m_dice(dice)
    {
    }
    std::optional<std::vector<double>> results()
    {
        // Must run before the check below, which also refuses text left over: "2+3)" stops at the
        // bracket and has no result.
        const std::vector<double> all = list();
        return m_sound && m_at == m_text.size() ? std::optional(all) : std::nullopt;
    }

private:
    // Steps over the sign only if it comes next. Spaces are not skipped, so a formula must not
    // contain any.
    bool takes(char16_t sign) { return m_at < m_text.size() && m_text[m_at] == sign && ++m_at; }
    std::vector<double> list()
    {
        std::vector<double> all;
        do {
            const double left = sum();
            // A comparison counts as 1 or 0: "2<3,5" gives 1 and 5. Only one is read per entry; in
            // "1<2<3" the second sign stays unread and the whole formula fails.
            all.push_back(takes(u'<') ? left < sum() : takes(u'>') ? left > sum() : left);
        } while (takes(u','));
        return all;
    }
    double sum()
    {
        for (double value = product();;) {
            if (takes(u'+'))
                value += product();
            else if (takes(u'-'))
                value -= product();
            else
                return value;
        }
    }
    double product()
    {
        // Works from left to right: 7%4*2 is 3*2 = 6. A remainder takes the sign of its left side,
        // so -7%4 is -3.
        for (double value = factor();;) {
            if (takes(u'*'))
                value *= factor();
            else if (takes(u'/'))
                value /= factor();
            else if (takes(u'%'))
                value = std::fmod(value, factor());
            else
                return value;
        }
    }
    double factor()
    {
        if (takes(u'-'))
            return -factor();
        const qsizetype start = m_at;
        // Takes in names and numbers alike. "1e3" is read as 1000, but "1e-3" breaks off at the
        // minus and is no number.
        while (m_at < m_text.size() && (m_text[m_at].isLetterOrNumber() || m_text[m_at] == u'.'))
            ++m_at;
        const QStringView name = m_text.sliced(start, m_at - start);
        if (takes(u'(')) {
            // Functions get the first and the last argument, which are the same when there is only
            // one. Plain brackets are a call without a name and yield the first.
            const std::vector<double> arguments = list();
            m_sound &= takes(u')');
            return call(name, arguments.front(), arguments.back());
        }
        if (name == u"rnd")
            return m_dice.between(0, 1);
        bool isNumber = false;
        // A variable counts only if its text is a number already; it is not evaluated again.
        // Unknown names give an empty text and so spoil the formula.
        const double value = !name.isEmpty() && name[0].isLetter() ? m_values.value(name.toString()).toDouble(&isNumber)
                                                                   : name.toDouble(&isNumber);
        m_sound &= isNumber;
        return value;
    }
    double call(QStringView name, double a, double b)
    {
        // Angles are in degrees: sin(30) is 0.5. All results are computed before the name is
        // compared.
        const std::pair<QStringView, double> functions[] = {{u"", a},
                                                            {u"min", std::min(a, b)},
                                                            {u"max", std::max(a, b)},
                                                            {u"abs", std::abs(a)},
                                                            {u"floor", std::floor(a)},
                                                            {u"hypot", std::hypot(a, b)},
                                                            {u"sqrt", std::sqrt(a)},
                                                            {u"sin", std::sin(glm::radians(a))},
                                                            {u"cos", std::cos(glm::radians(a))}};
        for (const auto &[known, result] : functions)
            if (name == known)
                return result;
        m_sound = false;
        return 0;
    }

    QStringView m_text;
    const QHash<QString, QString> &m_values;
    Dice &m_dice;
    qsizetype m_at = 0;
    // Once false it stays false; parsing goes on, but its numbers are dropped in the end.
    bool m_sound = true;
};
} // namespace

Line Line::fromText(const QString &text, const QString &place)
{
    Line line;
    line.place = place;
    for (const QString &word : text.split(u' ', Qt::SkipEmptyParts)) {
        // Parted at the first sign: "a=b=c" has the key "a" and the value "b=c". A word that
        // begins with the sign remains a word.
        if (const qsizetype sign = word.indexOf(u'='); sign > 0)
            line.options.emplace_back(word.left(sign), word.mid(sign + 1));
        else
            line.words += word;
    }
    return line;
}

const QString &Line::word(int index) const
{
    if (index >= words.size())
        fail(u"a word is missing"_s);
    return words[index];
}

// A key with nothing after its sign counts as absent here.
bool Line::has(QStringView key) const { return !option(key).isEmpty(); }

QString Line::option(QStringView key, const QString &missing) const
{
    // The first of several equal keys wins.
    for (const auto &[name, value] : options)
        if (name == key)
            return value;
    return missing;
}

void Line::fail(const QString &text) const { throw LibraryFault(place + u": "_s + text); }

QList<Line> readTables(const QString &pattern)
{
    QList<Line> lines;
    const QDir folder(QStringLiteral(TABLES_FOLDER));
    // Sorted by name, so that the order of the lines does not depend on the file system.
    for (const QString &name : folder.entryList({pattern + u".txt"_s}, QDir::Files, QDir::Name)) {
        QFile file(folder.filePath(name));
        if (!file.open(QIODevice::ReadOnly))
            throw LibraryFault(name + u" cannot be read"_s);
        // Counts skipped lines too, so the number matches what an editor shows.
        for (int number = 1; !file.atEnd(); ++number)
            if (const QString text = QString::fromUtf8(file.readLine()).trimmed(); !text.isEmpty() && text[0] != u'#')
                lines += Line::fromText(text, u"%1:%2"_s.arg(name).arg(number));
    }
    return lines;
}

QString Scope::value(const QString &word) const
{
    // Comes first, so that only the drawn choice is evaluated: "1+2|5" gives 3 or 5.
    if (const QStringList choices = word.split(u'|'); choices.size() > 1)
        return value(choices[m_dice->below(choices.size())]);
    if (const auto known = m_values.find(word); known != m_values.end())
        return *known;
    const auto results = Formula(word, m_values, *m_dice).results();
    // Several results leave the word as it is: "0,0,0" comes back unchanged. Twelve digits hide
    // rounding, so 0.1+0.2 reads 0.3.
    return results && results->size() == 1 ? QString::number(results->front(), 'g', 12) : word;
}

std::vector<double> Scope::numbers(const QString &formulas) const
{
    const auto results = Formula(formulas, m_values, *m_dice).results();
    if (!results)
        throw LibraryFault(u"no formula: "_s + formulas);
    return *results;
}

// Further results are ignored; a point, in contrast, insists on exactly three.
double Scope::number(const QString &formula) const { return numbers(formula).front(); }

Vec3 Scope::point(const QString &formulas) const
{
    const std::vector<double> all = numbers(formulas);
    if (all.size() != 3)
        throw LibraryFault(u"three numbers are needed: "_s + formulas);
    return {all[0], all[1], all[2]};
}
} // namespace workshop
