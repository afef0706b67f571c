#pragma once
// The program with a clock that the test moves, for stories of walking.

#include "engine/files.h"
#include "engine/motion.h"
#include "main/commands/document.h"
#include "main/core/camera.h"
#include "main/core/sceneobject.h"
#include "main/tests/designer.h"
#include "main/walk/frametimer.h"
#include "main/walk/walking.h"
#include "platform/library.h"

#include <QAbstractButton>

using namespace Qt::StringLiterals;

class Walker : public Designer
{
protected:
    void SetUp() override
    {
        setSetting("Environment", "WalkSound", 0);
        Designer::SetUp();
        Qmi_SetClockSource([this] { return now; });
    }

    void pass(double seconds, int ticksInASecond = 50)
    {
        for (int i = 0; i < qRound(seconds * ticksInASecond); ++i) {
            now += 1.0 / ticksInASecond;
            Walk::tick();
        }
    }
    void hold(Qt::Key key, double seconds, int ticksInASecond = 50)
    {
        QTest::keyPress(pane(PanePerspective), key);
        pass(seconds, ticksInASecond);
        QTest::keyRelease(pane(PanePerspective), key);
        pass(1);
    }
    void walkFrom(const Vec3 &eye, const Vec3 &direction = {0, 1, 0})
    {
        View view;
        view.eye = eye;
        view.direction = direction;
        Qmi_SetView(CurrentView, 0, view);
        choose("StartWalkThrough");
        pass(1.1);
    }
    static Vec3 eye() { return currentView().eye; }
    template <class T = QAbstractButton> T *control(const char *name)
    {
        return window->findChild<T *>(QLatin1String(name));
    }

    /// A floor, three steps of 150 from y = 2000 on, and a wall at y = 6000.
    void buildSteps()
    {
        addBox({0, 0, -100}, {20000, 20000, 100});
        for (int step = 0; step < 3; ++step)
            addBox({0, 4000 + 150 * step, 150 * step}, {2000, 4000 - 300 * step, 150});
        addBox({0, 6050, 0}, {20000, 100, 3000});
    }

    /// A door or gate of the library between two walls along X, or alone; gives half its width.
    double openDesignWithDoor(const QString &file, bool inWall = true)
    {
        FileNew();
        addBox({0, 0, -100}, {20000, 20000, 100});
        const double half = SceneObject::Part(Qmi_LoadFile(0, libraryFolder() + u"/PARTS/"_s + file)).viewBox().max.x;
        for (const double side : {-1, 1})
            if (inWall)
                addBox({side * (half + 2000), 0, 0}, {4000, 120, 2700});
        emit events().documentReplaced();
        return half;
    }
    /// Whether he has passed through something at the height of his knees or his belt.
    static bool hasPassedThroughSomething(const Vec3 &from, const Vec3 &to)
    {
        const double way = glm::distance(from, to);
        return way > 0.01 && std::ranges::any_of(std::array{-400, -1000}, [&](double below) {
                   const auto hits = Qmi_Select(0, {from + Vec3(0, 0, below), (to - from) / way});
                   return !hits.empty() && hits.front().distance < way;
               });
    }

    double now = 100;
};

/// In the library, with the share of their half width at which one comes through.
inline const std::tuple<QString, double> doorsAndPlaces[] = {
    {u"Door/19ﾄﾞｱ/02引き戸/襖.q3d"_s, -0.5},         {u"Door/19ﾄﾞｱ/02引き戸/襖.q3d"_s, 0.5},
    {u"Door/19ﾄﾞｱ/01室内ﾄﾞｱ/両開きドア.q3d"_s, 0.5}, {u"Door/19ﾄﾞｱ/01室内ﾄﾞｱ/トイレドア右吊元.q3d"_s, 0},
    {u"Door/19ﾄﾞｱ/03玄関/自動ドア.q3d"_s, 0.25},     {u"Exterior/21外構/01ﾌｪﾝｽ･門/門扉.q3d"_s, -0.5},
    {u"Exterior/21外構/01ﾌｪﾝｽ･門/門扉.q3d"_s, 0.5},
};

#define EXPECT_AT(point, wx, wy, wz, tolerance)                                                                        \
    EXPECT_LE(glm::distance(point, Vec3(wx, wy, wz)), tolerance) << (point).x << ", " << (point).y << ", " << (point).z
