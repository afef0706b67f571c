#include "controls/lengths.h"
#include "controls/numberedit.h"

#include <QDialog>
#include <QMessageBox>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>
#include <QVBoxLayout>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace
{

/// Closes the next message box and keeps its text.
struct NextMessage {
    QString text;
    NextMessage()
    {
        QTimer::singleShot(0, &context, [this] { close(); });
    }

private:
    void close()
    {
        auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
        if (!box)
            return;
        text = box->windowTitle() + u": "_s + box->text();
        box->accept();
    }
    QObject context;
};

class LengthFields : public testing::Test
{
protected:
    void TearDown() override { setLengthUnit(LengthUnit::Millimetre); }
};

} // namespace

TEST(Numbers, AreReadAsPeopleTypeThem)
{
    const struct {
        QString text;
        double value;
        CheckedNumber::Status status;
    } cases[] = {
        {u"12.5"_s, 12.5, CheckedNumber::Fits},
        {u" １，２００ "_s, 1200, CheckedNumber::Fits},
        {u"ー３．５"_s, -3.5, CheckedNumber::Fits},
        {u"-20"_s, -10, CheckedNumber::TooSmall},
        {u"9999999999"_s, 5000, CheckedNumber::TooLarge},
        {u"12345678901"_s, 7, CheckedNumber::NoNumber},
        {u"nan"_s, 7, CheckedNumber::NoNumber},
        {u"3 m"_s, 7, CheckedNumber::NoNumber},
        {u""_s, 7, CheckedNumber::NoNumber},
    };
    for (const auto &c : cases) {
        const CheckedNumber number = checkedNumber(c.text, 7, -10, 5000);
        EXPECT_EQ(number.value, c.value) << c.text.toStdString();
        EXPECT_EQ(number.status, c.status) << c.text.toStdString();
    }
}

TEST_F(LengthFields, ShowAndReadTheUsersUnit)
{
    LengthEdit edit;
    edit.setValue(2540.04);
    const std::pair<LengthUnit, QString> units[] = {{LengthUnit::Millimetre, u"2540.0"_s},
                                                    {LengthUnit::Centimetre, u"254.00"_s},
                                                    {LengthUnit::Metre, u"2.5400"_s},
                                                    {LengthUnit::Inch, u"100.00"_s}};
    for (const auto &[unit, text] : units) {
        setLengthUnit(unit);
        EXPECT_EQ(edit.text(), text);
        EXPECT_TRUE(edit.check());
        EXPECT_EQ(edit.value(), 2540.04) << "a value that nobody touched keeps its fraction";
    }
    QSignalSpy edited(&edit, &NumberEdit::valueEdited);
    edit.selectAll();
    QTest::keyClicks(&edit, u"10"_s);
    QTest::keyClick(&edit, Qt::Key_Return);
    EXPECT_EQ(edit.value(), 254);
    EXPECT_EQ(edited.size(), 1);
}

TEST_F(LengthFields, WarnOnceAndTakeTheNearestBound)
{
    QDialog dialog;
    auto *layout = new QVBoxLayout(&dialog);
    auto *edit = new LengthEdit;
    layout->addWidget(edit);
    edit->setRange(100, 6000);
    edit->setValue(910);
    setLengthUnit(LengthUnit::Metre);
    dialog.show();

    const std::pair<QString, double> cases[] = {{u"7"_s, 6000}, {u"0.05"_s, 100}, {u"abc"_s, 100}};
    for (const auto &[typed, value] : cases) {
        edit->selectAll();
        QTest::keyClicks(edit, typed);
        NextMessage message;
        EXPECT_FALSE(checkNumbers(&dialog)) << "OK stops at the field";
        EXPECT_EQ(message.text, u"入力値範囲オーバー: 入力値は 0.1～6 の範囲で指定してください"_s);
        EXPECT_EQ(edit->value(), value);
        EXPECT_TRUE(checkNumbers(&dialog));
    }
    edit->selectAll();
    QTest::keyClicks(edit, u"6"_s);
    EXPECT_TRUE(checkNumbers(&dialog));
    EXPECT_EQ(edit->value(), 6000);
}

TEST(Numbers, ADoubleClickSelectsTheMinusToo)
{
    NumberEdit edit;
    edit.setValue(-910);
    edit.show();
    QTest::mouseDClick(&edit, Qt::LeftButton, {}, {edit.width() - 20, edit.height() / 2});
    QTest::keyClicks(&edit, u"-1820"_s);
    EXPECT_TRUE(edit.check());
    EXPECT_EQ(edit.value(), -1820);
}

TEST(Numbers, WholeOnesAreRounded)
{
    NumberEdit edit;
    edit.setRange(1, 80);
    edit.setValue(12);
    edit.selectAll();
    QTest::keyClicks(&edit, u"24.6"_s);
    EXPECT_TRUE(edit.check());
    EXPECT_EQ(edit.value(), 25);
    QTest::keyClick(&edit, Qt::Key_Down);
    EXPECT_EQ(edit.text(), u"24"_s);
}
