#pragma once
// One word that somebody looks for, and what tells of it: the word in any spelling, other words for the same, and of a
// compound the words that it is made of.

#include <QList>
#include <QStringList>
#include <span>

inline bool isKatakana(QChar c) { return c >= u'ァ' && c <= u'ー'; }

class SearchTerm
{
public:
    explicit SearchTerm(const QString &word);
    /// As it was typed.
    bool isKatakana() const { return m_isKatakana; }

    /// `texts` are a row's, of `searchedColumns`, in UTF-8.
    bool isToldBy(std::span<const QByteArrayView> texts) const;
    /// The query of the table `Words` for the rows that may tell of it.
    QString query() const;
    /// All that the thing may be called.
    QStringList names() const;

private:
    struct Word {
        QString text;
        QByteArray bytes;
        bool isTyped; // else it is one that means the same
    };
    using Part = QList<Word>; // any of them
    static Part partOf(const QString &word);
    static bool isToldBy(std::span<const QByteArrayView> texts, const Part &part, bool isWhole);

    bool m_isKatakana;
    QList<QList<Part>> m_ways; // any of them, with all its parts
};
