#include "library/samplelist.h"

#include "library/output.h"
#include "library/table.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace workshop
{
void writeSampleList(const QString &folder)
{
    constexpr int AnswersInALine = 23, Width = 200, RowHeight = 30;
    QList<QStringList> questions; // the subject, then its answers
    QStringList layout, list;
    for (const Line &line : readTables(u"samples*"_s)) {
        if (line.word(0) == u"question") {
            const int number = int(questions.size());
            questions += line.words.mid(1);
            QStringList items; // a list has no caption, so every item names its subject
            for (const QString &answer : QStringList{u"指定なし"_s} + line.words.mid(2))
                items += line.word(1) + u'：' + answer;
            layout << u"[Combo.%1]"_s.arg(number + 1) << u"x=%1"_s.arg(number % 2 * Width)
                   << u"y=%1"_s.arg(number / 2 * RowHeight) << u"Width=%1"_s.arg(Width)
                   << u"Height=%1"_s.arg(5 * RowHeight) << u"Items="_s + items.join(u',') << QString();
            continue;
        }
        QString record = line.word(1) + u".q3d"_s;
        if (!QFile::exists(folder + u'/' + record))
            line.fail(u"there is no such house"_s);
        for (int i = 0; i < AnswersInALine; ++i) {
            const qsizetype item = i < questions.size() ? questions[i].indexOf(line.word(2 + i), 1) : 0;
            if (item < 0)
                line.fail(line.word(2 + i) + u" is no answer to its question"_s);
            record += u",%1"_s.arg(item);
        }
        list += record;
    }
    writeText(folder + u"/SampleCombo.ini"_s, layout);
    writeText(folder + u"/Sample.csv"_s, list);
}
} // namespace workshop
