/*
 * Drives the shape dialogs and their section and route editors through simulated keys, clicks and
 * drags, then compares what the engine stores with what was typed or drawn. A shape is usually
 * made directly in the engine and selected, and its dialog is opened on it. Helpers search one
 * current window, so a test has to point them at the new window whenever an editor opens or
 * closes. A timer answers message boxes and serves other modal windows while the test body is
 * blocked in them. Expected results are read back from the engine, or from the shape's box in the
 * scene, rather than from the dialog.
 */
#include "controls/angledial.h"
#include "controls/numberedit.h"
#include "engine/files.h"
#include "main/commands/document.h"
#include "main/core/placement.h"
#include "main/foundation/grid.h"
#include "main/parts/allocateform.h"
#include "main/parts/moving.h"
#include "main/shapes/creationsettings.h"
#include "main/shapes/measuredpicture.h"
#include "main/shapes/routeeditor.h"
#include "main/shapes/sectioncanvas.h"
#include "main/shapes/shapedialog.h"
#include "main/shapes/shapepage.h"
#include "main/tests/designer.h"
#include "main/uistate/layers.h"
#include "platform/library.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

// Every lookup by caption or type goes through front, which open() and reopen() set to the shape
// dialog. After a nested editor opens or closes, the test must reassign front itself, or the
// helpers keep searching the former window.
class ShapeDialogs : public Designer
{
protected:
    void SetUp() override
    {
        Designer::SetUp();
        // A modal window runs its own event loop, in which this timer still fires; that is how a
        // box gets its answer while the call that raised it has not returned.
        QObject::connect(&m_answering, &QTimer::timeout, [this] {
            if (auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
                messages.push_back(box->text().toStdString());
                // The answer must be a button that the box offers, since button() returns null for
                // any other. It stays in force for later boxes until a test changes it.
                box->button(answer)->click();
            } else if (auto *modal = QApplication::activeModalWidget(); modal && modal != front && m_inModal) {
                QWidget *former = std::exchange(front, modal);
                // The work is taken out of the member before it is called, so a tick that comes
                // during its key presses cannot start it again. It therefore serves one window,
                // and the next one needs its own inModal().
                std::exchange(m_inModal, nullptr)();
                front = former;
            }
        });
        m_answering.start(1);
    }

    // The first call makes a model and adds it to the scene, and later calls put further shapes
    // into the same one. A test that sets model beforehand gets its shape there instead. The size
    // is written straight into the scale, without passing through the dialog.
    void open(ShapeKind kind, const Vec3 &size = {4000, 100, 2500})
    {
        if (model < 0)
            Qmi_AddModel(0, model = Qmi_CreateModel());
        shape = Qmi_CreateShape(model, kind);
        Qmi_SetShapeOffset(model, shape, {.scale = size});
        reopen();
    }
    // The dialog is opened anew on the current shape, so parameters that a test has just written
    // into the engine are picked up by its fields.
    void reopen()
    {
        PRT_ALOC::SelectShape(model, shape);
        openShapeDialog();
        front = shapeDialog();
    }
    /// What the user does in the next modal window.
    void inModal(std::function<void()> work) { m_inModal = work; }

    // Returns the first child of that type in the order of findChildren, or null if there is none.
    // A window with several of them yields just that one.
    template <class T> T *widget()
    {
        for (QWidget *child : front->findChildren<QWidget *>())
            if (auto *found = dynamic_cast<T *>(child))
                return found;
        return nullptr;
    }
    QLineEdit *field(const QString &caption)
    {
        // Editors are children of the dialog and reuse captions such as Ｘ, so the window is
        // compared too; otherwise a search from the dialog could end in a field of an open editor.
        for (auto *edit : front->findChildren<QLineEdit *>())
            if (edit->accessibleName() == caption && edit->window() == front)
                return edit;
        // Throwing ends the test with the caption in the message, where a null pointer would crash
        // in the caller.
        throw std::logic_error("no field " + caption.toStdString());
    }
    // Replaces the text by key strokes and leaves the number unchecked, as if the user were still
    // in the field. Tests use it where the check has to come from a button or the Return key.
    void type(const QString &caption, const QString &text)
    {
        field(caption)->selectAll();
        QTest::keyClicks(field(caption), text);
    }
    void enter(const QString &caption, const QString &text)
    {
        type(caption, text);
        // The cast is unchecked, so the caption must belong to a NumberEdit; plain text such as
        // the name of a shape goes through type().
        static_cast<NumberEdit *>(field(caption))->check();
    }
    void press(const QString &caption)
    {
        // The caption needs to match only the start of the button's text. Tool buttons are passed
        // over, so that they cannot be taken for a push button with the same beginning.
        for (auto *button : front->findChildren<QAbstractButton *>())
            if (button->text().startsWith(caption) && button->window() == front && !button->inherits("QToolButton"))
                return button->click();
        FAIL() << caption.toStdString();
    }
    QAction *entry(const char *name) { return front->findChild<QAction *>(QString::fromLatin1(name)); }
    static void dragIn(QWidget *widget, QPointF from, QPointF to)
    {
        QTest::mousePress(widget, Qt::LeftButton, {}, from.toPoint());
        // The move is built by hand so that it carries the held left button and reads as a drag.
        // With equal ends the whole sequence amounts to a click.
        QMouseEvent move(QEvent::MouseMove, to, to, Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(widget, &move);
        QTest::mouseRelease(widget, Qt::LeftButton, {}, to.toPoint());
    }
    // Leaves front at the section editor and returns its canvas. The section is stored while no
    // dialog is open, because the dialog cancelled before it would otherwise still be holding the
    // former one.
    SectionCanvas *editSection(const Section &section)
    {
        open(ShapeKind::Pull);
        press(u"キャンセル"_s);
        Qmi_SetPullParameter(model, shape, {.section = section});
        reopen();
        press(u"断面編集"_s);
        front = front->findChild<QDialog *>(u"Mdl_EditForm"_s);
        return widget<SectionCanvas>();
    }
    // The editor's OK only hands the section to the dialog behind it, whose own OK ends the
    // session; front has to change between the two presses, as both buttons have the same caption.
    Section confirmedSection()
    {
        press(u"OK"_s);
        front = shapeDialog();
        press(u"OK"_s);
        return stored<PullParameter>().section;
    }
    // Reads the engine afresh at each call, so a copy taken earlier serves as the state to compare
    // with.
    ShapeValues values() const { return EditedShape(model, shape).values(); }
    template <class T> T stored() const { return std::get<T>(values().parameters); }

    int model = -1, shape = -1;
    QWidget *front = nullptr;
    QMessageBox::StandardButton answer = QMessageBox::Ok;
    std::vector<std::string> messages;

private:
    QTimer m_answering;
    std::function<void()> m_inModal;
};

} // namespace

TEST_F(ShapeDialogs, EveryKindPreviewsCancelsAndConfirmsAsOneStep)
{
    // Walks through the kinds by number, which relies on Sphere to Roof being consecutive values
    // of the enumeration.
    for (int kind = int(ShapeKind::Sphere); kind <= int(ShapeKind::Roof); ++kind) {
        SCOPED_TRACE(kind);
        // Without this the steps of the previous kind would still be there, and the check for an
        // empty undo list after the cancel would fail.
        g_UndoInfo.Clear();
        open(ShapeKind(kind));
        const ShapeValues before = values();
        EXPECT_EQ(g_MainMode, ModeShapeDialog);
        type(u"Ｘ"_s, u"700"_s);
        // Typing alone changes nothing in the scene; the value arrives with the preview, is taken
        // back by 元に戻す and leaves no undo step after a cancel.
        EXPECT_EQ(values(), before);
        press(u"プレビュー"_s);
        EXPECT_EQ(values().placement.position.x, 700);
        press(u"元に戻す"_s);
        EXPECT_EQ(field(u"Ｘ"_s)->text(), u"0.0"_s);
        press(u"キャンセル"_s);
        EXPECT_EQ(values(), before);
        EXPECT_EQ(g_UndoInfo.UndoType(), QME_UNDO_NONE);

        reopen();
        type(u"形状名"_s, u"leg"_s);
        type(u"ＲＺ"_s, u"30"_s);
        press(u"OK"_s);
        EXPECT_EQ(g_MainMode, ModeShapeSelected);
        EXPECT_EQ(values().name, u"leg"_s);
        EXPECT_EQ(values().placement.rotation.z, 30);
        // The name and the turn were confirmed together, and both must be gone again for the
        // values to equal the former ones.
        undoSteps();
        EXPECT_EQ(values(), before);
    }
}

TEST_F(ShapeDialogs, FollowHandlesAndCancelEvenWithoutUndo)
{
    // With undo off, the return to the former values at the end cannot come from an undo step.
    g_UndoInfo.SetEnabled(false);
    open(ShapeKind::Box);
    const ShapeValues before = values();
    Qmi_SetShapeOffset(model, shape, {.position = {0, 250, 0}, .scale = {10, 10, 10}});
    // The placement was changed behind the dialog's back, as dragging a handle does; this signal
    // makes the open dialog read it again.
    emit events().placementChanged();
    EXPECT_EQ(field(u"Ｙ"_s)->text(), u"250.0"_s);
    press(u"ロック"_s);
    // Closing from outside counts as a cancel here: the moved placement and the lock both go back.
    RX_MAIN::CloseAllToolWindows();
    EXPECT_EQ(shapeDialog(), nullptr);
    EXPECT_EQ(values(), before);
    EXPECT_FALSE(SceneObject::Shape(model, shape).isLocked());
}

TEST_F(ShapeDialogs, AndThoseOfPartsTakeBackTheLockAtCancelAndByUndo)
{
    open(ShapeKind::Wall);
    press(u"キャンセル"_s);
    for (const SceneObject &object : {SceneObject::Shape(model, shape), SceneObject::Part(addBox({0, 0, 0}))})
        for (const QString &button : {u"キャンセル"_s, u"OK"_s}) {
            PRT_ALOC::Select({object});
            choose("EditAttributeSubMenu(0)");
            front = object.isShape() ? shapeDialog() : ToolWindow::shown<Prt_AllocateForm>();
            press(u"ロック"_s);
            EXPECT_TRUE(object.isLocked());
            press(button);
            // The lock takes effect at once but outlives only OK. The undo then removes that one
            // too, so each round starts with an unlocked object.
            EXPECT_EQ(object.isLocked(), button == u"OK");
            undoSteps();
            EXPECT_FALSE(object.isLocked());
        }
}

TEST_F(ShapeDialogs, WrongNumbersBringTheirMessagesAndKeepTheDialogOpen)
{
    open(ShapeKind::Pole);
    type(u"角数"_s, u"2"_s);
    QTest::keyClick(field(u"角数"_s), Qt::Key_Return);
    type(u"角数"_s, u"5"_s);
    type(u"幅"_s, u"0"_s);
    press(u"OK"_s);
    // Two refusals are expected in this order: 2 corners at the Return key, then the width 0 at
    // OK. The 5 typed in between passes without a message.
    EXPECT_THAT(messages, ElementsAre("角数は３以上を指定して下さい", HasSubstr("0.1～10000000000")));
    QTest::keyClick(field(u"幅"_s), Qt::Key_Return);
    EXPECT_EQ(stored<PoleParameter>().corners, 5);
    const Box3 box = SceneObject::Shape(model, shape).viewBox();
    // The refused width 0 has given way to the lower limit named in the message, so the shape ends
    // up 0.1 wide instead of 0 or its former 4000.
    EXPECT_NEAR(box.max.x - box.min.x, 0.1, 1e-9);
}

TEST(ShapeAngles, AreTidied)
{
    double cases[][4] = {
        {0, 0, 0, 360}, {10, 10, 10, 370}, {10, 370, 10, 370}, {44.5, 45.5, 44, 46}, {-300, 300, -300, -60}};
    for (auto [start, end, tidyStart, tidyEnd] : cases) {
        NormalizeHorizontalAngles(start, end);
        EXPECT_EQ(std::pair(start, end), std::pair(tidyStart, tidyEnd));
    }
}

TEST_F(ShapeDialogs, AFullTurnFromAnyAngleSurvivesAndTheDialCutsIt)
{
    open(ShapeKind::Cylinder);
    enter(u"始角"_s, u"90"_s);
    type(u"終角"_s, u"90"_s);
    QTest::keyClick(field(u"終角"_s), Qt::Key_Return);
    // The Return key settles the typed end without closing the dialog. Start and end are both 90,
    // which means a full turn and is stored as 90 to 450.
    ASSERT_NE(shapeDialog(), nullptr);
    press(u"プレビュー"_s);
    EXPECT_EQ(stored<CylinderParameter>().end, 450);
    // Pulls the end hand from the top of the dial to its left, a quarter turn counterclockwise, so
    // the end goes from 90 to 180 while the start stays.
    dragIn(widget<AngleDial>(), {48, 10}, {10, 48});
    press(u"OK"_s);
    EXPECT_EQ(stored<CylinderParameter>(), (CylinderParameter{.start = 90, .end = 180}));
    EXPECT_THAT(messages, testing::IsEmpty());
}

TEST_F(ShapeDialogs, APolyhedronShowsItsRealSize)
{
    open(ShapeKind::Polyhedron, {1, 1, 1});
    press(u"キャンセル"_s);
    const Vec3 triangle[] = {{0, 0, 0}, {600, 0, 0}, {0, 400, 0}};
    // The triangle is extruded by 0, which gives a flat body of 600 by 400. Its size lies in the
    // mesh while the scale is 1, so the fields must show the extent of the mesh.
    Qmi_SetPolygonMesh(model, shape, Qmi_ExtrudeOutline(triangle, {}, {0, 0, 1}, 0));
    reopen();
    EXPECT_EQ(field(u"奥行"_s)->text(), u"400.0"_s);
    // A flat body has no height that a factor could stretch, hence the disabled field.
    EXPECT_FALSE(field(u"高さ"_s)->isEnabled());
    type(u"幅"_s, u"900"_s);
    press(u"スムーズ化"_s);
    press(u"OK"_s);
    // The scale is the typed width over that of the mesh: 900 / 600 = 1.5.
    EXPECT_EQ(values().placement.scale, Vec3(1.5, 1, 1));
    EXPECT_TRUE(stored<PolyhedronParameter>().flags.smooth);
}

TEST_F(ShapeDialogs, AWallsOpeningIsTypedInLengthsAndKeptInShares)
{
    open(ShapeKind::Wall);
    widget<QComboBox>()->setCurrentIndex(2);
    enter(u"W"_s, u"1000"_s);
    enter(u"H"_s, u"1000"_s);
    enter(u"L"_s, u"2000"_s);
    enter(u"D"_s, u"750"_s);
    press(u"プレビュー"_s);
    // Lengths are divided by the wall's 4000 by 2500: 1000 / 4000 = 0.25, 1000 / 2500 = 0.4, 2000
    // / 4000 = 0.5 and 750 / 2500 = 0.3.
    EXPECT_EQ(stored<WallParameter>(), (WallParameter{2, 0.25, 0.4, 0.5, 0.3}));
    enter(u"幅"_s, u"8000"_s);
    // The share 0.5 stays and the length follows the new width: 0.5 of 8000 is 4000.
    EXPECT_EQ(field(u"L"_s)->text(), u"4000.0"_s);

    auto *picture = widget<MeasuredPicture>();
    dragIn(picture, picture->inner().center(), picture->inner().center() + QPointF(500, 0));
    // The drag overshoots and stops at the wall's end. The opening takes 0.25 of 8000, or 2000, so
    // its left side can go no further than 6000.
    EXPECT_EQ(field(u"L"_s)->text(), u"6000.0"_s);
    widget<QComboBox>()->setCurrentIndex(1);
    // This kind of opening reaches down to the floor and keeps its upper edge, so the former 750
    // below it is added to its height of 1000.
    EXPECT_EQ(field(u"H"_s)->text(), u"1750.0"_s);
    // Pulling the upper left corner out to the wall's own corner makes the hole as large as the
    // wall, which OK refuses while the dialog stays open.
    dragIn(picture, picture->inner().topLeft(), {1, 1});
    press(u"OK"_s);
    EXPECT_THAT(messages, ElementsAre("穴の大きさは、壁の大きさと同じにはできません。"));
    EXPECT_NE(shapeDialog(), nullptr);
}

TEST_F(ShapeDialogs, ARoofsRidgeStaysInTheMiddle)
{
    open(ShapeKind::Roof, {10000, 6000, 2000});
    auto *picture = widget<MeasuredPicture>();
    const QPointF end = picture->inner().topLeft().toPoint();
    dragIn(picture, end, end - QPointF(picture->outer().width() / 10, 0));
    widget<QComboBox>()->setCurrentIndex(1);
    EXPECT_FALSE(field(u"W"_s)->isEnabled());
    enter(u"厚み"_s, u"4000"_s);
    // The thickness is limited to half the depth of 6000. The accepted 2400 is stored as 2400 /
    // 6000 = 0.4, and turning the roof leaves that share alone.
    EXPECT_THAT(messages, ElementsAre(HasSubstr("0～3000")));
    enter(u"H"_s, u"1200"_s);
    enter(u"厚み"_s, u"2400"_s);
    press(u"屋根方向変更"_s);
    // Turning carries the share over to the other side: 1200 of 6000 is 0.2, and 0.2 of 10000 is
    // 2000.
    EXPECT_EQ(field(u"W"_s)->text(), u"2000.0"_s);
    press(u"OK"_s);
    EXPECT_NEAR(stored<RoofParameter>().ridgeY, 0.7, 1e-9);
    EXPECT_NEAR(stored<RoofParameter>().thickness, 0.4, 1e-9);
}

TEST_F(ShapeDialogs, AGableRoofIsSharpWhicheverWayItsRidgeRuns)
{
    for (const RoofParameter &hip : {RoofParameter{}, {.ridgeX = 0, .ridgeY = 0.4}, {.ridgeX = 0, .ridgeY = 0}}) {
        open(ShapeKind::Roof, {5000, 7000, 2000});
        press(u"キャンセル"_s);
        Qmi_SetRoofParameter(model, shape, hip);
        reopen();
        widget<QComboBox>()->setCurrentIndex(1);
        for (int turn = 0; turn < 3; ++turn) {
            press(u"プレビュー"_s);
            const RoofParameter roof = stored<RoofParameter>();
            EXPECT_EQ(roof.direction ? roof.ridgeX : roof.ridgeY, 0) << turn;
            // The first direction follows the ridge the hip roof had, and each press turns it
            // over. With ridgeY 0.4 it is set at turns 0 and 2 and clear at turn 1; with both
            // ridges 0 it starts clear.
            EXPECT_EQ(roof.direction, (hip.ridgeY > 0) != (turn % 2 > 0)) << turn;
            press(u"屋根方向変更"_s);
        }
        press(u"OK"_s);
    }
}

TEST_F(ShapeDialogs, ASectionIsSelectedByABandAndRotated)
{
    SectionCanvas *canvas = editSection({{{0, 0}}, {{1, 0}}, {{2, 0}}});
    EXPECT_FALSE(entry("Rotate")->isEnabled());
    // The band runs from the upper left to the lower right around all three points. Until
    // something is selected the rotation is disabled.
    dragIn(canvas->viewport(), canvas->toPixel({-0.5, 0.5}), canvas->toPixel({2.5, -0.5}));
    inModal([this] {
        type(u"角度"_s, u"90"_s);
        press(u"OK"_s);
    });
    entry("RotateInputMenu")->trigger();
    // The points turn counterclockwise about the middle of the selection, (1, 0), so (0, 0) goes
    // to (1, -1) and (2, 0) to (1, 1).
    EXPECT_EQ(confirmedSection(), (Section{{{1, -1}}, {{1, 0}}, {{1, 1}}}));
}

TEST_F(ShapeDialogs, AMirrorCopyClosesTheSectionAndIsUndone)
{
    editSection({{{0, 0}}, {{1, 1}, true}, {{2, 0}}});
    entry("MirrorCopyMenu")->trigger();
    EXPECT_FALSE(entry("MirrorCopyMenu")->isEnabled());
    entry("undoMenu")->trigger();
    EXPECT_FALSE(entry("undoMenu")->isEnabled());
    entry("MirrorCopyMenu")->trigger();
    // The copy is mirrored at the line through both ends and appended backwards. The end (2, 0)
    // lies on that line and is not doubled, while the start comes again as the last point and
    // closes the section, which is why the command is then disabled.
    EXPECT_EQ(confirmedSection(), (Section{{{0, 0}}, {{1, 1}, true}, {{2, 0}}, {{1, -1}, true}, {{0, 0}}}));
}

TEST_F(ShapeDialogs, SectionPointsAreInsertedDraggedAndKeptInside)
{
    SectionCanvas *canvas = editSection({{{-1, 0.1}}, {{1, 0.1}}});
    canvas->Shp_SetGridSize(0.25);
    // Pressing on the edge between two points inserts a new one, and the drag snaps it to the grid
    // of 0.25: 0.45 becomes 0.5 and 1.05 becomes 1. The space key then makes it smooth.
    dragIn(canvas->viewport(), canvas->toPixel({0, 0.1}), canvas->toPixel({0.45, 1.05}));
    QTest::keyClick(canvas, Qt::Key_Space);
    dragIn(canvas->viewport(), canvas->toPixel({1, 0.1}), canvas->toPixel({1, 0.1})); // a click doesn't snap
    // The target lies outside the canvas, so the point is refused with a message and keeps its
    // place.
    dragIn(canvas->viewport(), canvas->toPixel({-1, 0.1}), {-20, 50});
    EXPECT_THAT(messages, ElementsAre("指定された座標は不正です。"));
    EXPECT_EQ(confirmedSection(), (Section{{{-1, 0.1}}, {{0.5, 1}, true}, {{1, 0.1}}}));
}

TEST_F(ShapeDialogs, ASectionOfOnePlaceIsRefusedAndCancelKeepsTheOldOne)
{
    editSection({{{0, 0}}, {{1, 0}}});
    // The first point is the one being edited. With Ｘ at 1 it falls onto the second, and a section
    // whose points all coincide is refused.
    enter(u"Ｘ"_s, u"1"_s);
    press(u"OK"_s);
    EXPECT_THAT(messages, ElementsAre(HasSubstr("すべての頂点が重なっている")));
    enter(u"Ｙ"_s, u"1"_s);
    press(u"ﾌﾟﾚﾋﾞｭｰ"_s);
    EXPECT_EQ(stored<PullParameter>().section.front().point, (Vec2{1, 1}));
    press(u"ｷｬﾝｾﾙ"_s);
    front = shapeDialog();
    press(u"OK"_s);
    // The preview had already written (1, 1) into the scene. Cancelling the editor takes that
    // back, so the dialog's OK confirms the old point.
    EXPECT_EQ(stored<PullParameter>().section.front().point, (Vec2{0, 0}));
}

TEST_F(ShapeDialogs, APathPointIsInsertedBetweenItsNeighboursAndCancelTakesItBack)
{
    open(ShapeKind::Sweep, {100, 100, 100});
    press(u"キャンセル"_s);
    const SweepPath path = {{{-2000, 0, 0}}, {{2000, 0, 100}}, {{2000, 2000, 100}}};
    Qmi_SetSweepPoint(model, shape, path);
    reopen();
    press(u"経路編集"_s);
    // The dialog hides while the path is edited in the panes, so the helpers must be pointed at
    // the route editor.
    EXPECT_FALSE(front->isVisible());
    front = Mdl_RouteForm::shown();
    drag(PaneTop, pixel(PaneTop, {0, 0, 0}), pixel(PaneTop, {0, -1500, 0}));
    EXPECT_EQ(field(u"点"_s)->text(), u"2"_s);
    press(u"スムーズ"_s);
    press(u"OK"_s);
    SweepPath edited;
    Qmi_GetSweepPoint(model, shape, edited);
    ASSERT_EQ(edited.size(), 4);
    EXPECT_NEAR(edited[1].point.y, -1500, 50);
    // The top view gives no height, so the new point takes it from the segment it was put on:
    // halfway between 0 and 100.
    EXPECT_NEAR(edited[1].point.z, 50, 1);
    EXPECT_TRUE(edited[1].smooth);

    front = shapeDialog();
    EXPECT_TRUE(front->isVisible());
    press(u"経路編集"_s);
    Mdl_RouteForm::shown()->reject();
    EXPECT_EQ(Mdl_RouteForm::shown(), nullptr);
    // Here the route editor is left first and then the dialog. The point confirmed in the earlier
    // session was inserted under the same open dialog, so this cancel removes it as well.
    press(u"キャンセル"_s);
    Qmi_GetSweepPoint(model, shape, edited);
    EXPECT_EQ(edited, path);
}

TEST_F(ShapeDialogs, WhatIsDrawnOutlastsEveryEndAndGoesOnlyAfterAQuestion)
{
    const SweepPath path = {{{-2000, 0, 0}}, {{2000, 0, 100}}, {{2000, 2000, 100}}};
    open(ShapeKind::Sweep, {100, 100, 100});
    press(u"キャンセル"_s);
    Qmi_SetSweepPoint(model, shape, path);
    // From here on the modified flag tells only of what is drawn; opening the editor alone must
    // not set it.
    markDocumentSaved();
    const auto drawn = [this] { // points of the path and the section, in the scene and in the copy
        const auto points = [this] {
            const SweepParameter sweep = stored<SweepParameter>();
            return std::pair(sweep.path.size(), sweep.section.size());
        };
        std::vector counts{points()};
        EXPECT_TRUE(saveRecoveryCopy());
        Engine other;
        // Within this scope the engine calls go to the other engine, so points() reads the loaded
        // copy under the same model and shape numbers. If the copy is missing or fails to load,
        // the list has one entry and the comparison fails.
        const EngineScope scope(other);
        if (!recoveryCopy().isEmpty() && Qmi_LoadFile(-1, recoveryCopy()) == 0)
            counts.push_back(points());
        return counts;
    };
    const size_t section = stored<SweepParameter>().section.size();
    reopen();
    press(u"経路編集"_s);
    EXPECT_FALSE(isDocumentModified());
    click(PaneTop, pixel(PaneTop, {0, 0, 0}));
    EXPECT_TRUE(isDocumentModified());
    // The scene still has the 3 points of the confirmed path, while the recovery copy already
    // holds the fourth from the open editor.
    EXPECT_THAT(drawn(), ElementsAre(std::pair(3, section), std::pair(4, section)));

    // Esc and the close box of the editors and of the window behind them ask, and go on or keep what is drawn.
    const auto leave = [this](QWidget *window, bool byKey, QMessageBox::StandardButton chosen) {
        answer = chosen;
        messages.clear();
        byKey ? QTest::keyClick(window, Qt::Key_Escape) : void(window->close());
        // Exactly one question must come up, whichever way the window is left. Cancel keeps the
        // window open, and Yes closes it with the drawn points kept.
        EXPECT_EQ(messages.size(), 1);
    };
    leave(Mdl_RouteForm::shown(), true, QMessageBox::Cancel);
    EXPECT_TRUE(Mdl_RouteForm::shown());
    leave(Mdl_RouteForm::shown(), false, QMessageBox::Yes);
    EXPECT_FALSE(Mdl_RouteForm::shown());
    front = shapeDialog();
    press(u"断面編集"_s);
    front = front->findChild<QDialog *>(u"Mdl_EditForm"_s);
    auto *canvas = widget<SectionCanvas>();
    const Section before = stored<SweepParameter>().section;
    const auto pixelOf = [&](size_t point) { return canvas->toPixel({before[point].point.x, before[point].point.y}); };
    // A click in the middle of the first edge adds a section point. Until the editor is left, it
    // shows up in the copy and not in the scene.
    dragIn(canvas->viewport(), (pixelOf(0) + pixelOf(1)) / 2, (pixelOf(0) + pixelOf(1)) / 2);
    EXPECT_THAT(drawn(), ElementsAre(std::pair(4, section), std::pair(4, section + 1)));
    leave(front, false, QMessageBox::Yes);
    for (const bool byKey : {true, false})
        leave(shapeDialog(), byKey, QMessageBox::Cancel);
    ASSERT_TRUE(shapeDialog());
    RX_MAIN::CloseAllToolWindows(); // nobody is asked
    EXPECT_THAT(drawn(), ElementsAre(std::pair(4, section + 1), std::pair(4, section + 1)));

    reopen();
    press(u"キャンセル"_s); // nothing has been drawn since
    choose("UndoMenu(0)");
    // One undo goes back to the path of 3 points and to the saved state, so the drawing is a
    // single step and the cancel before it added none.
    EXPECT_EQ(stored<SweepParameter>().path.size(), 3);
    EXPECT_FALSE(isDocumentModified());
}

TEST_F(ShapeDialogs, AClickBesideAnEdgePutsThePointOntoTheNearestOne)
{
    // Two nearly parallel edges, y = x and y = x - 0.05, lie close together, and the click falls
    // nearest to the lower one. The new point must therefore come between the last two points, at
    // index 3.
    SectionCanvas *canvas = editSection({{{-1, -1}}, {{1, 1}}, {{1, 0.95}}, {{-1, -1.05}}});
    canvas->Shp_SetGridSize(0.25);
    const QPointF beside = canvas->toPixel({0, -0.05}) + QPointF(3, 3); // the lower one
    dragIn(canvas->viewport(), beside, beside);
    const Section section = confirmedSection();
    ASSERT_EQ(section.size(), 5);
    // On the lower edge x - y is 0.05; a snap to the grid of 0.25 would have broken that.
    EXPECT_NEAR(section[3].point.x - section[3].point.y, 0.05, 1e-9);

    open(ShapeKind::Sweep, {100, 100, 100});
    press(u"キャンセル"_s);
    Qmi_SetSweepPoint(model, shape, {{{-2000, -2000, 0}}, {{2000, 2000, 1000}}});
    reopen();
    press(u"経路編集"_s);
    front = Mdl_RouteForm::shown();
    click(PaneTop, pixel(PaneTop, {1000, 1000, 0}) + QPoint(2, 2));
    press(u"OK"_s);
    SweepPath path;
    Qmi_GetSweepPoint(model, shape, path);
    ASSERT_EQ(path.size(), 3);
    EXPECT_NEAR(path[1].point.y, path[1].point.x, 1e-6);
    // The point is moved onto the segment in the top view and takes its height from there: it
    // rises 1000 over 4000 in x, so x = 1000 gives 750.
    EXPECT_NEAR(path[1].point.z, 500 + path[1].point.x / 4, 1e-6);
    EXPECT_NEAR(path[1].point.x, 1000, 50);
}

TEST_F(ShapeDialogs, AnotherHeightLeavesAShapeStandingUnlessItsPlaceIsTyped)
{
    for (const auto &[kind, height] : {std::pair(ShapeKind::Box, u"高さ"_s),
                                       {ShapeKind::Sphere, u"Z直径"_s},
                                       {ShapeKind::Revolve, u"高さ"_s},
                                       {ShapeKind::Sweep, u"高さ"_s}}) {
        open(kind, {500, 500, 600});
        const SceneObject object = SceneObject::Shape(model, shape);
        const double foot = object.viewBox().min.z;
        enter(height, u"300"_s);
        press(u"プレビュー"_s);
        // A new height moves the upper side only. Once Ｚ has been typed that rule gives way, and
        // the position is exactly 700 even though the height changes afterwards.
        EXPECT_NEAR(object.viewBox().min.z, foot, 1e-6) << int(kind);
        enter(u"Ｚ"_s, u"700"_s);
        enter(height, u"400"_s);
        press(u"OK"_s);
        EXPECT_EQ(object.placement().position.z, 700) << int(kind);
    }
}

TEST_F(ShapeDialogs, AWallKeepsItsEndAtAnotherOneAndNothingOfAPartitionComesOutOfTheFacade)
{
    Qmi_AddModel(0, model = Qmi_CreateModel());
    const auto draw = [this](const Placement &place) {
        const SceneObject wall = SceneObject::Shape(model, Qmi_CreateShape(model, ShapeKind::Wall));
        wall.setPlacement(place);
        return wall;
    };
    // The façade fills y from -60 to 60. The partition is 3000 long about y = 1560, so it runs
    // from 60 to 3060 and just touches the façade's face.
    const SceneObject facade = draw({{-2000, 0, 0}, {}, {4000, 120, 2700}}),
                      partition = draw({{0, 1560, 0}, {0, 0, 90}, {3000, 120, 2700}});
    draw({{2000, 0, 0}, {}, {4000, 120, 2700}}); // the façade goes on
    const struct {
        SceneObject wall;
        QString field;
        double value, from, to; // of the partition
    } cases[] = {{partition, u"幅"_s, 3500, 60, 3560},
                 {partition, u"幅"_s, 2000, 60, 2060},
                 {partition, u"Ｙ"_s, 1460, 60, 2960},
                 {facade, u"高さ"_s, 3000, 60, 3060},
                 {facade, u"高さ"_s, 2000, 60, 3060}};
    for (const auto &[wall, typed, value, from, to] : cases) {
        SCOPED_TRACE(typed.toStdString() + ' ' + std::to_string(value));
        shape = wall.shape;
        reopen();
        // The same value is entered for the preview and again for OK, and the wall must come out
        // equal both times, so a preview leaves nothing behind that the next step would add to.
        for (const QString &button : {u"プレビュー"_s, u"OK"_s}) {
            enter(typed, QString::number(value));
            press(button);
            const Box3 box = partition.viewBox();
            EXPECT_NEAR(box.min.y, from, 1e-3);
            EXPECT_NEAR(box.max.y, to, 1e-3);
        }
        undoSteps();
    }

    // The place is the one that was typed, and who types the former one has the former wall.
    shape = partition.shape;
    // At 1160 the wall of 3000 would begin at -340 and is cut to 60. The field still shows the
    // typed 1160 instead of the middle of what is left, and typing 1560 brings back the full
    // length up to 3060.
    for (const auto &[y, from, to] : {std::tuple(u"1160.0"_s, 60, 2660), {u"1560.0"_s, 60, 3060}}) {
        reopen();
        for (const QString &typed : {u"1300"_s, y}) {
            enter(u"Ｙ"_s, typed);
            press(u"プレビュー"_s);
        }
        press(u"OK"_s);
        reopen();
        EXPECT_EQ(field(u"Ｙ"_s)->text(), y);
        press(u"OK"_s);
        EXPECT_NEAR(partition.viewBox().min.y, from, 1e-3);
        EXPECT_NEAR(partition.viewBox().max.y, to, 1e-3);
    }
}

TEST_F(ShapeDialogs, TheWindowsOfAnOuterWallKeepTheirHolesAndTheSiteItsFoot)
{
    ASSERT_EQ(Qmi_LoadFile(-1, samplesFolder() + u"/二階建ての家.q3d"_s), 0);
    emit events().documentReplaced();
    const auto edit = [&](const QString &part, const QString &name, const QString &typed, const QString &value) {
        for (int i = 0; i >= 0; i = Qmi_GetNextPartsIndex(i))
            if (Qmi_GetPartsName(i) == part)
                model = Qmi_GetPartsModelIndex(i);
        // The search has no end of its own, so the name must exist in the model found above.
        for (shape = 0; Qmi_GetShapeName(model, shape) != name;)
            ++shape;
        const Box3 before = SceneObject::Shape(model, shape).viewBox();
        reopen();
        enter(typed, value);
        press(u"OK"_s);
        const Box3 now = SceneObject::Shape(model, shape).viewBox();
        EXPECT_NEAR(now.min.z, before.min.z, 1e-3) << typed.toStdString();
        EXPECT_NEAR(now.min.x + now.max.x, before.min.x + before.max.x, 1e-3) << typed.toStdString();
    };
    std::vector<std::pair<SceneObject, Placement>> windows;
    // The placements are noted before any wall is edited, since the windows must neither move nor
    // lose their holes when the wall around them changes size.
    for (const Fitting &fitting : fittingsAmong(framesOf(wallsWithin(0))))
        windows.emplace_back(fitting.part, fitting.part.placement());
    for (const auto &[typed, value] : {std::pair(u"高さ"_s, u"2700"_s), {u"幅"_s, u"4700"_s}, {u"幅"_s, u"4300"_s}}) {
        edit(u"1階外壁"_s, u"外壁"_s, typed, value);
        for (const auto &[window, place] : windows) {
            EXPECT_TRUE(standsInItsHoles(window)) << window.name().toStdString();
            EXPECT_EQ(window.placement(), place) << window.name().toStdString();
        }
        undoSteps();
    }
    for (const QString &slab : {u"敷地"_s, u"テラス"_s})
        for (const QString &size : {u"幅"_s, u"高さ"_s})
            edit(u"基礎"_s, slab, size, u"5000"_s);
}

TEST_F(ShapeDialogs, TheSizesOfASweepAreThoseOfItsSectionAndItsPathStays)
{
    open(ShapeKind::Sweep, {100, 60, 2400});
    enter(u"高さ"_s, u"2000"_s); // the path still runs straight up
    press(u"OK"_s);
    EXPECT_EQ(SceneObject::Shape(model, shape).viewBox().max.z, 800); // it stood 1200 below the ground
    const SweepPath around = {{{-1800, -1350, 0}}, {{1800, -1350, 0}}, {{1800, 1350, 0}}};
    Qmi_SetSweepPoint(model, shape, around);
    reopen();
    // The path now bends and lies flat, so no single height can be typed for it. The depth stands
    // upright instead, and 80 of it reaches 40 above the path.
    EXPECT_FALSE(field(u"高さ"_s)->isEnabled());
    enter(u"奥行"_s, u"80"_s);
    press(u"プレビュー"_s);
    press(u"OK"_s);
    SweepPath path;
    Qmi_GetSweepPoint(model, shape, path);
    EXPECT_EQ(path, around);
    EXPECT_NEAR(SceneObject::Shape(model, shape).viewBox().max.z, 40, 1e-6);

    Movement movement; // upper side: the depth stands upright there
    movement.begin(u"配置"_s);
    movement.resize(3, {0, 0, 840});
    // The second step replaces the first instead of adding to it. The path stays at z = 0 in the
    // middle, so an upper side at 540 means a depth of 1080.
    movement.resize(3, {0, 0, 540});
    movement.commit();
    EXPECT_NEAR(SceneObject::Shape(model, shape).viewBox().max.z, 540, 1e-6);
    Qmi_GetSweepPoint(model, shape, path);
    EXPECT_EQ(path, around);
    reopen();
    EXPECT_EQ(field(u"奥行"_s)->text(), u"1080.0"_s);
}

TEST_F(ShapeDialogs, DefaultsAndBasePlanesLastOverARestart)
{
    // OK comes first so that the cancelled 1 would overwrite the stored 2400 if a cancel kept
    // anything.
    for (const QString &button : {u"OK"_s, u"キャンセル"_s}) {
        inModal([&] {
            type(u"高さ"_s, button == u"OK" ? u"2400"_s : u"1"_s);
            press(u"底面の短い辺"_s);
            press(button);
        });
        choose("ModelCreateDefaultMenu");
    }
    inModal([this] {
        type(u"Ｚ"_s, u"450"_s);
        press(u"奥"_s);
        press(u"OK"_s);
    });
    choose("AllocateBaseSet");
    // The plane is wiped before the restart, so the value found afterwards can only have been read
    // back from storage.
    g_BasePlane = {};
    start();
    EXPECT_EQ(g_CreationDefaults.WallDefaultHeight, 2400);
    EXPECT_EQ(g_CreationDefaults.ModelDefaultHeightSW, HeightRule::ShorterSide);
    EXPECT_EQ(g_BasePlane, Vec3(0, 0, 450));
    EXPECT_EQ(g_BaseDir, glm::ivec3(1, 1, 1));
}

TEST_F(ShapeDialogs, NumbersTypedOneAfterAnotherReplaceTheFormerOnes)
{
    open(ShapeKind::Box);
    front->activateWindow();
    // Keys move the focus only in an active window. Each Tab selects the text of the next field,
    // so the digits replace it: 300 goes to Ｙ and 700 to Ｚ.
    ASSERT_TRUE(QTest::qWaitForWindowActive(front));
    field(u"Ｘ"_s)->setFocus();
    for (const char *number : {"300", "700"}) {
        QTest::keyClick(front->focusWidget(), Qt::Key_Tab);
        QCoreApplication::processEvents();
        QTest::keyClicks(front->focusWidget(), QString::fromLatin1(number));
    }
    EXPECT_EQ(field(u"Ｚ"_s)->text(), u"700"_s);
    press(u"OK"_s);
    EXPECT_EQ(SceneObject::Shape(model, shape).placement().position, Vec3(0, 300, 700));
}

TEST_F(ShapeDialogs, InsideAResizedPartEveryLengthIsReal)
{
    const int shelf = addBox({0, 0, 0}, {840, 300, 1000});
    model = Qmi_GetPartsModelIndex(shelf);
    Qmi_SetPartsOffset(shelf, {.scale = {2, 1, 1}});
    Mai_DispSelectLevel(shelf);
    RX_UICTL::ChangeMode(ModeSelect);
    open(ShapeKind::Box, {300, 20, 300});
    press(u"キャンセル"_s);
    // The part is stretched by 2 along x. Turned by 90, the board has its depth along x, so 20
    // shows as 40 and the position 100 as 200, while the width along y stays 300.
    Qmi_SetShapeOffset(model, shape, {{100, 0, 0}, {0, 0, 90}, {300, 20, 300}}); // a board from front to back
    reopen();
    EXPECT_EQ(field(u"Ｘ"_s)->text(), u"200.0"_s);
    EXPECT_EQ(field(u"幅"_s)->text(), u"300.0"_s);
    EXPECT_EQ(field(u"奥行"_s)->text(), u"40.0"_s);
    enter(u"Ｘ"_s, u"500"_s);
    enter(u"奥行"_s, u"18"_s);
    press(u"OK"_s);
    const auto sizeOfShape = [this] {
        const Box3 box = SceneObject::Shape(model, shape).viewBox();
        return glm::round((box.max - box.min) * 1000.0) / 1000.0;
    };
    EXPECT_EQ(sizeOfShape(), Vec3(18, 300, 300));
    Placement stored;
    Qmi_GetShapeOffset(model, shape, stored);
    // The engine keeps the position in the part's own measure: 500 / 2 = 250.
    EXPECT_NEAR(stored.position.x, 250, 1e-9);
    reopen();
    // After the turn the width runs along the stretched axis, so the stored scale has to change
    // for the real lengths to remain 300 and 18.
    enter(u"ＲＺ"_s, u"0"_s); // what is turned keeps its lengths
    press(u"OK"_s);
    EXPECT_EQ(sizeOfShape(), Vec3(300, 18, 300));

    Qmi_SetGridMode(GridSnaps);
    Qmi_SetGridInterval(200.0 * g_GridDivision);
    choose("ModelCreate(4)");
    drag(PaneTop, pixel(PaneTop, {0, 0, 0}), pixel(PaneTop, {600, -400, 0}));
    shape = EditSelection.SelectedShape;
    // The drawn size shows that the grid, too, snaps in real lengths and not in the part's
    // stretched ones.
    EXPECT_EQ(sizeOfShape(), Vec3(600, 400, 500));
}

TEST_F(ShapeDialogs, TypedSizesAreThoseOfTheBodyWhateverItsSectionFills)
{
    const Section vase{{{0, -1}}, {{0.8, -1}}, {{0.8, 0.5}}, {{0, 0.5}}}, wide{{{-1, -1}}, {{1.64, -1}}, {{0, 1}}};
    for (const auto &[kind, caption] : {std::pair(ShapeKind::Revolve, u"X直径"_s), {ShapeKind::Pull, u"幅"_s}}) {
        open(kind, {300, 300, 300});
        press(u"キャンセル"_s);
        kind == ShapeKind::Revolve ? Qmi_SetRevolveParameter(model, shape, {.section = vase})
                                   : Qmi_SetPullParameter(model, shape, {.section = wide});
        reopen();
        // Sections are drawn between -1 and 1. The vase reaches a radius of 0.8, giving 0.8 of 300
        // = 240; the wide one spans 2.64 of 2, giving 1.32 times 300 = 396.
        EXPECT_EQ(field(caption)->text(), kind == ShapeKind::Revolve ? u"240.0"_s : u"396.0"_s);
        enter(caption, u"1000"_s);
        press(u"OK"_s);
        const Box3 box = SceneObject::Shape(model, shape).viewBox();
        EXPECT_NEAR(box.max.x - box.min.x, 1000, 1e-6);
    }
}

TEST_F(ShapeDialogs, ThePositionIsThatOfTheBodyWhereverItsPathOrSectionWasDrawn)
{
    const int storey = addBox({0, 0, 0}, {9000, 6000, 100});
    Qmi_SetPartsOffset(storey, {{300, 200, 2700}, {0, 0, 90}, {1, 1, 1}});
    model = Qmi_GetPartsModelIndex(storey);
    Mai_DispSelectLevel(storey);
    RX_UICTL::ChangeMode(ModeSelect);
    const auto middle = [this] {
        const Box3 box = SceneObject::Shape(model, shape).viewBox();
        // Half the sum of both corners, rounded to one decimal like the fields, so that it can be
        // compared exactly.
        return glm::round((box.min + box.max) * 5.0) / 10.0;
    };
    const auto shown = [this] {
        return Vec3(field(u"Ｘ"_s)->text().toDouble(), field(u"Ｙ"_s)->text().toDouble(),
                    field(u"Ｚ"_s)->text().toDouble());
    };

    open(ShapeKind::Sweep, {40, 60, 375});
    press(u"キャンセル"_s);
    Qmi_SetShapeOffset(model, shape, {{700, -400, 187.5}, {}, {40, 60, 375}});
    reopen();
    press(u"経路編集"_s);
    front = Mdl_RouteForm::shown();
    const Vec3 ends[] = {{-1000, 500, 1800}, {3000, 500, 1800}};
    for (int end = 0; end < 2; ++end) {
        enter(u"点"_s, QString::number(end + 1));
        for (int axis = 0; axis < 3; ++axis)
            enter(u"ＸＹＺ"_s[axis], QString::number(ends[end][axis]));
    }
    press(u"OK"_s);
    front = shapeDialog();
    // The position is the middle between the two typed ends, (-1000 + 3000) / 2 = 1000, and no
    // longer the 700 at which the shape was placed.
    EXPECT_EQ(shown(), Vec3(1000, 500, 1800));
    enter(u"Ｚ"_s, u"2000"_s);
    enter(u"奥行"_s, u"90"_s);
    enter(u"ＲＺ"_s, u"90"_s);
    press(u"OK"_s);
    EXPECT_EQ(middle(), Vec3(1000, 500, 2000));
    // The body turns about its own middle: the 4000 long path now runs along y and reaches 500 +
    // 2000.
    EXPECT_NEAR(SceneObject::Shape(model, shape).viewBox().max.y, 2500, 1e-6);

    const Section corner{{{0.2, 0}}, {{1, 0}}, {{1, 1}}, {{0.2, 1}}};
    for (const ShapeKind kind : {ShapeKind::Pull, ShapeKind::Revolve}) {
        SCOPED_TRACE(int(kind));
        const bool turns = kind == ShapeKind::Revolve;
        open(kind, {1000, 1000, 800});
        press(u"キャンセル"_s);
        turns ? Qmi_SetRevolveParameter(model, shape, {.section = corner})
              : Qmi_SetPullParameter(model, shape, {.section = corner});
        const double foot = SceneObject::Shape(model, shape).viewBox().min.z;
        const Vec3 place = middle();
        reopen();
        // Ｘ and Ｙ come from the middle of the body for both kinds, although the section lies off
        // its centre. Ｚ is the middle for Revolve only, and Pull shows 0.
        EXPECT_EQ(shown(), turns ? place : Vec3(place.x, place.y, 0));
        for (const QString &size : {turns ? u"X直径"_s : u"幅"_s, u"高さ"_s})
            enter(size, u"600"_s);
        enter(u"ＲＺ"_s, u"180"_s);
        press(u"プレビュー"_s);
        // Neither the new sizes nor the half turn moves the body sideways, and it keeps its foot,
        // so half of the height 600 lies above that.
        EXPECT_EQ(middle(), Vec3(place.x, place.y, foot + 300));
        enter(u"Ｘ"_s, u"50"_s);
        press(u"OK"_s);
        EXPECT_EQ(middle(), Vec3(50, place.y, foot + 300));
    }
}

TEST_F(ShapeDialogs, AHandrailStandsUprightInWhateverPaneItWasDrawn)
{
    open(ShapeKind::Sweep, {40, 300, 500});
    press(u"キャンセル"_s);
    Qmi_SetShapeOffset(model, shape, {{0, 0, 0}, {-90, 0, 0}, {40, 300, 500}}); // as the front view makes it
    reopen();
    press(u"経路編集"_s);
    front = Mdl_RouteForm::shown();
    for (const QString &value : {u"Ｙ"_s, u"Ｚ"_s})
        enter(value, u"0"_s);
    enter(u"Ｘ"_s, u"0"_s);
    enter(u"点"_s, u"2"_s);
    enter(u"Ｘ"_s, u"2000"_s);
    enter(u"Ｙ"_s, u"1000"_s);
    enter(u"Ｚ"_s, u"0"_s);
    press(u"OK"_s);
    front = shapeDialog();
    press(u"OK"_s);
    const Box3 box = SceneObject::Shape(model, shape).viewBox();
    // Both ends have the same height, so the box is as high as the section alone: the depth of 300
    // stands upright although the shape itself is tilted by -90.
    EXPECT_NEAR(box.max.z - box.min.z, 300, 1e-6);
}
