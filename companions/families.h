#pragma once
// The tastes of a household: persons with up to three interior styles each, and ready-made style filters. They lie in
// "family.ini" of the library, which is read at every question, so a change works at once and in every program.

#include <QStringList>
#include <optional>

class QWidget;

constexpr int MostStyles = 3;
/// キュート … モダン, in the order of their numbers from 1.
const QStringList &styleNames();

/// A person (section Family.0, Family.1 …) or a filter (Family.a, Family.b …).
struct tagFAMILYDATA {
    QString Name;
    QStringList Style;
    QList<int> Choice = {}, SelectChoice = {}; // answers of a questionnaire; only kept
    bool operator==(const tagFAMILYDATA &) const = default;
};

class qdHouseholdWiz
{
public:
    explicit qdHouseholdWiz(const QString &folder) : m_folder(folder) {}

    /// A missing file gives empty lists.
    void Load();
    /// Loads, and gives the styles of the first person of that name, else of the first filter.
    std::optional<QStringList> FindProfile(const QString &name);
    /// Writes the persons; the rest of the file stays as it is.
    bool savePersons() const;

    QList<tagFAMILYDATA> persons, filters;

private:
    QString path() const;

    QString m_folder;
};

// Of the user's library. False: no such entry.
int HouseholdWiz_GetSize();
bool HouseholdWiz_GetAt(int index, QString &name, QStringList &styles);
int FamilyStyle_GetSize();
bool FamilyStyle_GetAt(int index, QString &name, QStringList &words);

enum HouseholdMode { ChangePersons = 0, AddPerson = 1 };
/// Shows the wizard. More than 0 when a person was registered, who is then the remembered one (setting "Others" /
/// "SelectedFamily"); that name follows when its person is renamed or deleted.
int HouseholdWizDialog(QWidget *owner, int mode);
