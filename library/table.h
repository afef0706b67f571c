#pragma once
// The text tables from which the library is made (docs/library.md): lines of words and of options `key=value`, whose
// numbers are formulas.

#include "engine/basics.h"

#include <QHash>
#include <QStringList>
#include <random>
#include <stdexcept>

namespace workshop
{
/// Something is wrong in a table, or a file cannot be written. The text names the place.
struct LibraryFault : std::runtime_error {
    explicit LibraryFault(const QString &text) : runtime_error(text.toStdString()) {}
};

struct Line {
    QString place; // "file:number"
    QStringList words;
    QList<std::pair<QString, QString>> options;

    static Line fromText(const QString &text, const QString &place = {});
    /// A fault when the line has no such word.
    const QString &word(int index) const;
    bool has(QStringView key) const;
    QString option(QStringView key, const QString &missing = {}) const;
    /// What the line's thing was called in earlier versions, by `formerly=NAME,OLDER`.
    QStringList formerNames() const { return option(u"formerly").split(u',', Qt::SkipEmptyParts); }
    [[noreturn]] void fail(const QString &text) const;
};

/// The lines of all tables whose names match the pattern ("designs-*"), without comments and empty ones.
QList<Line> readTables(const QString &pattern);

/// The standard's distributions differ from library to library; these numbers are the same everywhere.
class Dice
{
public:
    explicit Dice(unsigned seed) : m_numbers(seed) {}
    int below(size_t count) { return int(m_numbers() % count); }
    double between(double low, double high) { return low + (high - low) * (m_numbers() / 4294967296.0); }

private:
    std::mt19937 m_numbers;
};

/// Variables, which hold numbers or names, and the formulas over them. What is no formula is a LibraryFault.
class Scope
{
public:
    explicit Scope(Dice &dice) : m_dice(&dice) {}
    void set(const QString &name, const QString &value) { m_values[name] = value; }
    void set(const QString &name, double value) { m_values[name] = QString::number(value, 'g', 12); }

    /// What a variable holds, else the result of a formula, else the word itself. Of "a|b|c" one is drawn.
    QString value(const QString &word) const;
    double number(const QString &formula) const;
    /// Formulas parted by commas.
    std::vector<double> numbers(const QString &formulas) const;
    Vec3 point(const QString &formulas) const;
    Dice &dice() const { return *m_dice; }

private:
    QHash<QString, QString> m_values;
    Dice *m_dice;
};
} // namespace workshop
