#pragma once
// The design program inside the test's process, worked as a user would: TEST_F(Designer, …).

#include "controls/style.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/app/startup.h"
#include "main/core/fittings.h"
#include "main/core/newscene.h"
#include "main/core/startsettings.h"
#include "main/core/undocommand.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/uictl.h"
#include "platform/folders.h"
#include "platform/usersettings.h"
#include "tests/harness/answers.h"

using namespace Qt::StringLiterals;

class Designer : public testing::Test
{
protected:
    void SetUp() override
    {
        setSetting("Environment", "SplitMode", LayoutFour);
        start();
        RX_UICTL::ChangeMode(ModeSelect);
    }
    /// The next case begins without settings, like a new user.
    void TearDown() override
    {
        window.reset();
        saveSettings();
        QFile::remove(configFolder() + u"/settings.json"_s);
        QDir(userDataFolder() + u"/AutoSave"_s).removeRecursively();
    }

    /// Starts the program, or starts it again with the settings as they are.
    void start(const StartOptions &options = {})
    {
        window.reset();
        window = startProgram(options);
        ASSERT_TRUE(QTest::qWaitForWindowExposed(window.get()));
    }

    /// Chooses a command of the menus.
    void choose(const ActionName &name)
    {
        ASSERT_TRUE(window->actions()[name]->isEnabled()) << name.text.toStdString();
        window->actions().run(name);
    }
    /// Lets `answer` work the next modal dialog, as soon as one is open.
    void answerNextDialog(std::function<void(QDialog &)> answer)
    {
        auto *watch = new QTimer(window.get());
        watch->callOnTimeout([watch, answer] {
            if (QDialog *dialog = nextDialog()) {
                watch->stop();
                answer(*dialog);
            }
        });
        watch->start(1);
    }
    PaneView *pane(int pane) { return window->panes().pane(pane); }
    /// Where the pane shows a point of the scene.
    static QPoint pixel(int pane, const Vec3 &point)
    {
        double x = 0, y = 0;
        Qmi_GetPosInWindow(pane, point, x, y);
        return QPointF(x, y).toPoint();
    }
    void click(int in, QPoint at, Qt::KeyboardModifiers keys = {})
    {
        QTest::mouseClick(pane(in), Qt::LeftButton, keys, at);
    }
    void moveMouse(int in, QPoint to, Qt::MouseButtons held = {}, Qt::KeyboardModifiers keys = {})
    {
        QMouseEvent event(QEvent::MouseMove, to, pane(in)->mapToGlobal(to), Qt::NoButton, held, keys);
        QApplication::sendEvent(pane(in), &event);
    }
    void drag(int in, QPoint from, QPoint to, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {})
    {
        QTest::mousePress(pane(in), button, keys, from);
        moveMouse(in, (from + to) / 2, button, keys);
        moveMouse(in, to, button, keys);
        QTest::mouseRelease(pane(in), button, keys, to);
    }

    /// A new part that shows one box of this size.
    static int addBox(const Vec3 &position, const Vec3 &size = {1000, 1000, 1000}, int parent = 0)
    {
        const int part = Qmi_CreateChildParts(parent), model = Qmi_CreateModel();
        Qmi_AddModel(part, model);
        Qmi_SetShapeOffset(model, Qmi_CreateShape(model, ShapeKind::Box), {.scale = size});
        Qmi_SetPartsOffset(part, {.position = position});
        return part;
    }

    /// A flight of solid steps that fills such a box and climbs along Y.
    static int addSteps(const Vec3 &position, const Vec3 &size, int count)
    {
        const int part = Qmi_CreateChildParts(0), model = Qmi_CreateModel();
        Qmi_AddModel(part, model);
        const double depth = size.y / count, rise = size.z / count;
        for (int step = 0; step < count; ++step)
            Qmi_SetShapeOffset(
                model, Qmi_CreateShape(model, ShapeKind::Box),
                {.position = {0, (step + 0.5) * depth - size.y / 2, 0}, .scale = {size.x, depth, rise * (step + 1)}});
        Qmi_SetPartsOffset(part, {.position = position});
        return part;
    }

    /// Whether every wall through which the door or window passes is open for it.
    static bool standsInItsHoles(const SceneObject &fitting)
    {
        const std::vector<WallFrame> walls = framesOf(wallsWithin(0));
        const std::vector<int> through = wallsThrough(fitting, walls);
        return !through.empty() &&
               std::ranges::all_of(through, [&](int wall) { return walls[wall].openingOf(fitting.corners()) >= 0; });
    }

    Engine engine;
    EngineScope scope{engine};
    std::unique_ptr<MainWindow> window;
};
