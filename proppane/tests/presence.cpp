/*
 * Drives the fading rules with made-up pointer positions and times, so no waiting is needed, and
 * checks the placing on screens. Watched shows a window of 624 by 196 at once; rest() then passes
 * time in steps of 40 ms and returns the object, so that calls can be chained.
 */
#include "proppane/presence.h"

#include "proppane/floatingwindow.h"

using namespace proppane;

namespace
{
constexpr QPoint OnPalette(100, 260), OnWindow(100, 100), Above(100, -20), Beside(700, 100);

struct Watched : Presence {
    explicit Watched(const CProductSetting &setting = {}, const Pointer &pointer = {OnPalette}) : Presence(setting)
    {
        show(pointer, {624, 196});
    }
    Watched &rest(QPoint at, int milliseconds, bool pressed = false)
    {
        // Rounds up to whole steps: 1900 ms make 48 passes, 1920 ms.
        for (; milliseconds > 0; milliseconds -= 40)
            pass(40, {at, pressed}, false);
        return *this;
    }
};
} // namespace

TEST(Presence, ItFadesInStaysForThePointerAndFadesWhenThatLeaves)
{
    for (const QPoint away : {Above, Beside}) {
        Watched window;
        // Five doublings from 0.5 give 16 of 255, about 0.06; the four that follow reach full
        // opacity.
        EXPECT_LT(window.rest(OnPalette, 200).opacity(), 0.1);
        EXPECT_EQ(window.rest(OnPalette, 160).opacity(), 1);
        EXPECT_EQ(window.rest(OnWindow, 9000).opacity(), 1);
        // Five steps of 25 leave 130 of 255, about 0.51.
        EXPECT_NEAR(window.rest(away, 200).opacity(), 0.5, 0.05);
        EXPECT_EQ(window.rest(OnPalette, 80).opacity(), 1);
        EXPECT_FALSE(window.rest(away, 440).isShown());
    }
}

TEST(Presence, ItGivesWayToADragAndToAPointerOnItsWayUp)
{
    Watched pressed({}, {OnPalette, true});
    EXPECT_TRUE(pressed.rest(OnPalette + QPoint(3, 3), 1000, true).isShown());
    EXPECT_FALSE(pressed.rest(OnPalette - QPoint(0, 10), 40, true).isShown());
    // After 80 ms it is still appearing, so a pointer that rises to the texts hides it.
    EXPECT_FALSE(Watched().rest(OnPalette, 80).rest(OnWindow, 40).isShown());
    // Its own buttons may be pressed.
    EXPECT_TRUE(Watched({}, {OnPalette, true}).rest(OnPalette, 400).rest(OnWindow, 80, true).isShown());
}

TEST(Presence, ClosingByTimeWaitsAndIsCalledOffByATouch)
{
    CProductSetting setting;
    setting.PropPaneAutoClose = true;
    setting.PropPaneAutoCloseTime = 2000;
    Watched window(setting);
    EXPECT_EQ(window.rest(Above, 1900).opacity(), 1);
    window.touch();
    EXPECT_EQ(window.rest(OnWindow, 5000).rest(OnPalette, 1900).opacity(), 1);
    EXPECT_FALSE(window.rest(OnPalette, 600).isShown());
}

TEST(Presence, AnInstallationMayHaveThePointerIgnored)
{
    CProductSetting setting;
    setting.IgnoreCursor = true;
    EXPECT_TRUE(Watched(setting).rest(OnWindow, 80).rest(Above, 9000).isShown());
}

TEST(Presence, AWindowLiesWhollyOnOneScreen)
{
    const QList<QRect> screens{{0, 0, 1000, 800}, {1000, 0, 600, 400}};
    // The first rectangle would end at 1100 and moves left by 100; the last touches no screen and
    // lands in the middle of the first.
    for (const auto &[wanted, placed] :
         {std::pair{QPoint(900, 500), QPoint(800, 500)}, {{1500, -50}, {1400, 0}}, {{5000, 5000}, {400, 350}}})
        EXPECT_EQ(FitToMonitors({wanted, QSize(200, 100)}, screens), QRect(placed, QSize(200, 100)));
}
