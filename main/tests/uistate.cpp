/*
 * Checks what the main window offers and shows as the mode, selection, level and storey change.
 * Tests set a state through RX_UICTL, the engine or a chosen command, then read it from the menu
 * actions, the status bar, the floor tabs, the pane titles or the engine. Changes made directly to
 * the engine or the settings are announced by an event where the window has to catch up. Whether a
 * part is visible is found by sending a ray down through it in a given pane. The last tests cover
 * the path round the house and the pictures for printing.
 */
#include "controls/tabstrip.h"
#include "engine/motion.h"
#include "main/core/placement.h"
#include "main/mainwindow/layouts.h"
#include "main/mainwindow/statusbar.h"
#include "main/tests/designer.h"
#include "main/uistate/layers.h"
#include "main/uistate/printthumbnails.h"
#include "main/uistate/tilemode.h"
#include "main/uistate/turnaround.h"

#include <QTemporaryDir>
#include <ranges>

using testing::ElementsAre;

// Reads the window by action name and lays out storeys for the tests. addLayer and addHouse create
// plain boxes, so a part's name, height and layer switch are what make it a storey.
class UiState : public Designer
{
protected:
    bool usable(const ActionName &name) { return window->actions()[name]->isEnabled(); }
    bool marked(const ActionName &name) { return window->actions()[name]->isChecked(); }
    std::string caption(const ActionName &name) { return window->actions()[name]->text().toStdString(); }
    std::string status(StatusPanel panel) { return window->status().text(panel).toStdString(); }

    // The storey comes from the first character: a basement name gives 0, a digit gives itself,
    // and anything else counts as 1 because digitValue returns -1 there. At 3000 a storey, the
    // basement lies at -3000, the ground floor at 0 and the second floor at 3000. The name must
    // not be empty.
    static int addLayer(const QString &name)
    {
        const int storey = name.startsWith(u"地下") ? 0 : std::max(name[0].digitValue(), 1);
        const int part = addBox({0, 0, 3000.0 * (storey - 1)});
        Qmi_SetPartsName(part, name);
        Qmi_SetPartsLayerDispSW(part, true);
        return part;
    }
    /// The structure parts of a house from the floor plan, by name.
    static QMap<QString, int> addHouse()
    {
        QMap<QString, int> parts;
        for (const QString &name : u"▼基礎 1階外壁 1階インテリア 1階屋根 2階インテリア 地下インテリア"_s.split(u' '))
            parts[name] = addLayer(name);
        // The wizard entry marks the design as one from the floor plan. Without it the tabs list
        // plain levels, as with the shed further down. The event afterwards makes the window build
        // its tabs and titles from the new parts.
        Qmi_SetWizardEx(Qmi_CreateChildParts(0), {.id = 2, .name = u"間取り"_s, .program = {}}, {});
        emit events().documentReplaced();
        return parts;
    }
    // Gaps between groups of tabs come back as empty captions, so an index in this list is also
    // the index for clickTab.
    std::vector<std::string> tabs()
    {
        std::vector<std::string> captions;
        for (int i = 0; i < window->floorTab().TabCount(); ++i)
            captions.push_back(window->floorTab().TabCaption(i).toStdString());
        return captions;
    }
    void clickTab(int tab)
    {
        QTest::mouseClick(&window->floorTab(), Qt::LeftButton, {}, window->floorTab().tabRect(tab).center());
    }
};

TEST_F(UiState, EachModeOffersItsOwnMenus)
{
    // The order matches the letters FEDVWTO, and a dash stands for a menu that is greyed out. So
    // "--DV---" means that just DispMenu and ViewMenu can be used.
    const char *menus[] = {"FileMenu",        "EditMenu", "DispMenu",       "ViewMenu",
                           "WalkThroughMenu", "ToolMenu", "EnvironmentMenu"};
    const std::pair<MainMode, std::string> cases[] = {
        {ModeSelect, "FEDVWTO"},      {ModeShapeDialog, "--D----"}, {ModeMaterialDialog, "--D--T-"},
        {ModeVideoOutput, "----W--"}, {ModeFileBrowser, "-------"}, {ModeDragCreate, "FEDVWTO"},
        {ModePathEdit, "--DV---"},    {ModeWalkThrough, "F-DVW--"}, {ModeView, "FEDVWTO"},
    };
    for (const auto &[mode, expected] : cases) {
        RX_UICTL::ChangeMode(mode);
        std::string offered;
        for (int i = 0; i < 7; ++i)
            offered += usable(menus[i]) ? "FEDVWTO"[i] : '-';
        EXPECT_EQ(offered, expected) << mode;
        EXPECT_TRUE(usable("SplitAMenu(1)")) << "the layout buttons always work";
        // ModeDragCreate offers the same menus as ModeSelect, yet opening a file is barred there:
        // an entry can be off inside a menu that is on.
        EXPECT_EQ(usable("OpenMenu"), mode == ModeSelect || mode == ModeView) << mode;
    }
}

// Two switches decide on a command, one set by enable and one by the mode, and each is turned off
// in turn. Changing the mode must not undo enable(false), and enable(true) must not override the
// mode.
TEST_F(UiState, ModeAndAreaMustBothAgreeToACommand)
{
    window->actions().enable("OpenMenu", false);
    RX_UICTL::ChangeMode(ModeView);
    EXPECT_FALSE(usable("OpenMenu"));
    g_PartsLevelViewOpen = true;
    // The mode is set again so that the open level view is taken into account.
    RX_UICTL::ChangeMode(ModeView);
    window->actions().enable("OpenMenu", true);
    EXPECT_FALSE(usable("OpenMenu"));
}

TEST_F(UiState, EditingMenusCanGoAndComeBack)
{
    // Hiding comes first, so the second round proves that the entries return, and leaves the menus
    // shown. The mode is set after each switch because it decides anew what is enabled, and must
    // not bring the hidden entries back.
    for (const bool shown : {false, true}) {
        RX_UICTL::ShowEditingMenus(shown);
        RX_UICTL::ChangeMode(ModeSelect);
        EXPECT_EQ(window->actions()["EditMenu"]->isVisible(), shown);
        for (const char *name : {"InitMenu", "WriteMenu(0)", "ImportDataMenu(0)", "EditModeMenu"})
            EXPECT_EQ(window->actions()[name]->isEnabled(), shown) << name;
        EXPECT_TRUE(window->actions()["OpenMenu"]->isEnabled());
    }
}

TEST_F(UiState, AWalkLightsTheStoreysAndTheWholeHouse)
{
    addHouse();
    RX_UICTL::ChangeMode(ModeWalkThrough);
    RX_UICTL::FillPartsLayerList();
    QStringList lit;
    for (int tab = 0; tab < window->floorTab().TabCount(); ++tab)
        if (window->floorTab().TabState(tab) == Tab3DKV3::Lit)
            lit += window->floorTab().TabCaption(tab).trimmed();
    // Roofs, outer walls and the site have tabs too but stay unlit. trimmed also removes the wide
    // spaces that pad the captions.
    EXPECT_EQ(lit.join(u' ').toStdString(), "全体 地下 ２階 １階");
}

TEST_F(UiState, UndoEntriesNameTheirSteps)
{
    EXPECT_FALSE(usable("UndoButton"));
    // What happens between BeginRecording and EndRecording becomes one step, and its name is
    // appended to the menu caption. Once undone, the name moves over to the redo entry, and the
    // undo button goes grey as no earlier step is left.
    g_UndoInfo.BeginRecording(QME_UNDO_PLACE_PARTS, u"パーツ配置"_s);
    addBox({0, 0, 0});
    g_UndoInfo.EndRecording();
    EXPECT_EQ(caption("UndoMenu(0)"), "元に戻す(&U) パーツ配置");

    choose("UndoButton");
    EXPECT_EQ(caption("UndoMenu(0)"), "元に戻す(&U)");
    EXPECT_EQ(caption("UndoMenu(1)"), "やり直し(&R) パーツ配置");
    EXPECT_TRUE(usable("UndoMenu(1)") && !usable("UndoButton"));
}

TEST_F(UiState, StatusBarFollowsSelectionLevelAndUnit)
{
    const int kitchen = addBox({0, 0, 0});
    Qmi_SetPartsName(kitchen, u"キッチン"_s);
    const std::string shown = "(" + std::to_string(kitchen) + ")キッチン";
    PRT_ALOC::SelectPart(kitchen);
    EXPECT_EQ(status(StatusPanel::Selection), shown);

    // Going down into the selected part turns it from the selection into the current level, so its
    // name changes panels. Going up swaps it back, and from the top there is nowhere further up to
    // go.
    choose("MoveDownMenu");
    EXPECT_EQ(status(StatusPanel::Selection), "");
    EXPECT_EQ(status(StatusPanel::CurrentParts), shown);

    choose("MoveUpMenu(0)");
    EXPECT_EQ(status(StatusPanel::Selection), shown) << "the level that was left is selected";
    EXPECT_FALSE(usable("MoveUpMenu(1)"));

    setSetting("Environment", "Unit", 1);
    // Writing the setting alone tells nobody; the event makes the status bar show the grid in the
    // new unit.
    emit events().settingsChanged();
    EXPECT_EQ(status(StatusPanel::GridInterval), "グリッド 100.00 cm");
}

TEST_F(UiState, NewLevelBecomesTheCurrentOne)
{
    // The new level is placed at (1000, -1000, 0), on whole thousands near the centre of view.
    // Seen from inside it, the same centre is 1234 - 1000 = 234 and -567 + 1000 = 433, with the
    // height unchanged, so the picture does not jump.
    Qmi_SetTheCenter({1234, -567, 1350});
    Qmi_SetUnitFactor(1700);
    // The reply is set up first because the command opens its dialog and waits for it.
    answerNextDialog([](QDialog &dialog) { dialog.accept(); });
    choose("CreateChildPartsMenu");
    EXPECT_EQ(Qmi_GetUnitFactor(), 1700);
    EXPECT_EQ(Qmi_GetTheCenter(), Vec3(234, 433, 1350)) << "what was in the middle";
    EXPECT_EQ(Qmi_GetPartsName(EditSelection.CurrentParts), u"新規パーツ");
    Placement place;
    Qmi_GetPartsOffset(EditSelection.CurrentParts, place);
    EXPECT_EQ(place.position, Vec3(1000, -1000, 0)) << "its grid lies on the grid of the level above";
    EXPECT_EQ(Qmi_GetParentPartsIndex(EditSelection.CurrentParts), 0);
    choose("MoveUpMenu(1)");
    EXPECT_EQ(EditSelection.CurrentParts, 0);
}

// Each new level lies inside the one before, since creating it also enters it. The level and scale
// are noted before each step and compared in reverse order, so the first undo must lead back to
// the second level at scale 400.
TEST_F(UiState, WhoTakesANewLevelBackIsWhereHeWasAndSeesTheSame)
{
    std::vector<std::pair<int, double>> were;
    for (const double scale : {1700, 900, 400}) {
        Qmi_SetUnitFactor(scale);
        were.emplace_back(EditSelection.CurrentParts, scale);
        answerNextDialog([](QDialog &dialog) { dialog.accept(); });
        choose("CreateChildPartsMenu");
    }
    for (const auto &[level, scale] : were | std::views::reverse) {
        choose("UndoMenu(0)");
        EXPECT_EQ(EditSelection.CurrentParts, level);
        EXPECT_EQ(Qmi_GetUnitFactor(), scale);
    }
    EXPECT_EQ(Qmi_GetChildPartsNum(0), 0);
}

TEST_F(UiState, HouseGetsATabForEachStorey)
{
    const QMap<QString, int> house = addHouse();
    // By index: 0 is the whole house, 1 the basement, 3 the second floor, 4 the lower roof, 6 and
    // 7 the ground floor with its outer walls, and 8 the site. 2 and 5 are gaps.
    EXPECT_THAT(tabs(), ElementsAre("　全体　", "　地下　", "", "　２階　", "１階屋根", "", "　１階　", "１階外壁",
                                    "　敷地　"));
    clickTab(6);
    EXPECT_EQ(g_PlacementLayer, house[u"1階インテリア"_s]);
    EXPECT_EQ(EditSelection.CurrentParts, 0) << "the whole house stays in view";
    clickTab(5);
    EXPECT_EQ(g_PlacementLayer, house[u"1階インテリア"_s]) << "a gap is no tab";

    clickTab(4);
    // The roof tab was the last one clicked. The pattern asks for a storey tab instead, and the
    // one chosen belongs to the same storey as the roof.
    RX_UICTL::HighlightFloorGroup(u"*階　"_s, true);
    EXPECT_EQ(g_PlacementLayer, house[u"1階インテリア"_s]) << "the rooms of the storey whose roof was chosen";

    RX_UICTL::ChangeMode(ModePartDialog);
    clickTab(3);
    EXPECT_EQ(g_PlacementLayer, house[u"1階インテリア"_s]) << "not from under a dialog";
}

// Tab 6 is the ground floor. Walking comes first in the loop, so the second round shows that
// leaving the walk puts the light out again.
TEST_F(UiState, TheStoreysAreLitOnlyWhileOneWalksOnThem)
{
    addHouse();
    for (const MainMode mode : {ModeWalkThrough, ModeSelect}) {
        RX_UICTL::ChangeMode(mode);
        EXPECT_EQ(window->floorTab().TabState(6), mode == ModeSelect ? Tab3DKV3::Plain : Tab3DKV3::Lit);
    }
}

// A message reports something finished and vanishes with the next command. A hint asks for a step
// still to be taken, so it has to outlast commands that do not take it.
TEST_F(UiState, WhatHasHappenedIsToldUntilTheNextCommandAndWhatToDoUntilItIsDone)
{
    RX_UICTL::ShowStatusMessage(u"保存しました"_s);
    choose("GravityMenu");
    EXPECT_EQ(status(StatusPanel::Message), "");
    RX_UICTL::ShowStatusHint(u"始点をクリック"_s);
    choose("GravityMenu");
    EXPECT_EQ(status(StatusPanel::Message), "始点をクリック");
}

TEST_F(UiState, TopViewLeavesOutTheWallsOfOtherStoreys)
{
    // Added before the house so that the event sent by addHouse already finds these walls.
    const int upperWalls = addLayer(u"2階外壁"_s);
    const QMap<QString, int> house = addHouse();
    // The ray starts at height 9000, above the boxes, and points straight down. An empty result
    // means that the part is not drawn in that pane.
    const auto shows = [upperWalls](int pane) {
        return !Qmi_Select(upperWalls, {{1, 1, 9000}, {0, 0, -1}}, pane).empty();
    };
    RX_UICTL::SelectPlacementLayer(house[u"1階インテリア"_s]);
    EXPECT_FALSE(shows(PaneTop));
    EXPECT_TRUE(shows(PanePerspective));
    RX_UICTL::SelectPlacementLayer(house[u"2階インテリア"_s]);
    EXPECT_TRUE(shows(PaneTop));
}

TEST_F(UiState, StoreysAboveTheChosenOneGoWithTheRoofs)
{
    const QMap<QString, int> house = addHouse();
    const int lower = house[u"1階インテリア"_s], upper = house[u"2階インテリア"_s];
    const auto shows = [](int part) { return !Qmi_Select(part, {{1, 1, 9000}, {0, 0, -1}}, PanePerspective).empty(); };
    RX_UICTL::SelectPlacementLayer(lower);
    // Mode 0 shows what lies above the chosen storey; modes 1 and 2 both hide it. Ending on 2
    // shows that the upper storey also goes away again, and leaves the mode set for the last
    // check.
    for (const int roofs : {2, 1, 0, 2}) {
        choose(qPrintable(u"PartsDispModeSelect(%1)"_s.arg(roofs)));
        EXPECT_EQ(shows(upper), roofs == 0) << roofs;
        EXPECT_TRUE(shows(lower));
    }
    // Under the same mode, choosing the upper storey brings it back, and the one below it stays
    // visible.
    RX_UICTL::SelectPlacementLayer(upper);
    EXPECT_TRUE(shows(upper) && shows(lower));
}

// With the display mode that shows roofs, a view from above would see nothing of the rooms. The
// top pane therefore leaves out the ceiling and the roof, while the perspective keeps the ceiling.
// A roof that is itself the chosen layer is still drawn from above.
TEST_F(UiState, TopViewLooksIntoTheRoomsOfAStoreyWhileRoofsAndCeilingsAreShown)
{
    const QMap<QString, int> house = addHouse();
    const int rooms = house[u"1階インテリア"_s], roof = house[u"1階屋根"_s];
    const int ceiling = addBox({0, 0, 2400}, {3000, 3000, 20}, rooms);
    Qmi_SetPartsDisp(ceiling, 0);
    Qmi_SetPartsDispMode(0);
    const auto shows = [](int part, int pane) { return !Qmi_Select(part, {{1, 1, 9000}, {0, 0, -1}}, pane).empty(); };
    RX_UICTL::SelectPlacementLayer(rooms);
    EXPECT_FALSE(shows(ceiling, PaneTop) || shows(roof, PaneTop));
    EXPECT_TRUE(shows(rooms, PaneTop) && shows(ceiling, PanePerspective));
    RX_UICTL::SelectPlacementLayer(roof);
    EXPECT_TRUE(shows(roof, PaneTop));
}

// The shed is made within a recorded step, so undoing that step removes a level that is being
// looked at. The window must then fall back to the top level and forget the shed as placement
// layer, or both would name a part that is gone.
TEST_F(UiState, LayerOfOtherScenesIsALevelThatUndoMayTakeAway)
{
    g_UndoInfo.BeginRecording(QME_UNDO_PASTE, u"貼り付け"_s);
    const int shed = addLayer(u"物置"_s);
    g_UndoInfo.EndRecording();
    emit events().sceneChanged();
    EXPECT_THAT(tabs(), ElementsAre("最上層", "物置"));
    choose("LevelMenu(1)");
    EXPECT_EQ(EditSelection.CurrentParts, shed);
    EXPECT_EQ(window->floorTab().SelectedTab(), 1);

    undoSteps();
    EXPECT_THAT(tabs(), ElementsAre("最上層"));
    EXPECT_EQ(EditSelection.CurrentParts, 0);
    EXPECT_EQ(g_PlacementLayer, 0);
}

TEST_F(UiState, ElevationsOfAHouseAreNamedByTheCompass)
{
    choose("SplitAMenu(4)");
    EXPECT_EQ(paneTitle(PaneFront), u"正面図");
    addHouse();
    EXPECT_EQ(paneTitle(PaneFront), u"南立面図");
    // The view was picked as entry 4 before there was a house; with the compass names the same
    // view is entry 6.
    EXPECT_TRUE(marked("SplitAMenu(6)")) << "the mark stays with the view";
    EXPECT_EQ(caption("SplitBMenu(3)"), "四面図右下に東立面図を表示(&I)");

    // The angle is rounded to a quarter turn, and a halfway value goes to the lower one: 45 still
    // counts as 0 and gives south, 135 counts as 90 and gives east. -135 is the same as 225, which
    // goes to 180 and gives north.
    const std::pair<double, QString> cases[] = {
        {45, u"南立面図"_s}, {135, u"東立面図"_s}, {180, u"北立面図"_s}, {-135, u"北立面図"_s}, {270, u"西立面図"_s}};
    for (const auto &[north, front] : cases) {
        SetDirection(north);
        EXPECT_EQ(paneTitle(PaneFront), front) << north;
    }
    EXPECT_EQ(caption("SplitBMenu(0)"), "四面図左下に東立面図を表示(&G)");
    // North is still at 270 from the last case, so the front pane shows the west and its back is
    // the east. This command turns the pane round, and the mark has to move with it.
    choose("SplitBMenu(0)");
    EXPECT_EQ(paneTitle(PaneFront), u"東立面図");
    EXPECT_TRUE(marked("FrontBackButton(1)") && marked("SplitAMenu(1)"));
    choose("SplitAMenu(7)");
    EXPECT_EQ(paneTitle(g_SplitMode), u"北立面図");
}

TEST_F(UiState, OnlyShownViewsCanBeCopied)
{
    // Gives the copy entries a handler if they have none yet, so that the checks depend on the
    // layout alone.
    if (!window->actions().isConnected("CopyClipboard(0)"))
        window->actions().onEach("CopyClipboard", [](int) {});
    // Each position in the string is one CopyClipboard entry. Layout 1 shows enough for all six,
    // while layout 0 offers the first two and layout 3 just the second.
    const std::pair<int, std::string> cases[] = {
        {0, "110000"}, {1, "111111"}, {3, "010000"}, {5, "001100"}, {6, "000011"}};
    for (const auto &[layout, expected] : cases) {
        choose({"SplitAMenu", layout});
        std::string offered;
        for (int view = 0; view < 6; ++view)
            offered += usable({"CopyClipboard", view}) ? '1' : '0';
        EXPECT_EQ(offered, expected) << layout;
        EXPECT_TRUE(window->panes().isAncestorOf(window->focusWidget())) << "keys stay with the panes";
    }
    choose("LeftRightButton(0)");
    EXPECT_TRUE(marked("SplitAMenu(7)") && g_RightOrLeft);
}

// Switching the mode on without a texture has no effect. Setting a texture name is enough to allow
// it. ModeView leaves it on, as looking around is no other tool, whereas ModeSelect ends it.
TEST_F(UiState, TileModeNeedsATextureAndEndsWithAnotherTool)
{
    RX_UICTL::SetTileMode(true);
    EXPECT_FALSE(RX_UICTL::GetTileMode());
    EXPECT_TRUE(RX_UICTL::SetCurrentQtb(u"missing.qtb"_s));
    EXPECT_FALSE(RX_UICTL::GetQtbSize(u"other.QTB"_s));
    RX_UICTL::SetTileMode(true);
    RX_UICTL::ChangeMode(ModeView);
    EXPECT_TRUE(RX_UICTL::GetTileMode());
    RX_UICTL::ChangeMode(ModeSelect);
    EXPECT_FALSE(RX_UICTL::GetTileMode());
}

TEST_F(UiState, EveryDesignHasAPathOnceRoundTheHouse)
{
    addBox({20000, 0, 0}, {8000, 6000, 5000});
    Box3 house;
    Qmi_GetCurrentBoundary(house);
    View before, after, first, last, quarter;
    Qmi_GetView(0, 0, before);
    emit events().documentReplaced();
    Qmi_GetView(0, 0, after);
    // The path is made when the document is announced, and making it must not move the user's own
    // camera.
    EXPECT_LT(glm::distance(before.eye, after.eye), 1e-6);

    const int path = RX_UICTL::FindTurnAroundPath();
    EXPECT_EQ(Qmi_GetPathNum(), 1);
    // Point 120 repeats point 0 to close the circle, which leaves 120 steps of 3 degrees.
    EXPECT_EQ(Qmi_GetLeadPointNum(path), 121);
    Qmi_GetView(path, 0, first);
    Qmi_GetView(path, 120, last);
    Qmi_GetViewByTime(path, 1.25, quarter);
    EXPECT_EQ(first.eye, last.eye);
    const Vec3 centre = (house.min + house.max) / 2.0, from = first.eye - centre;
    EXPECT_GT(glm::length(from), 5000) << "outside the house";
    // A quarter turn is reached at 1.25 s. Turning (x, y) into (y, -x) is 90 degrees clockwise
    // seen from above, and the height 0 says that the eye circles at the level of the house's
    // centre.
    EXPECT_LT(glm::distance(quarter.eye, centre + Vec3(from.y, -from.x, 0)), 1) << "clockwise";
}

TEST_F(UiState, PicturesForPrintingShareOneScale)
{
    const QTemporaryDir folder;
    PrintThumbnailSet set;
    EXPECT_FALSE(RX_UICTL::RenderPrintThumbnails(folder.path(), -1, -1, set)) << "nothing to draw";

    const int part = addBox({0, 0, 0}, {10000, 800, 600});
    Box3 box;
    Qmi_GetCurrentBoundary(box);
    // Moves the lowest corner of the box to the origin, so that the expected origins below fall on
    // corners of the pictures.
    Qmi_SetPartsOffset(part, {.position = -box.min});
    const QPoint before = pixel(PanePerspective, {1000, 0, 0});
    ASSERT_TRUE(RX_UICTL::RenderPrintThumbnails(folder.path(), -1, -1, set));
    EXPECT_EQ(pixel(PanePerspective, {1000, 0, 0}), before);
    // The box of 10000 by 800 by 600 becomes 2000 by 160 by 120 pixels at 0.2. The end views are
    // thus 160 by 120, the long sides 2000 by 120 and the plan 2000 by 160. The origin is at the
    // left or the right edge, depending on the side looked from.
    EXPECT_DOUBLE_EQ(set.scale, 0.2);
    const std::pair<QSize, QPoint> expected[] = {{{160, 120}, {0, 120}},
                                                 {{160, 120}, {160, 120}},
                                                 {{2000, 120}, {2000, 120}},
                                                 {{2000, 120}, {0, 120}},
                                                 {{2000, 160}, {0, 160}}};
    for (int i = 0; i < 5; ++i) {
        const QImage picture(set.pictures[i].path);
        EXPECT_EQ(picture.size(), expected[i].first) << i;
        EXPECT_EQ(set.pictures[i].origin.toPoint(), expected[i].second) << i;
        EXPECT_LT(picture.pixelColor(3, 3).saturation(), 40) << "the grey box fills picture " << i;
    }
    EXPECT_FALSE(RX_UICTL::RenderPrintThumbnails(folder.filePath(u"missing"_s), -1, -1, set));
    // A failed run clears the paths from the earlier one, so the same set cannot pass off old
    // pictures as new.
    EXPECT_EQ(set.pictures[0].path, u"");
}
