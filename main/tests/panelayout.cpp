#include "main/mainwindow/panelayout.h"

#include <gtest/gtest.h>

static void PrintTo(const QRect &r, std::ostream *out)
{
    *out << r.x() << "," << r.y() << " " << r.width() << "x" << r.height();
}

TEST(PaneLayout, PanesLieAroundTheLines)
{
    const QRect area(60, 58, 800, 500);
    const SplitLines lines{300, 200, 2};
    const auto four = paneRects(LayoutFour, area, lines);
    EXPECT_EQ(four[PaneTop], QRect(60, 58, 298, 198));
    EXPECT_EQ(four[PanePerspective], QRect(363, 58, 497, 198));
    EXPECT_EQ(four[PaneFront], QRect(60, 261, 298, 297));
    EXPECT_EQ(four[PaneSide], QRect(363, 261, 497, 297));

    const auto two = paneRects(LayoutTwo, area, lines);
    EXPECT_EQ(two[PaneTop], QRect(60, 58, 298, 500));
    EXPECT_EQ(two[PanePerspective], QRect(363, 58, 497, 500));
    EXPECT_TRUE(two[PaneFront].isEmpty() && two[PaneSide].isEmpty());

    EXPECT_EQ(paneRects(LayoutSide, area, lines)[PaneSide], area);
}

TEST(PaneLayout, PaneWithoutRoomIsNotShown)
{
    const QRect area(0, 0, 800, 500);
    const auto panes = paneRects(LayoutFour, area, {798, 200, 2});
    EXPECT_TRUE(panes[PanePerspective].isEmpty() && panes[PaneSide].isEmpty());
    EXPECT_FALSE(panes[PaneTop].isEmpty());

    EXPECT_FALSE(panesHaveRoom(LayoutFour, area.size(), {12, 200, 2}));
    EXPECT_TRUE(panesHaveRoom(LayoutFour, area.size(), {13, 200, 2}));
    EXPECT_TRUE(panesHaveRoom(LayoutTwo, area.size(), {13, 0, 2})) << "the horizontal line doesn't count";
}
