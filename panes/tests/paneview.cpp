/*
 * Runs a real pane widget against the engine and checks what comes out, from pixels to the order
 * of calls. The fixture builds a new engine, a scene with one box and a shown view for each test,
 * and the widget and the global Qmi_ functions meet through window number 3. Tests change the
 * scene or the view by those functions, then take a picture by grabbing the widget or by rendering
 * directly. Some also let the event loop or a second thread work while the scene changes.
 */
#include "panes/paneview.h"

#include "engine/materials.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "engine/snapshot.h"
#include "panes/axisindicator.h"
#include "tests/harness/lookslike.h"

#include <QPainter>
#include <QTest>
#include <gtest/gtest.h>
#include <thread>

using namespace Qt::StringLiterals;

namespace
{
// Milliseconds, so two minutes at the longest; a wait ends as soon as its condition holds.
constexpr int Patience = 120'000;

/// A window on a white box of 1000 mm, whose right side is turned away from the sun.
class Pane : public testing::Test
{
protected:
    Pane()
    {
        addBox();
        Qmi_SetGridMode(0);
        Qmi_SetDrawOption(33, 2);
        Qmi_InitDrawEx(3, view.get(), 0x200000, DirectX9c);
        view->resize(400, 300);
        view->show();
        lookFrom(45);
    }
    // Static, since an event below calls it without the fixture to fill the scene again after
    // Qmi_Initialize.
    static void addBox()
    {
        const int model = Qmi_CreateModel();
        Qmi_AddModel(0, model);
        Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Box), {.scale = Vec3(1000)});
    }
    void lookFrom(double direction)
    {
        Qmi_SetView2(0, 0, {30, direction, {0, 0, 500}, 60, 0, 4000, {}});
        view->update();
    }
    QImage shown() { return view->grab().toImage(); }
    // Holds only for the view set at the time of the call, so ask again after each lookFrom or
    // resize.
    static QPoint pixel(const Vec3 &point)
    {
        double x = 0, y = 0;
        Qmi_GetPosInWindow(3, point, x, y);
        return QPointF(x, y).toPoint();
    }

    // Declared before the view, so that it is destroyed after it.
    Engine engine;
    std::unique_ptr<PaneView> view = std::make_unique<PaneView>(3);
};
} // namespace

TEST_F(Pane, ShowsABoxThatIsBrighterOnTopThanInTheShade)
{
    for (const bool sharp : {false, true}) {
        const QImage picture = sharp ? view->sharpPicture() : shown();
        // The middle of the top face, at height 1000, and the middle of the side at y = 500.
        const QColor top = picture.pixelColor(pixel({0, 0, 1000})), shade = picture.pixelColor(pixel({0, 500, 500}));
        EXPECT_EQ(picture.pixelColor(5, 5), QColor(150, 200, 255));
        EXPECT_LT(shade.saturation(), 20);
        EXPECT_GT(top.lightness(), shade.lightness() + 20);
    }
}

TEST_F(Pane, TheSharpPictureOfTheLastChangeComesByItself)
{
    ASSERT_TRUE(QTest::qWaitForWindowExposed(view.get(), Patience));
    for (int direction = 0; direction < 100; direction += 10) {
        lookFrom(direction);
        shown();
        // Each new direction must make the sharp picture out of date, even when one was already
        // under way.
        EXPECT_FALSE(Qmi_IsPictureSharp(3));
    }
    QCoreApplication::processEvents();
    // Nothing asks for a sharp picture here: only the event loop runs until the engine reports
    // one.
    ASSERT_TRUE(QTest::qWaitFor([] { return Qmi_IsPictureSharp(3); }, Patience));
    EXPECT_TRUE(looksLike(shown(), Qmi_RenderPicture(3, view->size())));
}

TEST_F(Pane, AnythingMayHappenWhileASharpPictureIsUnderWay)
{
    // There are no expectations on the pictures: the test passes when every event, and the
    // painting after it, is survived.
    const std::function<void()> events[] = {
        [] { Qmi_DeleteShape(Qmi_GetPartsModelIndex(0), 0); },
        [] { Qmi_Initialize(), addBox(); },
        [this] { view->resize(1500, 900); },
        [this] { view.reset(); },
        [] { Qmi_TerminateDraw(); },
    };
    for (const auto &event : events) {
        // The new view is built before the assignment deletes the old one, so for a moment two may
        // exist for window 3. The drawing must then be set up again for the new one.
        view = std::make_unique<PaneView>(3);
        Qmi_InitDrawEx(3, view.get(), 0x200000, DirectX9c);
        view->resize(1600, 1000);
        shown(); // the first picture after a calm begins its sharp one at once
        // Long enough for the work to begin, while the large window keeps it from being over when
        // the event comes.
        QTest::qWait(5);
        event();
        if (view)
            shown();
        QCoreApplication::processEvents();
    }
}

TEST_F(Pane, ADragThatIsEndedByItsOwnMoveLivesUntilTheMoveIsOver)
{
    struct Ending : PaneDrag {
        Ending(PaneView &view, QStringList &told) : view(view), told(told) {}
        ~Ending() override { told << u"gone"_s; }
        void move(const PaneMouse &) override
        {
            // The next line still uses a member, so the drag must not be deleted within
            // cancelDrag.
            view.cancelDrag();
            told << u"moved"_s;
        }
        void cancel() override { told << u"cancelled"_s; }
        PaneView &view;
        QStringList &told;
    };
    QStringList told;
    view->startDrag(std::make_unique<Ending>(*view, told));
    // A move has no button of its own; the left one is given as held down.
    QMouseEvent move(QEvent::MouseMove, {50, 50}, QPointF(), Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(view.get(), &move);
    EXPECT_EQ(told, (QStringList{u"cancelled"_s, u"moved"_s, u"gone"_s}));
    EXPECT_FALSE(view->isDragging());
}

TEST_F(Pane, ASnapshotIsDrawnOnAnotherThreadWhileTheSceneGoesOn)
{
    // Rendered before the scene changes, as the measure for the thread's picture.
    const QImage expected = Qmi_RenderPicture(3, {1000, 800});
    const PictureSnapshot snapshot(3, {1000, 800});
    QImage picture;
    std::vector<double> told;
    // Only the worker writes the picture and the list, and they are read after join(), so they
    // need no lock.
    std::thread worker([&] { picture = snapshot.render({}, [&](double done) { told.push_back(done); }); });
    Qmi_SetColor(0, {.base = {1, 0, 0}}, {});
    shown();
    Qmi_Initialize();
    worker.join();
    EXPECT_EQ(picture, expected);
    ASSERT_GT(told.size(), 1u);
    EXPECT_TRUE(std::ranges::is_sorted(told));
    EXPECT_EQ(told.back(), 1);

    std::stop_source stop;
    int calls = 0;
    // The first report asks for the stop. The rendering must then give a null picture and report
    // no second time.
    EXPECT_TRUE(snapshot.render(stop.get_token(), [&](double) { ++calls, stop.request_stop(); }).isNull());
    EXPECT_EQ(calls, 1);
}

TEST_F(Pane, TheAxisIndicatorTurnsWithTheView)
{
    // The foot lies in the middle of pixel (50, 50), so an offset of {12, 0} reads pixel (62, 50).
    // Negative y is upwards.
    const auto colourAt = [](QPoint fromFoot, int plane) {
        QImage picture(100, 100, QImage::Format_RGB32);
        picture.fill(Qt::white);
        QPainter painter(&picture);
        paintAxisIndicator(painter, {50.5, 50.5}, 3, plane);
        return picture.pixel(QPoint(50, 50) + fromFoot);
    };
    Qmi_SetScreenSize(3, 400, 300);
    Qmi_SetView2(0, 0, {0, -90, {}, 60, 0, 4000, {}});
    EXPECT_EQ(colourAt({12, 0}, -1), AxisColours[0]);
    EXPECT_EQ(colourAt({0, -12}, -1), AxisColours[2]);
    // This point lies between the two axes seen here and stays white unless plane 1 is marked.
    EXPECT_EQ(colourAt({9, -9}, 0), qRgb(255, 255, 255));
    EXPECT_NE(colourAt({9, -9}, 1), qRgb(255, 255, 255));
    Qmi_SetView2(0, 0, {0, 180, {}, 60, 0, 4000, {}});
    EXPECT_EQ(colourAt({-12, 0}, -1), AxisColours[1]);
}
