#include "controls/savefiledialog.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(SaveFileDialog, GivesEveryNameAnEnding)
{
    const QStringList types{u"PNG (*.png)"_s, u"JPEGファイル(*.jpg)"_s};
    const std::pair<QString, QString> cases[] = {
        {u"家"_s, u"家.jpg"_s}, {u"家1.2"_s, u"家1.2.jpg"_s}, {u"家.PNG"_s, u"家.PNG"_s}, {u"家.jpeg"_s, u"家.jpeg"_s}};
    for (const auto &[typed, written] : cases)
        EXPECT_EQ(withEnding(typed, types, types[1]), written);
}

TEST(SaveFileDialog, ProposesAWholeNameThoughItHasQuotes)
{
    const QTemporaryDir folder;
    SaveFileDialog dialog(nullptr, {}, folder.filePath(u"太郎の\"新築\"案.png"_s), {u"PNG (*.png)"_s});
    EXPECT_EQ(dialog.selectedFiles().value(0), folder.filePath(u"太郎の”新築”案.png"_s));
}
