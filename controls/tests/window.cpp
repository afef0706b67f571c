// What surrounds the panes: toolbars, tab strips, the splitter, context menus and their pictures.

#include "controls/contextmenu.h"
#include "controls/pictures.h"
#include "controls/split.h"
#include "controls/style.h"
#include "controls/tabstrip.h"
#include "controls/toolbar.h"

#include <QInputDialog>
#include <QMenu>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>
#include <QToolButton>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace
{

/// Chooses an entry of the pop-up menu that opens next.
void chooseInNextMenu(const QString &caption)
{
    QTimer::singleShot(0, qApp, [caption] {
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        for (QAction *action : menu->actions())
            if (action->text() == caption) {
                menu->setActiveAction(action);
                QTest::keyClick(menu, Qt::Key_Return);
            }
        menu->close();
    });
}

} // namespace

TEST(Toolbar, ItemsAreTheMenusActions)
{
    QAction grid(u"グリッド表示(&G)"_s), roofs(u"屋根"_s), hidden(u"非表示"_s);
    grid.setCheckable(true);
    Bar3DKV3 bar(u"メイン"_s);
    EXPECT_EQ(bar.AddButton(&grid, u"グリッド"_s), 0);
    EXPECT_EQ(bar.AddSpace(), 1);
    EXPECT_EQ(bar.AddSeparator(), 2);
    EXPECT_EQ(bar.AddButton(&roofs), 3);
    EXPECT_EQ(bar.AddDropArrow(3, {&hidden}), 4);
    const int views = bar.AddListBox(u"視点"_s);
    bar.AddSpinButton(views, u"前後の視点"_s);
    for (const auto &view : {u"現在"_s, u"真上"_s})
        bar.AddListItem(views, view);
    bar.show();

    QTest::mouseClick(bar.widgetForAction(&grid), Qt::LeftButton);
    EXPECT_TRUE(grid.isChecked());
    grid.setEnabled(false);
    EXPECT_FALSE(bar.widgetForAction(&grid)->isEnabled());
    EXPECT_EQ(qobject_cast<QToolButton *>(bar.widgetForAction(&roofs))->menu()->actions(), QList{&hidden});

    QSignalSpy changed(&bar, &Bar3DKV3::ListChange);
    const QList<QToolButton *> spin = bar.widgetForAction(bar.ItemAction(6))->findChildren<QToolButton *>();
    for (QToolButton *half : {spin[0], spin[1], spin[1]})
        QTest::mouseClick(half, Qt::LeftButton);
    EXPECT_EQ(changed, (QList<QVariantList>{{views, 1}})) << "never past the first or the last entry";
    EXPECT_EQ(bar.GetListIndex(views), 1);

    bar.SetListIndex(99, 1);
    bar.ClearList(0);
    EXPECT_EQ(bar.ItemAction(99), nullptr);
    EXPECT_EQ(bar.GetListCount(99), 0);
}

TEST(TabStrip, ClicksSelectTabsAndOpenSubItems)
{
    Tab3DKV3 tabs(Tab3DKV3::Look::Palette);
    QSignalSpy clicked(&tabs, &Tab3DKV3::TabClick), sub(&tabs, &Tab3DKV3::SubItemClick);
    tabs.AddTab(u"全体"_s);
    tabs.AddGap(20);
    tabs.AddTab(u"ソファ"_s);
    tabs.AddSubItem(2, 300, u"すべて"_s);
    tabs.AddSubItem(2, 301, u"革"_s);
    tabs.resize(tabs.sizeHint());
    tabs.show();
    EXPECT_EQ(tabs.TabCount(), 3);
    EXPECT_EQ(clicked.size(), 0);

    const auto click = [&](int tab, Qt::MouseButton button = Qt::LeftButton) {
        QTest::mouseClick(&tabs, button, {}, tabs.tabRect(tab).center() - QPoint(8, 0));
    };
    click(2);
    click(1);
    click(0);
    click(0);
    EXPECT_EQ(clicked, (QList<QVariantList>{{2}, {0}, {0}})) << "a gap takes no click, the selected tab does";
    chooseInNextMenu(u"革"_s);
    click(2, Qt::RightButton);
    EXPECT_EQ(tabs.SelectedTab(), 2);
    EXPECT_EQ(sub, (QList<QVariantList>{{301}}));
    EXPECT_EQ(tabs.SubItemCaption(301), u"革"_s);

    clicked.clear();
    tabs.SetTabState(0, Tab3DKV3::Disabled);
    click(0);
    tabs.SelectTab(7);
    tabs.SetTabState(7, 2);
    EXPECT_EQ(tabs.SelectedTab(), 2);
    tabs.ClearTabs();
    EXPECT_EQ(tabs.AddTab(u"１階"_s), 0);
    EXPECT_EQ(clicked.size(), 0);
}

TEST(Split, DragsMoveTheLines)
{
    Split split;
    split.resize(800, 500);
    split.SetPaneCount(4);
    split.SetSplitPosition(300, 200);
    EXPECT_EQ(QPoint(split.SplitX(), split.SplitY()), QPoint(300, 200));
    QSignalSpy hide(&split, &Split::HidePanes), moved(&split, &Split::LineMoved);

    const auto drag = [&](QPoint from, QPoint to) {
        QTest::mousePress(&split, Qt::LeftButton, {}, from);
        QTest::mouseMove(&split, to);
        QTest::mouseRelease(&split, Qt::LeftButton, {}, to);
        return QPoint(split.SplitX(), split.SplitY());
    };
    EXPECT_EQ(drag({301, 50}, {401, 90}), QPoint(400, 200)) << "one line";
    EXPECT_EQ(drag({400, 200}, {350, 260}), QPoint(350, 260)) << "both at their crossing";
    EXPECT_EQ(drag({100, 100}, {200, 200}), QPoint(350, 260)) << "beside the lines";
    EXPECT_EQ(hide.size(), 2);
    EXPECT_EQ(moved.size(), 2);
    EXPECT_LT(drag({350, 50}, {5000, 50}).x(), 800) << "a line can always be grasped again";

    split.CenterSplit();
    split.resize(1000, 601);
    split.resize(800, 500);
    EXPECT_EQ(QPoint(split.SplitX(), split.SplitY()), QPoint(400, 250));
    split.SetPaneCount(1);
    drag({400, 100}, {300, 100});
    EXPECT_EQ(split.SplitX(), 400);
}

TEST(ContextMenu, ReportsTheChosenItemWithItsValues)
{
    QWidget owner;
    owner.show();
    ContextMenu menu;
    QSignalSpy selected(&menu, &ContextMenu::Selected);
    menu.Popup(&owner); // without items nothing opens

    QAction shared(u"元に戻す"_s);
    QSignalSpy triggered(&shared, &QAction::triggered);
    EXPECT_EQ(menu.AddItem(257, u"切り取り"_s), 1);
    menu.AddSeparator();
    EXPECT_EQ(menu.AddItem(770, u"ここに視線を移動"_s, true, false, {1.5, 20}), 3);
    menu.AddItem(0, u"なし"_s);
    menu.AddItem(&shared);
    for (const auto &caption : {u"ここに視線を移動"_s, u"なし"_s, u"元に戻す"_s}) {
        chooseInNextMenu(caption);
        menu.Popup(&owner);
    }
    EXPECT_EQ(selected, (QList<QVariantList>{{2, 770}}));
    EXPECT_EQ(triggered.size(), 1);
    EXPECT_EQ(menu.Parameter(2, 1), 20);
    EXPECT_FALSE(menu.Parameter(2, 2).isValid());
    EXPECT_EQ(menu.ParameterCount(9), -1);
}

TEST(Questions, TheirTitlesAreWholeAndNeverEmpty)
{
    applyStyle(*qApp);
    constexpr int FrameButtons = 130;
    QInputDialog name;
    name.setWindowTitle(u"お気に入りのパーツに登録"_s);
    name.setLabelText(u"名前"_s);
    QMessageBox notice(QMessageBox::Information, {}, u"完了"_s);
    for (QDialog *question : std::initializer_list<QDialog *>{&name, &notice}) {
        question->show();
        EXPECT_FALSE(question->windowTitle().isEmpty());
        EXPECT_GE(question->width(), question->fontMetrics().horizontalAdvance(question->windowTitle()) + FrameButtons);
    }
    const QString longer = u"前回の作業で保存されなかった変更が残っています。復元しますか？"_s;
    QMessageBox wide(QMessageBox::Question, u"復元"_s, longer);
    wide.show();
    EXPECT_GT(wide.width(), wide.fontMetrics().horizontalAdvance(longer));
}

TEST(Pictures, NoButtonIsBlank)
{
    const auto inked = [](const QIcon &icon) {
        const QImage picture = icon.pixmap(24, 24).toImage().convertToFormat(QImage::Format_ARGB32);
        int pixels = 0;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                pixels += picture.pixelColor(x, y).alpha() > 100;
        return pixels;
    };
    EXPECT_GT(Pictures::names().size(), 100);
    for (const QString &name : Pictures::names()) {
        EXPECT_TRUE(Pictures::exists(name)) << name.toStdString();
        EXPECT_GT(inked(Pictures::icon(name)), 10) << name.toStdString();
    }
    EXPECT_TRUE(Pictures::exists(u"Toolbar/HTOP"_s));
    EXPECT_FALSE(Pictures::exists(u"toolbar/none"_s));
    EXPECT_GT(inked(Pictures::icon(u"toolbar/none"_s, u"日影(&H)"_s)), 10);
}
