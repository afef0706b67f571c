#pragma once
// Finding sample floor plans: by the names of their folders, or by a list of the answers that each of them fits.
// Of samples with the same title only the first is found. All results are sorted by kind, then by path.

#include <QRect>
#include <QStringList>
#include <array>

/// The name that a folder of one level must have, apart from two digits and a "_" before it. Empty: any.
struct qdFolderCondition {
    QString text;
    bool Matches(const QString &folder) const;
};
/// The samples in the folder and, as deep as there are conditions, in those below it that match.
QStringList SearchFolders(const QString &folder, const QList<qdFolderCondition> &conditions);

constexpr int SampleQuestions = 23;
/// For each question the number of an item of its list. Asking with 0 accepts every sample.
using SampleAnswers = std::array<int, SampleQuestions>;

struct SampleListRecord {
    QString path;
    SampleAnswers answers{};
};
/// The folder's "Sample.csv"; nothing when it is missing.
QList<SampleListRecord> LoadSampleList(const QString &folder);
QStringList SearchSampleList(const QList<SampleListRecord> &records, const SampleAnswers &answers);

struct SampleQuestion {
    int number = 0; ///< of its answer
    QRect place;
    QStringList items;
    bool enabled = true;
    std::array<QString, 3> pictures; ///< file names for the list's button: closed, dropped, disabled
};
/// The folder's "SampleCombo.ini", which is read line by line: order counts, and an empty line ends a section.
QList<SampleQuestion> LoadComboLayout(const QString &folder);
