#include "companions/preferencedb.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "tests/harness/answers.h"

#include "platform/codepage.h"

using namespace Qt::StringLiterals;

namespace
{
void writeFamily(const QString &text) { replaceFile(libraryFolder() + u"/family.ini"_s, toStoredText(text)); }

QString remembered()
{
    QString name;
    Qmi_RegGetValueString(Qmi_RegOpenKey(u"Others"_s), u"SelectedFamily"_s, name);
    return name;
}

Answers::Answer enter(const QString &name, const QStringList &styles)
{
    return [=](QWidget &dialog) {
        dialog.findChild<QLineEdit *>()->setText(name);
        for (const QString &style : styles)
            clickButton(dialog, style);
        clickButton(dialog, u"登録");
    };
}
} // namespace

TEST(Families, areReadInTwoSeriesWithoutGaps)
{
    writeFamily(
        u"[Settings]\nChoiceNum=4\n[Family.0]\nStyleNum=2\nName=母\nStyle=モダン,シック\nChoice=1,2\n"
        "[Family.1]\nStyleNum=5\nName=父\nStyle=和,モダン,シック,キュート,アジアン\n[Family.3]\nStyleNum=0\nName=猫\n"
        "[Family.a]\nStyleNum=1\nName=母\nStyle=和\n[Family.b]\nStyleNum=1\nName=和風\n"_s);
    qdHouseholdWiz household(libraryFolder());
    EXPECT_EQ(household.FindProfile(u"母"_s), (QStringList{u"モダン"_s, u"シック"_s}));
    EXPECT_EQ(household.FindProfile(u"和風"_s), QStringList{u"和"_s});
    EXPECT_FALSE(household.FindProfile(u"猫"_s));
    EXPECT_EQ(household.persons[0].Choice, (QList{1, 2, 1, 2}));

    PreferenceDB preferences;
    EXPECT_FALSE(preferences.Update());
    preferences.Load();
    EXPECT_EQ(preferences.StyleCount(1), 3);
    EXPECT_EQ(preferences.StyleCount(2), -1);
    EXPECT_EQ(preferences.FilterWord(0, 0), u"和"_s);
    EXPECT_EQ(preferences.Style(-1, 0), QString());
}

TEST(Families, theWizardRegistersRenamesAndDeletes)
{
    writeFamily(u"[Family.a]\nStyleNum=1\nName=和\nStyle=和\n"_s);
    {
        const Answers user{enter(u"花子"_s, {u"ナチュラル"_s, u"シック"_s, u"和"_s, u"モダン"_s})};
        EXPECT_GT(HouseholdWizDialog(nullptr, AddPerson), 0);
    }
    QString name;
    QStringList styles;
    ASSERT_TRUE(HouseholdWiz_GetAt(0, name, styles));
    EXPECT_EQ(styles, (QStringList{u"ナチュラル"_s, u"シック"_s, u"和"_s}));
    EXPECT_EQ(remembered(), u"花子"_s);
    {
        const Answers user{[](QDialog &dialog) {
                               enter(u"花子"_s, {u"和"_s})(dialog);
                               dialog.close();
                           },
                           press(QMessageBox::Ok, u"すでに使われています")};
        EXPECT_EQ(HouseholdWizDialog(nullptr, AddPerson), 0);
    }
    const Answers user{[](QWidget &list) {
                           clickButton(list, u"変更");
                           EXPECT_EQ(remembered(), u"はなこ"_s);
                           clickButton(list, u"削除");
                           list.close();
                       },
                       enter(u"はなこ"_s, {}), press(QMessageBox::Yes, u"はなこ")};
    HouseholdWizDialog(nullptr, ChangePersons);
    EXPECT_EQ(HouseholdWiz_GetSize(), 0);
    EXPECT_EQ(FamilyStyle_GetSize(), 1);
    EXPECT_EQ(remembered(), u"すべて"_s);
}
