/*
 * Reads persons and filters from one file with readSeries, which takes the sections by number or
 * by letter until one lacks StyleNum. The functions at the end load the file anew for each
 * question, so an index may mean another entry after a change. FindProfile loads for itself, but
 * savePersons writes what persons holds: call Load first and change the result, or the persons in
 * the file are lost. Filters are not written.
 */
#include "companions/families.h"

#include "platform/inifile.h"
#include "platform/library.h"

using namespace Qt::StringLiterals;

namespace
{
constexpr int MostChoices = 10, MostSelectChoices = 3;

QString personSection(qsizetype index) { return u"Family.%1"_s.arg(index); }
QString filterSection(qsizetype index) { return u"Family."_s + QChar(int('a' + index)); }

/// A list that is too short begins again.
QStringList valuesOf(const QString &list, int count)
{
    // "和,シック" for a count of 3 gives 和, シック, 和; a longer list is cut. Splitting an empty text
    // gives one empty value, so the remainder is never taken by 0.
    const QStringList given = list.split(u',');
    QStringList values;
    for (int at = 0; at < count; ++at)
        values += given[at % given.size()];
    return values;
}

QList<int> numbersOf(const QString &list, int count)
{
    QList<int> numbers;
    // An empty list stays empty here; valuesOf would fill it up, and zeros would come of that.
    for (const QString &value : valuesOf(list, list.isEmpty() ? 0 : count))
        numbers += std::atoi(value.toLatin1().constData());
    return numbers;
}

QString listOf(const QList<int> &numbers)
{
    QStringList values;
    for (const int number : numbers)
        values += QString::number(number);
    return values.join(u',');
}

QList<tagFAMILYDATA> readSeries(const IniFile &file, QString (*sectionOf)(qsizetype))
{
    const int choices = std::min(file.number(u"Settings"_s, u"ChoiceNum"_s), MostChoices);
    const int selected = std::min(file.number(u"Settings"_s, u"SelectChoiceNum"_s), MostSelectChoices);
    QList<tagFAMILYDATA> series;
    for (;;) {
        const QString section = sectionOf(series.size());
        // A gap ends the series: without Family.1, Family.2 is not seen. StyleNum 0 is an entry
        // without styles.
        const int styles = file.number(section, u"StyleNum"_s, -1);
        if (styles == -1)
            return series;
        series.append({file.text(section, u"Name"_s),
                       valuesOf(file.text(section, u"Style"_s), std::min(styles, MostStyles)),
                       numbersOf(file.text(section, u"Choice"_s), choices),
                       numbersOf(file.text(section, u"SelectChoice"_s), selected)});
    }
}

qdHouseholdWiz household()
{
    qdHouseholdWiz loaded(libraryFolder());
    loaded.Load();
    return loaded;
}

bool entryAt(const QList<tagFAMILYDATA> &series, int index, QString &name, QStringList &styles)
{
    // Out of range, name and styles stay as they were.
    if (index < 0 || index >= series.size())
        return false;
    name = series[index].Name;
    styles = series[index].Style;
    return true;
}
} // namespace

const QStringList &styleNames()
{
    static const QStringList names = {u"キュート"_s, u"ナチュラル"_s, u"エレガント"_s, u"カジュアル"_s, u"和"_s,
                                      u"シック"_s,   u"アジアン"_s,   u"クラシック"_s, u"モダン"_s};
    return names;
}

QString qdHouseholdWiz::path() const
{
    // Where nothing is found the plain path serves, so that there is one to save to.
    const QString plain = m_folder + u"/family.ini"_s, found = findFile(plain);
    return found.isEmpty() ? plain : found;
}

void qdHouseholdWiz::Load()
{
    const IniFile file(path());
    persons = readSeries(file, personSection);
    filters = readSeries(file, filterSection);
}

std::optional<QStringList> qdHouseholdWiz::FindProfile(const QString &name)
{
    Load();
    // Persons come before filters, and no style passes from one list to the other. If the person
    // before has 和, シック, 和 and this one has StyleNum 2 but names none, the answer is 和, シック.
    for (const QList<tagFAMILYDATA> &series : {persons, filters}) {
        QStringList styles; // a section that names none goes by the one before it
        for (const tagFAMILYDATA &profile : series) {
            if (!profile.Style.join(QString()).isEmpty())
                styles = profile.Style;
            if (profile.Name == name)
                return styles.mid(0, profile.Style.size());
        }
    }
    return {};
}

bool qdHouseholdWiz::savePersons() const
{
    IniFile file(path());
    // Goes on past the last person to empty leftover sections: when three become two, Family.2
    // loses its keys and readSeries stops there.
    for (qsizetype index = 0; index < persons.size() || !file.keys(personSection(index)).isEmpty(); ++index) {
        const QString section = personSection(index);
        for (const QString &key : file.keys(section))
            file.remove(section, key);
        if (index >= persons.size())
            continue;
        const tagFAMILYDATA &person = persons[index];
        file.set(section, u"StyleNum"_s, QString::number(person.Style.size()));
        file.set(section, u"Name"_s, person.Name);
        file.set(section, u"Choice"_s, listOf(person.Choice));
        file.set(section, u"SelectChoice"_s, listOf(person.SelectChoice));
        file.set(section, u"Style"_s, person.Style.join(u','));
    }
    return file.save(path()) == WriteResult::Done;
}

int HouseholdWiz_GetSize() { return int(household().persons.size()); }

bool HouseholdWiz_GetAt(int index, QString &name, QStringList &styles)
{
    return entryAt(household().persons, index, name, styles);
}

int FamilyStyle_GetSize() { return int(household().filters.size()); }

bool FamilyStyle_GetAt(int index, QString &name, QStringList &words)
{
    return entryAt(household().filters, index, name, words);
}
