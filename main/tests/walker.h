#pragma once
// The program with a clock that the test moves, for stories of walking.

#include "engine/motion.h"
#include "main/core/camera.h"
#include "main/tests/designer.h"
#include "main/walk/frametimer.h"
#include "main/walk/walking.h"

#include <QAbstractButton>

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

    double now = 100;
};

#define EXPECT_AT(point, wx, wy, wz, tolerance)                                                                        \
    EXPECT_LE(glm::distance(point, Vec3(wx, wy, wz)), tolerance) << (point).x << ", " << (point).y << ", " << (point).z
