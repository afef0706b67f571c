#include "dialogs/samples.h"

#include "dialogs/twins.h"
#include "platform/codepage.h"
#include "platform/files.h"

#include <QDir>
#include <QRegularExpression>
#include <QSet>

using namespace Qt::StringLiterals;

namespace
{
/// Its place in the order of the results; 0 for a file that is no sample.
int sampleKind(const QString &path)
{
    static const QStringList endings{u"q3d"_s, u"qwd"_s, u"y3d"_s};
    return int(endings.indexOf(path.right(3).toLower())) + 1;
}

class FoundSamples
{
public:
    void add(const QString &path)
    {
        const QString title = PathTitle(path).toCaseFolded();
        if (sampleKind(path) == 0 || m_titles.contains(title))
            return;
        m_titles += title;
        m_paths += path;
    }

    void addFolder(const QString &folder, const QList<qdFolderCondition> &conditions)
    {
        const QDir directory(folder);
        if (!conditions.isEmpty())
            for (const QFileInfo &inner : directory.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))
                if (conditions.first().Matches(inner.filePath()))
                    addFolder(inner.filePath(), conditions.mid(1));
        for (const QFileInfo &file : directory.entryInfoList(QDir::Files))
            add(file.filePath());
    }

    QStringList sorted()
    {
        std::sort(m_paths.begin(), m_paths.end(), [](const QString &a, const QString &b) {
            return sampleKind(a) != sampleKind(b) ? sampleKind(a) < sampleKind(b)
                                                  : a.compare(b, Qt::CaseInsensitive) < 0;
        });
        return m_paths;
    }

private:
    QStringList m_paths;
    QSet<QString> m_titles;
};

/// Without comments.
QStringList linesOf(const QString &folder, const QString &name)
{
    QFile file(folder.isEmpty() ? QString() : findFile(folder + u'/' + name));
    if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly | QIODevice::Text))
        return {};
    QStringList lines = fromStoredText(file.readAll()).split(u'\n');
    lines.removeIf([](const QString &line) { return line.startsWith(u';'); });
    return lines;
}

int leadingNumber(const QString &text)
{
    static const QRegularExpression number(u"^\\s*([-+]?[0-9]+)"_s);
    return number.match(text).captured(1).toInt();
}

bool MatchesSample(const SampleAnswers &answers, const SampleListRecord &record)
{
    return std::ranges::equal(answers, record.answers,
                              [](int asked, int fitted) { return asked == 0 || asked == fitted; });
}
} // namespace

bool qdFolderCondition::Matches(const QString &folder) const
{
    static const QRegularExpression order(u"^[0-9]{2}_?"_s);
    // "20坪未満" begins with two digits of its own.
    const QString name = PathTitle(folder);
    return !folder.isEmpty() && (text.isEmpty() || name == text || QString(name).remove(order) == text);
}

QStringList SearchFolders(const QString &folder, const QList<qdFolderCondition> &conditions)
{
    FoundSamples found;
    if (!folder.isEmpty())
        found.addFolder(folder, conditions);
    return found.sorted();
}

QList<SampleListRecord> LoadSampleList(const QString &folder)
{
    QList<SampleListRecord> records;
    for (const QString &line : linesOf(folder, u"Sample.csv"_s)) {
        const QStringList fields = line.split(u',');
        if (fields.size() != 1 + SampleQuestions)
            continue;
        SampleListRecord &record = records.emplace_back();
        record.path = folder + u'/' + fields.first();
        std::transform(fields.begin() + 1, fields.end(), record.answers.begin(), leadingNumber);
    }
    return records;
}

QStringList SearchSampleList(const QList<SampleListRecord> &records, const SampleAnswers &answers)
{
    FoundSamples found;
    for (const SampleListRecord &record : records)
        if (MatchesSample(answers, record))
            found.add(findFile(record.path));
    return found.sorted();
}

QList<SampleQuestion> LoadComboLayout(const QString &folder)
{
    static const QStringList pictureKeys{u"Default"_s, u"Down"_s, u"Disabled"_s};
    enum { Outside, Pictures, List } section = Outside;
    QList<SampleQuestion> questions;
    SampleQuestion next;
    next.number = -1;
    for (const QString &line : linesOf(folder, u"SampleCombo.ini"_s)) {
        const QString key = line.left(std::max<qsizetype>(line.indexOf(u'='), 0)), value = line.mid(key.size() + 1);
        const bool made = !questions.isEmpty() && questions.last().number == next.number;
        if (line.isEmpty()) {
            section = Outside;
        } else if (section == Outside) {
            if (line.startsWith("[Bitmap]"_L1))
                section = Pictures;
            if (line.startsWith("[Combo."_L1) && line.contains(u']') && next.number + 1 < SampleQuestions) {
                section = List;
                ++next.number;
                next.place = {};
            }
        } else if (section == Pictures) {
            if (pictureKeys.contains(key))
                next.pictures[pictureKeys.indexOf(key)] = value;
        } else if (key == "x"_L1) {
            next.place.moveLeft(leadingNumber(value));
        } else if (key == "y"_L1) {
            next.place.moveTop(leadingNumber(value));
        } else if (key == "Width"_L1) {
            next.place.setWidth(leadingNumber(value));
        } else if (key == "Height"_L1) {
            next.place.setHeight(leadingNumber(value));
        } else if (key == "Items"_L1 && !made) {
            next.items = value.split(u',');
            questions += next;
        } else if (key == "Enabled"_L1 && value == "FALSE"_L1 && made) {
            questions.last().enabled = false;
        }
    }
    return questions;
}
