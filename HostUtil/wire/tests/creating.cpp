/*
 * Checks drawings against scenes small enough to work out by hand: a test builds parts and shapes,
 * has a drawing computed from them and compares the number of lines, their extent or their ends
 * with known figures. Other tests look at what lies around the computation, such as error results,
 * handles, categories of parts, cancelling and the removal of covered lines. Scene and handles
 * come from the `Drawings` fixture, which frees the handles after each test, so that numbers can
 * be expected from 1.
 */
#include "HostUtil/wire/progresswindow.h"
#include "HostUtil/wire/scenewalk.h"
#include "HostUtil/wire/tests/drawings.h"
#include "bench/house/house.h"
#include "engine/scene.h"
#include "engine/views.h"

#include <QtWidgets>

using namespace testing;

namespace
{
QWidget *progressWindow()
{
    for (QWidget *widget : QApplication::topLevelWidgets())
        if (widget->windowTitle() == u"隠線消去中です…")
            return widget;
    return nullptr;
}

TEST_F(Drawings, ABoxIsFourLinesFromEverySide)
{
    addBox(addPart(0, {{0, 2000, 0}}), {0, 0, 0}, {1000, 2000, 500});
    // One row for each view from 1 to 6. The box spans y 2000 to 4000; the first view has -y to
    // the right, hence -4000 to -2000, and the fourth and fifth have -x.
    const std::array<double, 4> extents[] = {{-4000, 0, -2000, 500}, {2000, 0, 4000, 500},   {0, 0, 1000, 500},
                                             {-1000, 0, 0, 500},     {-1000, 2000, 0, 4000}, {0, 2000, 1000, 4000}};
    for (int view = WireFromLeft; view <= WireFromAbove; ++view) {
        EXPECT_THAT(linesOf(draw(view)), SizeIs(4)) << view;
        EXPECT_EQ(extentOf(draw(view)), extents[view - 1]) << view;
    }
}

TEST_F(Drawings, ABoxBehindAWallShowsOnlyWhenTheWallCannotBeSeen)
{
    const int wall = addPart();
    addBox(wall, {0, 0, 0}, {3000, 100, 2400});
    addBox(addPart(), {500, 1000, 500}, {1500, 2000, 1000});
    EXPECT_THAT(linesOf(draw(WireFromFront)), SizeIs(4));

    const int clear = Qmi_CreateColor();
    Qmi_SetColor(clear, {.opacity = 0}, {});
    Qmi_SetShapeColor(modelOf(wall), 0, clear);
    EXPECT_THAT(extentOf(draw(WireFromFront)), ElementsAre(500, 500, 1500, 1000));

    const int lattice = Qmi_CreateTexture(pictureFile(u"lattice.png"_s, Qt::black));
    Qmi_SetTextureInfo(lattice, {.flags = 2});
    Qmi_SetShapeTexture(modelOf(wall), 0, lattice);
    // The texture goes before the clear colour, so the wall hides the box again.
    EXPECT_THAT(linesOf(draw(WireFromFront)), SizeIs(4));
    // The picture is all black, so the wall is one hole that keeps its outline: four lines of its
    // own and four of the box behind.
    EXPECT_THAT(linesOf(draw(WireFromFront, 0, WireBlackIsTransparent)), SizeIs(8));
}

TEST_F(Drawings, RoundShapesShowOutlinesAndRims)
{
    const int model = modelOf(addPart());
    Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Sphere), {.scale = Vec3(1000)});
    for (const int view : {WireFromFront, WireFromAbove}) {
        const int drawing = draw(view);
        const auto [left, bottom, right, top] = extentOf(drawing);
        double length = 0;
        for (const WireLine &line : linesOf(drawing)) {
            // A diameter of 1000 puts each end 500 from the middle. The chords add up to a little
            // less than the circle's 3142.
            EXPECT_NEAR(std::hypot(line.x1 - (left + right) / 2, line.y1 - (bottom + top) / 2), 500, 10);
            length += std::hypot(line.x2 - line.x1, line.y2 - line.y1);
        }
        EXPECT_NEAR(length, 3130, 30);
    }

    Qmi_DeleteShape(model, 0);
    Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Cylinder), {.scale = Vec3(1000)});
    EXPECT_THAT(linesOf(draw(WireFromFront)), SizeIs(4));
    const size_t rim = linesOf(draw(WireFromAbove)).size();
    Qmi_SetShapeOffset(model, 0, {.rotation = {30, 0, 0}, .scale = Vec3(1000)});
    // Tilted, the cylinder shows one rim whole and half of the other, plus up to two sides: a rim
    // of 32 lines would give 48 to 50.
    EXPECT_THAT(linesOf(draw(WireFromFront)), SizeIs(AllOf(Ge(rim * 3 / 2), Le(rim * 3 / 2 + 2))));
}

TEST_F(Drawings, FailuresGiveNoHandle)
{
    const auto fails = [](int root, int view, int excluded = 0) {
        // Not 0, to see that a failure clears it.
        int handle = 7;
        const WireResult result = CreateWireData(root, -1, view, excluded, 0, handle);
        EXPECT_EQ(handle, 0);
        return result;
    };
    EXPECT_EQ(fails(0, WireFromAbove), WireNothingToDraw);
    addBox(addPart(), {0, 0, 0}, {9, 9, 9});
    EXPECT_EQ(fails(0, 0), WireBadArgument);
    EXPECT_EQ(fails(0, 7), WireBadArgument);
    EXPECT_EQ(fails(0, WireRegisteredView + 50), WireBadArgument);
    EXPECT_EQ(fails(99, WireFromAbove), WireNoRoot);
    // A part without a work ID counts as placed, so excluding those leaves nothing.
    EXPECT_EQ(fails(0, WireFromAbove, WirePlacedParts), WireNothingToDraw);
}

TEST_F(Drawings, HandlesAreGivenOutAgain)
{
    EXPECT_THAT((std::array{drawingOf({}), drawingOf({}), drawingOf({})}), ElementsAre(1, 2, 3));
    DeleteWireData(2);
    EXPECT_EQ(DeleteWireData(2), WireDone);
    EXPECT_EQ(SetWireDataMetricsI(2, WireDecimals, 0, 0), WireBadArgument);
    // The freed 2 goes out again before a 4.
    EXPECT_EQ(drawingOf({}), 2);
}

TEST_F(Drawings, PartsAreChosenByStartSwitchGroupAndSource)
{
    int parts[3];
    for (int i = 0; i < 3; ++i)
        addBox(parts[i] = addPart(0, {{200.0 * i, 0, 0}}), {0, 0, 0}, {100, 100, 100});
    int handle = 0;
    CreateWireData(0, parts[1], WireFromAbove, 0, 0, handle);
    EXPECT_THAT(extentOf(handle), ElementsAre(200, 0, 500, 100));
    // With a root other than 0 the start part is not used, so the second part is drawn although
    // the walk never meets the third.
    CreateWireData(parts[1], parts[2], WireFromAbove, 0, 0, handle);
    EXPECT_THAT(extentOf(handle), ElementsAre(200, 0, 300, 100));

    Qmi_SetPartsDisp(parts[0], 0);
    Qmi_SetShapeOption(modelOf(parts[2]), 0, 0x01000000);
    Qmi_SetDrawOption(GroupsInPerspective, int(0xFE000000));
    // Hidden parts and switched-off groups are drawn unless the call asks otherwise, so all three
    // parts count here.
    EXPECT_THAT(extentOf(draw(WireFromAbove)), ElementsAre(0, 0, 500, 100));
    EXPECT_THAT(extentOf(draw(WireFromAbove, WireHiddenLevels, WireShownGroupsOnly)), ElementsAre(200, 0, 300, 100));

    Engine empty;
    SetWireDataSource(&empty);
    EXPECT_EQ(CreateWireData(0, -1, WireFromAbove, 0, 0, handle), WireNothingToDraw);
    // Back to the usual source before `empty` ends.
    SetWireDataSource(nullptr);
}

TEST_F(Drawings, CategoriesFollowTheFloorPlansTree)
{
    constexpr int Plan = 0x10000000, None = -1;
    // Each list goes from the root down, and the number is the category of its last part.
    const std::pair<std::vector<int>, int> cases[] = {
        {{None}, 8},
        {{Plan | 9}, 1},
        {{Plan | 9, None}, 8},
        {{Plan | 9, Plan | 4}, 1},
        {{Plan | 6}, 2},
        {{Plan | 15}, 32},
        {{Plan | 9, Plan | 4, None}, 64},
        {{Plan | 6, Plan | 15}, 2},
        {{Plan | 1}, 0},
        {{Plan | 9, None, 5}, 1},
        {{Plan | 9, Plan | 1, None}, 4},
        {{Plan | 9, Plan | 1, Plan | 5, None}, 1}, // the leaf of a door
        {{5}, 0},
    };
    for (const auto &[ids, wanted] : cases) {
        // Carried from one ID to the next, this word stands for the tree; the parts need not be
        // each other's children.
        quint32 word = 0;
        int category = -1;
        for (const int id : ids) {
            const int part = addPart();
            // The flag 8 marks a fitting, but it counts only where the table of floor plan kinds
            // has no match: 5 becomes a fitting, 9 from the plan does not.
            Qmi_SetWorkPartsID(part, id, 8);
            category = GetWorkPartCategory(part, word);
        }
        EXPECT_EQ(category, wanted) << PrintToString(ids);
    }
}

TEST_F(Drawings, ABoxBeforeTheEyeCutsTheScene)
{
    addBox(addPart(), {0, 0, 0}, {5000, 100, 2400});
    addBox(addPart(), {900, 1000, 200}, {4000, 1500, 700});
    int handle = 0;
    // The bounds keep 800 to either side, heights 0 to 900 and depths 500 to 3000 from the eye,
    // which removes the wall at depth 0 to 100. Neither the length 5 of the direction nor the
    // slant of {0, 1, 1} changes the scale.
    ASSERT_EQ(CreateWireDataInsideBounds(0, -1, {1000, 0, 0}, {0, 5, 0}, {0, 1, 1}, {800, 0, -800, 900, 500, 3000}, 0,
                                         0, handle),
              WireDone);
    // The box would reach 4000 - 1000 = 3000 to the right. It is cut at 800 without an edge there,
    // so only its left, top and bottom lines are left.
    EXPECT_THAT(linesOf(handle), SizeIs(3));
    EXPECT_THAT(extentOf(handle), ElementsAre(-100, 200, 800, 700));
}

TEST_F(Drawings, TheCurrentViewsLinesLieOnThePicture)
{
    const int level = addPart(0, {{700, 300, 2900}, {0, 0, 25}});
    addBox(addPart(level), {-900, -500, 0}, {900, 500, 1500});
    Qmi_SetCurrentParts(level);
    const QSize size(400, 300);
    Qmi_SetScreenSize(3, size.width(), size.height());
    const struct {
        double bank;
        bool upright, parallel;
    } cases[] = {{0, false, false}, {0, true, false}, {15, true, false}, {-20, false, true}};
    for (const auto &[bank, upright, parallel] : cases) {
        Qmi_SetView2(0, 0, {25, -60, {200, 0, 500}, 50, bank, 6000, {}});
        Qmi_SetProjectionMode(0, 0, parallel);
        Qmi_SetDrawOption(UprightLines, upright);
        const QImage picture = Qmi_RenderPicture(3, size, {.transparent = true});
        QRect filled;
        for (int y = 0; y < size.height(); ++y)
            for (int x = 0; x < size.width(); ++x)
                if (qAlpha(picture.pixel(x, y)) > 0)
                    filled |= QRect(x, y, 1, 1);

        int handle = 0;
        std::span<const WireLine> lines;
        CreateWireData(level, -1, WireCurrentView, 0, upright ? WireUpright : WireSection, handle);
        GetWireDataPtr(handle, lines);
        WireExtent box;
        box.add(lines);
        // A box seen at a corner shows three faces, which have nine edges between them.
        EXPECT_EQ(lines.size(), 9u);
        // One unit is half the picture's width, 200 pixels, from the centre at 200, 150, with y
        // turned over. Right and bottom are one less because a QRect ends at its last pixel: x 0.5
        // is the edge at 300, so the last filled pixel is 299.
        EXPECT_THAT(
            (std::array{200 + 200 * box.min.x, 150 - 200 * box.max.y, 199 + 200 * box.max.x, 149 - 200 * box.min.y}),
            Pointwise(DoubleNear(1), std::vector<double>{1.0 * filled.left(), 1.0 * filled.top(), 1.0 * filled.right(),
                                                         1.0 * filled.bottom()}));
    }
}

TEST_F(Drawings, TheElevationsOfAHouseHaveNoLooseEnds)
{
    makeHouse();
    for (const int view : {WireFromLeft, WireFromRight, WireFromFront, WireFromBack, WireFromAbove}) {
        const std::vector<WireLine> lines = linesOf(draw(view, WireInInterior | WirePlacedParts));
        EXPECT_THAT(lines, SizeIs(AllOf(Gt(15u), Lt(600u))));
        for (const WireLine &line : lines)
            for (const WirePoint &end : {WirePoint(line.x1, line.y1), WirePoint(line.x2, line.y2)}) {
                // The nearest point of the other line, kept between its ends by the clamp, must be
                // within 0.1. The line itself is left out, as its ends would touch it.
                const auto touches = [&](const WireLine &other) {
                    const WirePoint from(other.x1, other.y1), along = WirePoint(other.x2, other.y2) - from;
                    const double share = std::clamp(glm::dot(end - from, along) / glm::dot(along, along), 0.0, 1.0);
                    return &other != &line && glm::distance(end, from + along * share) < 0.1;
                };
                EXPECT_TRUE(std::ranges::any_of(lines, touches)) << view << ": " << end.x << ' ' << end.y;
            }
    }
}

TEST_F(Drawings, CancelInTheProgressWindowLeavesNoDrawing)
{
    addBox(addPart(), {0, 0, 0}, {9, 9, 9});
    // Queued beforehand, as the call below returns only when it is done; the click runs when a
    // progress report handles the events.
    QMetaObject::invokeMethod(
        qApp, [] { progressWindow()->findChild<QPushButton *>()->click(); }, Qt::QueuedConnection);
    int handle = 0;
    EXPECT_EQ(CreateWireData(0, -1, WireFromAbove, 0, WireShowProgress, handle), WireCancelled);
    EXPECT_EQ(handle, 0);
    EXPECT_FALSE(progressWindow());
}

TEST(ProgressWindow, StaysAfterCancelAndSaysSo)
{
    ProgressWindow window;
    ASSERT_TRUE(BeginProgressThreadVB(window) && ShowProgressThreadVB(window));
    EXPECT_TRUE(QMWireCallBackVB(window, 1, 3));
    const QLabel *text = progressWindow()->findChild<QLabel *>();
    EXPECT_EQ(text->text(), u"33 %");
    progressWindow()->close();
    // Closing only asks to cancel: the report says stop, the text does not become 66 %, and the
    // window stays.
    EXPECT_FALSE(QMWireCallBackVB(window, 2, 3));
    EXPECT_EQ(text->text(), u"キャンセルしています…");
    EXPECT_TRUE(text->isVisible());
}

TEST_F(Drawings, OverlappedLinesGo)
{
    using Lines = std::vector<WireLine>;
    // `beside` is 1e-6 away, more than the tolerance of about 1.2e-7.
    const WireLine whole{0, 0, 10, 0}, within{2, 0, 5, 0}, partly{5, 0, 15, 0}, beside{0, 1e-6, 10, 1e-6},
        dot{3, 3, 3, 3};
    // A reversed copy goes, a longer line removes shorter ones before and after it, and a partial
    // overlap stays. In the last case the dot at 20 goes because it lies on the extension of
    // `whole`; the last dot lies off it and has no line after it to be compared with.
    const std::pair<Lines, Lines> cases[] = {
        {{whole, {10, 0, 0, 0}}, {whole}},
        {{within, whole, within}, {whole}},
        {{whole, partly, beside}, {whole, partly, beside}},
        {{dot, whole, {20, 0, 20, 0}, dot}, {whole, dot}},
    };
    for (const auto &[before, after] : cases) {
        const int drawing = drawingOf(before);
        EXPECT_EQ(RemoveOverlappedLines(drawing), WireDone);
        EXPECT_EQ(linesOf(drawing), after);
    }
    EXPECT_EQ(RemoveOverlappedLines(drawingOf({})), WireNothingToDraw);
}

TEST_F(Drawings, ExtraLinesArePlacedAndReplacedByKey)
{
    const int drawing = drawingOf({{0, 0, 1, 1}});
    const std::vector<WireLine> lines{{1, 0, 2, 0}};
    AttachExtLines(drawing, 4, lines, {});
    // The same key, so this replaces the line above. A quarter turn takes (1, 0) to (0, 1), and
    // the shift makes it (10, 21).
    AttachExtLines(drawing, 4, lines, {10, 20, 1, 1, glm::radians(90.0f)});
    EXPECT_EQ(AttachExtLines(drawing, 4, lines, {.scaleY = 0}), WireBadArgument);
    EXPECT_THAT(linesOf(drawing, WireExtraLines), ElementsAre(FieldsAre(DoubleNear(10, 1e-6), DoubleNear(21, 1e-6),
                                                                        DoubleNear(10, 1e-6), DoubleNear(22, 1e-6))));
}
} // namespace
