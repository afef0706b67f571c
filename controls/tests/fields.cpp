#include "controls/fieldset.h"
#include "controls/fullfields.h"
#include "controls/lengths.h"
#include "controls/style.h"

#include <QAction>
#include <QClipboard>
#include <QDialog>
#include <QListWidget>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QSignalSpy>
#include <QTabWidget>
#include <QTest>
#include <QTimer>
#include <QToolTip>
#include <QVBoxLayout>
#include <gmock/gmock.h>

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

TEST(Fields, AQuietFieldCorrectsWithoutAWarning)
{
    NumberEdit red;
    red.setRange(0, 255);
    red.setValue(40);
    red.setQuiet();
    for (const auto &[typed, taken] : {std::pair{u"abc"_s, 40}, {u"300"_s, 255}}) {
        red.selectAll();
        QTest::keyClicks(&red, typed);
        EXPECT_TRUE(red.check());
        EXPECT_EQ(red.value(), taken);
    }
}

TEST(Numbers, ATypedOneBelongsToWhatWasShownWhenItWasTyped)
{
    double widths[] = {100, 200};
    int shown = 0;
    FieldSet fields;
    QDialog dialog;
    auto *row = new QVBoxLayout(&dialog);
    NumberEdit *edit =
        fields.number(new NumberEdit, [&] { return widths[shown]; }, [&](double typed) { widths[shown] = typed; });
    edit->setRange(0, 5000);
    auto *list = new QListWidget;
    list->addItems({u"窓"_s, u"扉"_s});
    QObject::connect(list, &QListWidget::currentRowChanged, &dialog, [&](int chosen) {
        shown = chosen;
        fields.show(true);
    });
    row->addWidget(edit);
    row->addWidget(list);
    dialog.show();
    fields.show();
    const auto typeAndChoose = [&](const QString &typed, int item) {
        edit->setFocus();
        edit->selectAll();
        QTest::keyClicks(edit, typed);
        const QPoint at = list->visualItemRect(list->item(item)).center();
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, at);
    };
    typeAndChoose(u"910"_s, 1);
    EXPECT_EQ(shown, 1);
    EXPECT_THAT(widths, testing::ElementsAre(910, 200));
    EXPECT_EQ(edit->text(), u"200"_s);

    NextMessage message;
    typeAndChoose(u"9100"_s, 0);
    EXPECT_FALSE(message.text.isEmpty());
    EXPECT_EQ(shown, 1) << "a wrong number is told before another object is shown";
    EXPECT_THAT(widths, testing::ElementsAre(910, 5000));
}

TEST(Numbers, ThatAreTakenLeaveCtrlZToTheWindow)
{
    QWidget window;
    QAction undo;
    undo.setShortcut(QKeySequence::Undo);
    window.addAction(&undo);
    NumberEdit edit(&window);
    edit.setValue(5);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return window.isActiveWindow(); }));
    int undone = 0;
    QObject::connect(&undo, &QAction::triggered, [&] { ++undone; });
    const auto ctrlZ = [&] { QTest::keyClick(&edit, Qt::Key_Z, Qt::ControlModifier); };
    edit.setFocus();
    edit.selectAll();
    QTest::keyClicks(&edit, u"7"_s);
    ctrlZ();
    EXPECT_EQ(edit.text(), u"5"_s);
    EXPECT_EQ(undone, 0);
    edit.selectAll();
    QTest::keyClicks(&edit, u"7"_s);
    QTest::keyClick(&edit, Qt::Key_Return);
    ctrlZ();
    EXPECT_EQ(edit.text(), u"7"_s);
    EXPECT_EQ(undone, 1);
}

TEST(Numbers, AreTakenFromOtherPagesToo)
{
    QDialog dialog;
    auto *pages = new QTabWidget(&dialog);
    auto *edit = new NumberEdit;
    for (QWidget *field : QWidgetList{edit, new NumberEdit}) {
        auto *page = new QWidget;
        (new QVBoxLayout(page))->addWidget(field);
        pages->addTab(page, u"頁"_s);
    }
    edit->setRange(1, 100);
    dialog.show();
    for (const auto &[typed, value, page] : {std::tuple(u"50"_s, 50.0, 1), {u"500"_s, 100.0, 0}}) {
        pages->setCurrentIndex(0);
        edit->selectAll();
        QTest::keyClicks(edit, typed);
        pages->setCurrentIndex(1);
        NextMessage message;
        EXPECT_EQ(checkNumbers(&dialog), page == 1);
        EXPECT_EQ(edit->value(), value);
        EXPECT_EQ(pages->currentIndex(), page) << "a wrong number is shown";
    }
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

TEST(Texts, BeyondTheLimitOfTheirFieldAreLeftOutAloud)
{
    applyStyle(*qApp);
    QWidget window;
    auto *line = new QLineEdit(&window);
    auto *lines = new QPlainTextEdit(&window);
    line->setMaxLength(4);
    limitText(lines, 4);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));
    QGuiApplication::clipboard()->setText(u"四文字だけ"_s);
    for (QWidget *field : {static_cast<QWidget *>(line), static_cast<QWidget *>(lines)})
        for (const bool typed : {false, true}) {
            QToolTip::hideText();
            line->clear();
            lines->clear();
            QMetaObject::invokeMethod(field, "paste");
            if (typed) {
                QToolTip::hideText();
                QTest::keyClick(field, Qt::Key_X);
            }
            EXPECT_EQ((field == line ? line->text() : lines->toPlainText()), u"四文字だ"_s);
            EXPECT_TRUE(QToolTip::text().contains(u"4文字まで")) << typed;
        }
    for (const QString &before : {u"四文字だx"_s, u"四文字だ"_s}) {
        lines->undo();
        EXPECT_EQ(lines->toPlainText(), QString(before));
    }
}

TEST(Options, TabGoesToTheChosenOne)
{
    applyStyle(*qApp);
    QDialog dialog;
    FieldSet fields;
    int chosen = 2;
    auto *page = new QVBoxLayout(&dialog);
    auto *before = new QLineEdit;
    page->addWidget(before);
    const auto options =
        fields.options({u"一"_s, u"二"_s, u"三"_s}, [&] { return chosen; }, [&](int to) { chosen = to; });
    for (QRadioButton *option : options)
        page->addWidget(option);
    fields.show();
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&dialog));
    dialog.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return dialog.isActiveWindow(); }));
    before->setFocus();
    QTest::keyClick(before, Qt::Key_Tab);
    EXPECT_TRUE(options[2]->hasFocus());
    EXPECT_EQ(chosen, 2);
}
