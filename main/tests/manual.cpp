// The manuals in their panel beside the panes.

#include "controls/pictures.h"
#include "main/commands/manualtext.h"
#include "main/mainwindow/panearea.h"
#include "main/tests/designer.h"

#include <QComboBox>
#include <QDockWidget>
#include <QLineEdit>
#include <QScrollBar>
#include <QTextBlock>

namespace
{

class Manual : public Designer
{
protected:
    QDockWidget &panel() { return *window->findChild<QDockWidget *>(u"manual"_s); }
    ManualText &text() { return *panel().findChild<ManualText *>(); }
    bool isOpen() { return panel().isVisible(); }
    void escape() { QTest::keyClick(window->focusWidget(), Qt::Key_Escape); }
};

constexpr const char *TheManual = "HelpHLPMenu(0)", *FirstSteps = "HelpHLPMenu(1)";

} // namespace

TEST_F(Manual, StaysBesideThePanesAndComesBackWithItsWidthAndItsPlace)
{
    window->resize(1280, 720);
    const int free = window->panes().width();
    choose(FirstSteps);
    const int beside = window->panes().width();
    EXPECT_LT(beside, free);
    EXPECT_GT(beside, free / 2);
    window->resizeDocks({&panel()}, {400}, Qt::Horizontal);
    ASSERT_TRUE(QTest::qWaitFor([this] { return panel().width() == 400; }));
    const int read = text().sections().at(3).block;
    text().scrollTo(read);
    for (int time = 0; time < 3; ++time) { // it doesn't creep
        emit events().ending();
        start();
        ASSERT_TRUE(isOpen());
        EXPECT_NEAR(panel().width(), 400, 1);
        EXPECT_EQ(text().topBlock(), read);
        EXPECT_GT(text().verticalScrollBar()->value(), 0);
    }
    choose(TheManual);
    EXPECT_EQ(text().topBlock(), 0);
    choose(FirstSteps);
    EXPECT_EQ(text().topBlock(), read);
    EXPECT_EQ(text().findChildren<QTextDocument *>().size(), 1) << "the former ones would take megabytes";
    choose(FirstSteps); // closes it
    EXPECT_FALSE(isOpen());
    EXPECT_TRUE(QTest::qWaitFor([&] { return window->panes().width() == free; }));
}

TEST_F(Manual, EscEndsWorkInThePanesBeforeItClosesTheManual)
{
    window->activateWindow(); // else no shortcut is heard
    EXPECT_TRUE(QTest::qWaitForWindowActive(window.get()));
    choose(FirstSteps);
    choose("ModelCreate(1)");
    escape();
    EXPECT_NE(g_MainMode, ModeDragCreate);
    EXPECT_TRUE(isOpen());
    escape();
    EXPECT_FALSE(isOpen());

    choose(FirstSteps);
    QTest::mouseClick(pane(PaneTop), Qt::LeftButton);
    QTest::mouseClick(text().viewport(), Qt::LeftButton); // reading takes no keys away
    escape();
    EXPECT_TRUE(isOpen());
}

TEST_F(Manual, FindsWordsInAnyWidthAndFollowsLinks)
{
    choose(FirstSteps);
    text().search(u"esc キー"_s);
    EXPECT_EQ(text().textCursor().selectedText(), u"Escキー"_s);
    text().search(u"９１０ ｍｍ"_s);
    EXPECT_EQ(text().textCursor().selectedText(), u"910 mm"_s);
    emit text().anchorClicked(QUrl(u"manual.md#二階建ての家を描く"_s));
    EXPECT_EQ(text().document()->findBlockByNumber(text().topBlock()).text(), u"二階建ての家を描く"_s);
    EXPECT_EQ(panel().findChild<QComboBox *>()->currentText(), u"二階建ての家を描く"_s);
}

/// A missing picture, or a link to a heading that has another name now, would be seen by readers only.
TEST_F(Manual, AllPicturesAndLinksLeadSomewhere)
{
    for (const char *manual : {TheManual, FirstSteps, "HelpHLPMenu(2)"}) {
        choose(manual);
        const QString path = text().path();
        QStringList links;
        for (QTextBlock block = text().document()->begin(); block.isValid(); block = block.next())
            for (auto run = block.begin(); !run.atEnd(); ++run) {
                const QTextCharFormat format = run.fragment().charFormat();
                if (const QUrl picture(format.toImageFormat().name()); format.isImageFormat()) {
                    EXPECT_TRUE(picture.scheme() == u"button"_s
                                    ? Pictures::exists(picture.path())
                                    : QFile::exists(text().document()->baseUrl().resolved(picture).toLocalFile()))
                        << qPrintable(picture.toString());
                }
                if (!format.anchorHref().isEmpty())
                    links.append(format.anchorHref());
            }
        for (const QString &link : links) {
            emit text().anchorClicked(QUrl(link));
            const QString wanted = QUrl(link).fragment(QUrl::FullyDecoded);
            const QString shown = text().document()->findBlockByNumber(text().topBlock()).text();
            EXPECT_TRUE(wanted.isEmpty() || shown == wanted) << qPrintable(link);
            text().open(path);
        }
    }
}
