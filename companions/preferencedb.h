#pragma once
#include "companions/families.h"
#include "platform/library.h"

/// The household's persons and the style filters as they were at the last `Load`, for lists that are read by position.
/// An index that does not exist gives an empty text.
class PreferenceDB
{
public:
    bool Load()
    {
        qdHouseholdWiz household(libraryFolder());
        household.Load();
        m_persons = household.persons;
        m_filters = household.filters;
        return m_loaded = true;
    }
    /// Loads again what was loaded before; else false.
    bool Update() { return m_loaded && Load(); }
    void Clear()
    {
        m_persons.clear();
        m_filters.clear();
    }

    int Count() const { return int(m_persons.size()); }
    QString Name(int person) const { return m_persons.value(person).Name; }
    QString PersonName(int person) const { return Name(person); }
    /// -1 for a person who does not exist.
    int StyleCount(int person) const
    {
        return person >= 0 && person < Count() ? int(m_persons[person].Style.size()) : -1;
    }
    QString Style(int person, int style) const { return m_persons.value(person).Style.value(style); }

    int FilterCount() const { return int(m_filters.size()); }
    QString Filter(int filter) const { return m_filters.value(filter).Name; }
    int FilterWordCount(int filter) const { return int(m_filters.value(filter).Style.size()); }
    QString FilterWord(int filter, int word) const { return m_filters.value(filter).Style.value(word); }

private:
    QList<tagFAMILYDATA> m_persons, m_filters;
    bool m_loaded = false;
};
