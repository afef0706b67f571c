// The bottom palette and the navigation panel in the running program.
#include "bench/house/house.h"
#include "controls/scrollbar.h"
#include "controls/sidebutton.h"
#include "controls/tabstrip.h"
#include "engine/materials.h"
#include "main/commands/document.h"
#include "main/core/camera.h"
#include "main/core/naviinfo.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/panearea.h"
#include "main/navigation/navigation.h"
#include "main/navigation/steps.h"
#include "main/palette/dropsettings.h"
#include "main/palette/folderdialog.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/palettepanel.h"
#include "main/palette/paletterow.h"
#include "main/tests/designer.h"
#include "main/tests/palettelibrary.h"
#include "main/views/displaymodes.h"
#include "main/views/shasen.h"
#include "main/views/viewlist.h"
#include "platform/settings.h"
#include "tests/harness/answers.h"

#include <QListWidget>
#include <QPlainTextEdit>
#include <QSignalSpy>
#include <QStackedWidget>

using enum PaletteKind;

namespace
{

class Palette : public Designer
{
protected:
    void SetUp() override
    {
        for (int i = 10; i < 70; ++i)
            library.picture(u"PARTS/Kagu/02ﾘﾋﾞﾝｸﾞ/%1.q3d"_s.arg(i));
        for (const char *name : {"PARTS/Kagu/01和室/a.q3d", "PARTS/Shomei/03照明/b.q3d", "TEXTURE/01壁紙/c.bmp",
                                 "TEXTURE/02床材/d.bmp", "TEXTURE/03外壁/e.bmp"})
            library.picture(QString::fromUtf8(name));
        Designer::SetUp();
    }

    static PaletteBrowser &browser() { return paletteBrowser(); }
    static PaletteRow &row() { return browser().row(); }
    static std::string tab() { return browser().currentTab()->caption.toStdString(); }
    static QPoint middleOf(int item) { return row().viewport()->mapFromGlobal(row().itemRect(item).center()); }
    static void clickTab(const QString &caption)
    {
        Tab3DKV3 &strip = browser().tabStrip();
        const auto &tabs = browser().model().palette(paletteType()).tabs;
        const auto tab = std::ranges::find(tabs, caption, &PaletteTabRecord::caption);
        QTest::mouseClick(&strip, Qt::LeftButton, {}, strip.tabRect(int(tab - tabs.begin())).center());
    }
    static void wheel(int steps)
    {
        QWheelEvent event({9, 9}, {}, {}, {0, -120 * steps}, {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(row().viewport(), &event);
    }
    SideButton &button(const QString &name) { return *window->findChild<SideButton *>(name); }
    void loadHouse()
    {
        makeHouse({.parts = 10});
        if (RX_MAIN::FindChildByWorkId(0) < 0)
            Qmi_SetWorkPartsID(addBox({0, 0, 0}), 0x10000009, 0);
        emit events().documentReplaced();
    }

    SmallLibrary library;
};

} // namespace

TEST_F(Palette, EachKindKeepsItsTabItsRowAndItsSelection)
{
    EXPECT_EQ(paletteType(), Parts);
    EXPECT_EQ(tab(), "和室");
    clickTab(u"ﾘﾋﾞﾝｸﾞ"_s);
    const int columns = row().columns();
    EXPECT_EQ(row().scrollBar()->maximum(), 59 / columns);
    wheel(2);
    QTest::mouseClick(row().viewport(), Qt::LeftButton, {}, middleOf(2 * columns + 1));
    EXPECT_EQ(browser().palSelFile(), 2 * columns + 1);

    QTest::keyClick(pane(PaneTop), Qt::Key_2);
    EXPECT_EQ(tab(), "壁紙");
    EXPECT_EQ(browser().palSelFile(), -1);
    QTest::keyClick(&row(), Qt::Key_3);
    EXPECT_EQ(tab(), "使用中");
    button(u"TabStrip1(1)"_s).click();
    EXPECT_EQ(row().firstShown(), 2 * columns);
    EXPECT_EQ(row().currentItem(), 2 * columns + 1);

    wheel(100);
    EXPECT_TRUE(row().viewport()->rect().contains(middleOf(59)));
    EXPECT_EQ(browser().palSelFile(), -1);
    browser().Mai_SelectPaletteFromFileName(u"/elsewhere/11.Q3D"_s);
    EXPECT_EQ(browser().palSelFile(), 1);
    EXPECT_EQ(row().firstShown(), 0);
}

TEST_F(Palette, AnItemIsClickedOrDraggedAndKeepsTheSelectionMeanwhile)
{
    clickTab(u"ﾘﾋﾞﾝｸﾞ"_s);
    QSignalSpy clicked(&browser(), &PaletteBrowser::itemClicked), dragged(&browser(), &PaletteBrowser::itemDragged);
    QTest::mousePress(row().viewport(), Qt::LeftButton, {}, middleOf(0));
    for (const int over : {1, 2}) {
        QMouseEvent move(QEvent::MouseMove, middleOf(over), middleOf(over), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(row().viewport(), &move);
    }
    EXPECT_EQ(dragged, QList<QVariantList>{{0}});
    EXPECT_EQ(browser().palSelFile(), 0);
    QTest::keyClick(&row(), Qt::Key_Escape);
    QTest::mouseRelease(row().viewport(), Qt::LeftButton, {}, middleOf(2));
    EXPECT_TRUE(clicked.isEmpty());
}

TEST_F(Palette, TheRowGoesOnBehindADamagedFile)
{
    library.write(u"PARTS/Kagu/01和室/0.q3d"_s, "BM damaged");
    browser().relist();
    EXPECT_TRUE(
        QTest::qWaitFor([] { return row().viewport()->grab().toImage().pixelColor(middleOf(1)) == Qt::red; }, 30000));
}

TEST_F(Palette, TheColoursInUseFollowTheScene)
{
    Pal_SelectPalette(Color);
    EXPECT_EQ(browser().files().size(), 1u);
    const int used = Qmi_CreateColor();
    Qmi_CreateColor();
    Qmi_SetPartsColor(addBox({0, 0, 0}), used);
    emit events().sceneChanged();
    EXPECT_TRUE(QTest::qWaitFor([used] { return browser().files().back().color == used; }, 30000));
    EXPECT_EQ(browser().files().size(), 2u);
}

TEST_F(Palette, ItStaysHiddenAfterARestartWhileTheNavigationUnfolds)
{
    choose("PaletteShowMenu");
    Mai_SelectNavi(u"CHCK_INTR"_s);
    choose("NaviPaletteMenu");
    EXPECT_EQ(paletteType(), Parts);
    EXPECT_TRUE(window->findChild<QWidget *>(u"unfoldNavigation"_s)->isVisible());
    start();
    EXPECT_FALSE(browser().isVisible());
    EXPECT_FALSE(window->actions()["PaletteShowMenu"]->isChecked());
    EXPECT_TRUE(button(u"PRTS_FLOR"_s).isVisible());
}

TEST_F(Palette, AStepShowsOtherPanesForItsOwnTime)
{
    choose("SplitAMenu(0)");
    Mai_SelectNavi(u"CHCK_INTR"_s);
    EXPECT_EQ(g_SplitMode, LayoutPerspective);
    FileNew();
    EXPECT_EQ(g_SplitMode, LayoutTwo);
    Mai_SelectNavi(u"CHCK_EXTR"_s);
    storeLayout(*window);
    EXPECT_EQ(storedNumber("Environment", "SplitMode"), LayoutTwo);
    choose("SplitAMenu(1)"); // what the user takes meanwhile is his own
    FileNew();
    EXPECT_EQ(g_SplitMode, LayoutFour);
}

TEST_F(Palette, AStepShowsAHouseInItsOwnWayForItsOwnTime)
{
    loadHouse();
    const auto shown = [] { return std::tuple(PartsDispMode, WallDispMode, g_PlacementLayer); };
    const auto whole = shown();
    Mai_SelectNavi(u"INMT_ALLC"_s);
    EXPECT_NE(shown(), whole);
    chooseView(-SavedView);
    EXPECT_EQ(std::pair(PartsDispMode, WallDispMode), std::pair(HiddenLevelsDrawn, WallsShown));
    for (const QString &step : {u"INMT_WALL"_s, u"CHCK_EXTR"_s, u"INMT_CEIL"_s, u"IMAG_LIGT"_s}) {
        Mai_SelectNavi(step);
        EXPECT_EQ(shown() == whole, step == u"CHCK_EXTR"_s) << step.toStdString();
    }
    Mai_SelectNavi(u"WALK_WALK"_s);
    choose("StopWalkThrough");
    EXPECT_EQ(shown(), whole);

    Mai_SelectNavi(u"INMT_WALL"_s);
    choose("PartsDispModeSelect(1)"); // what the user takes meanwhile is his own
    Pal_SelectPalette(LightPack);
    EXPECT_EQ(shown(), std::tuple(HiddenLevelsTranslucent, WallsShown, std::get<2>(whole)));
}

TEST_F(Palette, AKeptViewpointBringsNothingBackThatWasChosenForAStep)
{
    loadHouse();
    const auto roofsOfSavedView = [] {
        chooseView(-SavedView);
        return PartsDispMode;
    };
    for (const HiddenLevelsMode own : {HiddenLevelsDrawn, HiddenLevelsLeftOut}) {
        choose({"PartsDispModeSelect", own});
        Mai_SelectNavi(u"DIAG_SUNY"_s);
        EXPECT_EQ(roofsOfSavedView(), own);
        choose("PartsDispModeSelect(1)");
        choose("WallDispModeSubMenu(2)");
        for (const QString &next : {u"CHCK_EXTR"_s, u"INMT_CEIL"_s}) {
            Mai_SelectNavi(next);
            EXPECT_EQ(roofsOfSavedView(), own) << next.toStdString();
            EXPECT_EQ(WallDispMode, WallsShown);
        }
        choose("PartsDispModeSelect(1)");
        Pal_SelectPalette(LightPack);
        EXPECT_EQ(roofsOfSavedView(), own);
    }
}

TEST_F(Palette, AStepOpensItsTabAndOutlastsTheLibraryKinds)
{
    button(u"PRTS_FLOR"_s).click();
    EXPECT_EQ(tab(), "ﾘﾋﾞﾝｸﾞ");
    EXPECT_EQ(g_SplitMode, LayoutTwo);
    clickTab(u"和室"_s);
    button(u"PRTS_CEIL"_s).click();
    EXPECT_EQ(tab(), "照明");
    EXPECT_EQ(naviStepEffects().placeKind, NaviPlaceKind::Ceiling);
    button(u"PRTS_FLOR"_s).click();
    EXPECT_EQ(tab(), "和室");

    Mai_SelectNavi(u"INMT_FLOR"_s);
    EXPECT_EQ(tab(), "床材");
    Pal_SelectPalette(Color);
    Mai_SelectNavi(u"INMT_WALL"_s);
    EXPECT_EQ(paletteType(), Color);
    EXPECT_TRUE(button(u"INMT_WALL"_s).isMarked());
    Pal_SelectPalette(LightPack);
    EXPECT_EQ(Mai_GetCurrentNavi(), QString());
    Pal_SelectPalette(Arrange);
    emit events().documentReplaced();
    EXPECT_EQ(paletteType(), Color);
}

TEST_F(Palette, WithoutAPlanHouseNoStepThrowsTheCameraAway)
{
    for (const bool drawn : {false, true}) {
        if (drawn)
            addBox({5000, 0, 0});
        for (const NaviGroup &group : naviGroups())
            for (const NaviStep &step : group.steps) {
                if (step.command || step.kind == Walk || (drawn && step.code.startsWith(u"CHCK_")))
                    continue;
                const Camera before = cameraOf();
                Mai_SelectNavi(step.code);
                EXPECT_EQ(cameraOf(), before) << step.code.toStdString();
                EXPECT_TRUE(window->floorTab().isEnabled());
            }
    }
    EXPECT_FALSE(button(u"INMT_ALLC"_s).isEnabled());
    EXPECT_EQ(button(u"INMT_ALLC"_s).toolTip(), u"間取りから作成した建物が必要です。"_s);
    EXPECT_FALSE(window->actions()["LookChangeMenu(1)"]->isEnabled());
}

TEST_F(Palette, AroundAPlanHouseStepsSetTheViewUntilTheUserHasMovedIt)
{
    loadHouse();
    const Camera before = cameraOf();
    Mai_SelectNavi(u"EXMT_EXTR"_s);
    EXPECT_NE(cameraOf(), before);
    EXPECT_FALSE(window->floorTab().isEnabled());
    EXPECT_EQ(dropSettings().CheckPalTexCheckBox(), DropSettings::Range::OuterWalls);
    choose("NaviPaletteMenu");
    EXPECT_TRUE(window->floorTab().isEnabled());
    EXPECT_EQ(dropSettings().CheckPalTexCheckBox(), DropSettings::Range::NotApplicable);
    choose("NaviPaletteMenu");

    changeView(QME_UNDO_VIEW_PERS, [&] { setCamera(before); });
    const Camera own = cameraOf();
    Mai_SelectNavi(u"EXMT_ROOF"_s);
    EXPECT_EQ(cameraOf(), own);
    choose("LookChangeMenu(1)");
    EXPECT_EQ(paletteType(), InteriorPack);
    EXPECT_NE(cameraOf(), own);
    EXPECT_EQ(PartsDispMode, 2);

    const Camera inside = cameraOf();
    const int storey = g_PlacementLayer;
    for (const QString &image : {u"IMAG_PERS"_s, u"IMAG_LIGT"_s, u"IMAG_ARNG"_s}) {
        Mai_SelectNavi(image);
        EXPECT_EQ(std::pair(cameraOf(), g_PlacementLayer), std::pair(inside, storey)) << image.toStdString();
    }
    Mai_SelectNavi(u"INMT_WALL"_s);
    Mai_SelectNavi(u"WALK_WALK"_s);
    EXPECT_EQ(g_MainMode, ModeWalkThrough);
    Mai_SelectNavi(u"INMT_WALL"_s);
    EXPECT_EQ(g_MainMode, ModeSelect);
    EXPECT_NEAR(cameraOf().view.direction.z, inside.view.direction.z, 1e-6);

    RX_UICTL::ChangeMode(ModeShapeDialog);
    EXPECT_FALSE(button(u"INMT_WALL"_s).isEnabled());
    RX_UICTL::ChangeMode(ModeSelect);
}

TEST_F(Palette, TheKeysReturnToThePanesWhenTheRowGoes)
{
    row().setFocus();
    Pal_SelectPalette(Texture);
    EXPECT_EQ(window->focusWidget(), &row());
    Pal_SelectPalette(ExteriorCheck);
    EXPECT_TRUE(window->panes().isAncestorOf(window->focusWidget()));
}

TEST_F(Palette, RootsAreRenumberedWhenOneIsDeleted)
{
    for (const char *name : {"TextureLibDir0", "TextureLibDir1", "TextureLibDir2", "TextureLibDir4"})
        setSetting("Directories", name, library.path(QLatin1String(name)));
    const Answers user{[](QWidget &dialog) {
        static_cast<QListWidget *>(dialog.findChild<QStackedWidget *>()->currentWidget())->setCurrentRow(1);
        clickButton(dialog, u"削除");
        clickButton(dialog, u"OK");
    }};
    EXPECT_TRUE(Pal_FileForm::SetPaletteDir(window.get(), Texture));
    EXPECT_EQ(paletteRoots(Texture),
              (QStringList{library.path(u"TextureLibDir0"_s), library.path(u"TextureLibDir2"_s)}));
    EXPECT_FALSE(Qmi_RegCheckValue(Qmi_RegOpenKey(u"Directories"_s), u"TextureLibDir4"_s));
}

TEST_F(Palette, TheCommentWindowGoesWhenTheUserClicksElsewhere)
{
    Pal_ComViewForm::ShowText(window.get(), u"麻のカバー"_s);
    const QPointer comment = window->findChild<QPlainTextEdit *>({}, Qt::FindDirectChildrenOnly);
    ASSERT_TRUE(comment && comment->isVisible() && comment->isReadOnly());
    EXPECT_EQ(comment->toPlainText(), u"麻のカバー"_s);
    QEvent elsewhere(QEvent::WindowDeactivate);
    QApplication::sendEvent(comment, &elsewhere);
    EXPECT_TRUE(!comment || !comment->isVisible());
}
