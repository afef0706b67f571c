// The exact measures of the pieces, kind by kind.

#include "stairs/tests/built.h"

#include <numbers>

namespace
{
using Points = std::vector<Vec2>;
using Corners = std::vector<Vec3>;
using namespace std::string_literals;

// A row picks its pieces by name alone, so these have to equal the names of the shapes. Free
// stringers, side walls and handrails share Board; against a wall they are named Wall, as the
// undersides are. A count is therefore clear only while a row switches on few families.
const char *const Tread = "階段踏み面", *const Riser = "階段蹴込板", *const Board = "階段手すり(側桁)",
                  *const Wall = "壁", *const Frame = "階段フレーム", *const Panel = "階段パネル",
                  *const Coping = "笠木", *const Skirting = "幅木", *const Cornice = "廻り縁";

/// An outline between two planes across an axis.
Corners prism(int axis, double from, double to, const Points &outline)
{
    // Each point of the outline gives two corners, one on either plane. Their order doesn't
    // matter, because corners are compared as sets, so a mirrored row may pass a larger number
    // first, as in X(-785, -800, ...).
    Corners corners;
    for (const Vec2 &p : outline)
        for (const double at : {from, to})
            corners.push_back(axis == 0 ? Vec3(at, p.x, p.y) : axis == 1 ? Vec3(p.x, at, p.y) : Vec3(p.x, p.y, at));
    return corners;
}
// The outline's two numbers are the remaining axes in their order: y and z here, x and z for Y, x
// and y for Z. The point {-50, 0} in X(785, 800, ...) gives (785, -50, 0) and (800, -50, 0).
Corners X(double from, double to, const Points &outline) { return prism(0, from, to, outline); }
Corners Y(double from, double to, const Points &outline) { return prism(1, from, to, outline); }
Corners Z(double from, double to, const Points &outline) { return prism(2, from, to, outline); }
// The bounds may run downwards: box(1785, 1050, 1714, 1850) has the same four corners as with 1050
// first.
Points box(double u0, double u1, double v0, double v1) { return {{u0, v0}, {u1, v0}, {u1, v1}, {u0, v1}}; }
// The 25 is measured straight up, over a slope too, so both ends of the band are vertical.
Points cap(Vec2 a, Vec2 b) { return {a, b, {b.x, b.y + 25}, {a.x, a.y + 25}}; }

/// A rail along an axis, from the lowest point of its section (for a post the middle) to that at its other
/// end.
Corners rail(int axis, const Vec3 &from, const Vec3 &to)
{
    Corners corners;
    for (int i = 0; i < 8; ++i) {
        // The section is an octagon of radius 17.5. For i = 4, b is -17.5, which cancels the 17.5
        // added below and puts that corner on the given end point.
        const double a = 17.5 * std::sin(i * std::numbers::pi / 4), b = 17.5 * std::cos(i * std::numbers::pi / 4);
        // The section stands across the axis, not across the slope, so a climbing rail has upright
        // ends. A post is given by its middle and gets no lift.
        const Vec3 offset = axis == 0 ? Vec3(0, a, 17.5 + b) : axis == 1 ? Vec3(a, 0, 17.5 + b) : Vec3(a, b, 0);
        corners.insert(corners.end(), {from + offset, to + offset});
    }
    return corners;
}

// Tells whether nothing in the first list is missing from the second; an empty first list passes.
// The check asks in both directions, so that an extra corner on either side fails, while corners
// repeated by several faces of a mesh don't matter.
bool allAmong(const Corners &some, const Corners &others)
{
    return std::ranges::all_of(some, [&](const Vec3 &a) {
        // The tolerance lets the tables give rounded coordinates, such as 1433.22.
        return std::ranges::any_of(others, [&](const Vec3 &b) { return glm::distance(a, b) < 0.01; });
    });
}

// The listed outlines must turn up among the pieces of this name, in any order. A row may list
// fewer than its count, or none where the number alone is tested.
struct Case {
    Design design;
    std::string name;
    int count; // of pieces with this name; -1: any
    std::vector<Corners> pieces;
};

void check(const std::vector<Case> &cases)
{
    for (size_t row = 0; row < cases.size(); ++row) {
        const Case &c = cases[row];
        SCOPED_TRACE("row " + std::to_string(row) + ": " + c.name);
        // Throws when nothing was built, which ends the whole test; a failed expectation below
        // lets the other rows go on.
        std::vector<Piece> pieces = c.design.built().value();
        std::erase_if(pieces, [&](const Piece &piece) { return piece.name != c.name; });
        EXPECT_TRUE(c.count < 0 || int(pieces.size()) == c.count) << pieces.size() << " pieces";
        for (size_t i = 0; i < c.pieces.size(); ++i)
            EXPECT_TRUE(std::ranges::any_of(pieces,
                                            [&](const Piece &piece) {
                                                return allAmong(piece.mesh.vertices, c.pieces[i]) &&
                                                       allAmong(c.pieces[i], piece.mesh.vertices);
                                            }))
                << "piece " << i;
    }
}
} // namespace

// clang-format off
TEST(Outlines, StraightStairs)
{
    // The 14 risers share 2800, so each is 200 high, with goings of 250. Tread n has its top at
    // 200n and runs from 250(n - 1) - 20 to 250n, for the first from -20 to 250. The last has just
    // the nosing, 3230 to 3250, unless fullTopTread gives it a going; without a nosing it has no
    // depth and is left out, hence 13.
    const auto with = [](const char *changes, int risers = 14) { return Design(Straight, changes, {flight(risers)}); };
    // Side parts climb 200 in 250, or 0.8. The stringer's upper edge starts at (-50, 200) and ends
    // at 200 + 3300 * 0.8 = 2840; the lower one lies 292 below and meets the floor at 65. With
    // lowWall1=0 the side wall stops at 2400, which its top reaches at 1637.5, where the cornice
    // begins too. A going of 90 counts as 100, so the second tread there runs from 100 - 20 = 80
    // to 200. Nosings 3 and 2 lie on either side of a limit: with 3 the top riser moves forward to
    // 3247, with 2 it stays at 3250.
    check({
        {with(""), Tread, 14, {Z(164, 200, box(15, 785, -20, 250)), Z(2764, 2800, box(15, 785, 3230, 3250))}},
        {with("fullTopTread"), Tread, 14, {Z(2764, 2800, box(15, 785, 3230, 3500))}},
        {with("nosing=0"), Tread, 13, {}},
        {Design(Straight, "side1AgainstWall", {flight(14, 90)}), Tread, 14, {Z(364, 400, box(7.5, 785, 80, 200))}},
        {with("risersOn nosing=3"), Riser, 14, {Z(0, 164, box(15, 785, 0, 5.5)), Z(2600, 2764, box(15, 785, 3247, 3252.5))}},
        {with("risersOn nosing=2"), Riser, 14, {Z(2600, 2764, box(15, 785, 3250, 3255.5))}},
        {with("stringer#On"), Board, 2, {X(785, 800, {{-50, 0}, {65, 0}, {3250, 2548}, {3250, 2840}, {-50, 200}})}},
        {with("sideWall1On lowWall1=0"), Board, 1, {X(0, 15, {{-50, 200}, {2700, 2400}, {1637.5, 2400}, {-50, 1050}})}},
        {with("sideWall#On side2AgainstWall corniceOn"), Cornice, 1, {X(807.5, 817.5, box(1637.5, 3250, 2370, 2400))}},
        {with("sideWall#On side2AgainstWall corniceOn wallHeight=4000"), Cornice, 0, {}},
        {with("underWall1On"), Board, 1, {X(0, 15, {{65, 0}, {3250, 0}, {3250, 2548}})}},
        {with("underWall1On side#AgainstWall underSkirtingOn"), Skirting, 1, {X(-17.5, -7.5, box(-50, 3250, 0, 100))}},
        {with("handrail#On handrail2Height=800"), Board, 2,
         {rail(1, {72.5, 0, 950}, {72.5, 3250, 3550}), rail(1, {727.5, 0, 1000}, {727.5, 3250, 3600})}},
        {with("frame1On totalHeight=1600", 8), Frame, 2,
         {X(0, 30, {{-50, 425}, {1750, 1865}, {1750, 1915}, {-50, 475}}),
          X(0, 30, {{-50, 200}, {0, 240}, {0, 1040}, {725, 1620}, {725, 820}, {775, 860}, {775, 1660}, {1475, 2220}, {1475, 1420},
                    {1525, 1460}, {1525, 2260}, {1700, 2400}, {1700, 1600}, {1750, 1640}, {1750, 2490}, {-50, 1050}})}},
        {with("panel2On totalHeight=1600", 8), Panel, 3, {X(780, 790, {{0, 342.45}, {725, 922.45}, {725, 1517.55}, {0, 937.55}})}},
        {with("skirtingMode=1"), Skirting, 54,
         {X(15, 25, {{-75, 0}, {0, 0}, {0, 200}, {-75, 300}}), X(775, 785, {{3150, 2700}, {3250, 2600}, {3250, 2900}, {3150, 2900}})}},
        {with("skirtingMode=3"), Skirting, 0, {}},
        {with("coping1On endCoping2On"), Coping, 2,
         {X(0, 15, cap({-50, 1050}, {3250, 3690})), X(785, 800, {{-75, 0}, {-50, 0}, {-50, 1075}, {-75, 1055}})}},
        {with("undersideMode=2 stringer1On"), Wall, 2,
         {{{15, 37, 0}, {785, 37, 0}, {785, 3250, 2563}, {15, 3250, 2563}}, X(15, 16, {{37, 0}, {3250, 2563}, {3250, 2548}, {65, 0}})}},
        {with("undersideMode=1 stringer#On", 40), Wall, 41, {}},
        // Mirrored, the side walls alone change sides.
        {with("direction=0 sideWall1On"), Board, 1, {X(-785, -800, {{-50, 200}, {3250, 2840}, {3250, 3690}, {-50, 1050}})}},
        {with("direction=2 underWall1On"), Board, 1, {X(0, -15, {{65, 0}, {3250, 0}, {3250, 2548}})}},
    });
}

// The usual plan here is five risers, a landing 1000 deep and nine risers. Four goings lead to
// 1000, the landing ends at 2000 and eight more goings end at 4000. The landing is itself the
// fifth tread, so there are still 14.
TEST(Outlines, StraightStairsWithLanding)
{
    const auto with = [](const char *changes) { return Design(StraightWithLanding, changes); };
    // Across the landing the sloping parts run level and start to climb one going before the
    // second flight: the stringer's upper edge stays at 1040 from 1000 to 1750 and ends at 1040 +
    // 2250 * 0.8 = 2840. A landing of 200 is shorter than that going, so the level rail would end
    // at 950, before its start; it is kept 1 long, from 1000 to 1001. With a wallHeight of 1500
    // the first flight's wall is already cut, at 512.5, because 1050 + 562.5 * 0.8 = 1500.
    check({
        {with(""), Tread, 14, {Z(964, 1000, box(15, 785, 980, 2000))}},
        {with("risersOn"), Riser, 14, {Z(1000, 1164, box(15, 785, 2000, 2005.5))}},
        {with("stringer1On"), Board, 1,
         {X(0, 15, {{-50, 0}, {65, 0}, {1000, 748}, {1750, 748}, {4000, 2548}, {4000, 2840}, {1750, 1040}, {1000, 1040}, {-50, 200}})}},
        {with("sideWall1On lowWall1=0"), Board, 1,
         {X(0, 15, {{-50, 200}, {1000, 1040}, {1750, 1040}, {3450, 2400}, {2387.5, 2400}, {1750, 1890}, {1000, 1890}, {-50, 1050}})}},
        {with("sideWall1On lowWall1=0 wallHeight=1500"), Board, 1,
         {X(0, 15, {{-50, 200}, {1000, 1040}, {1750, 1040}, {2325, 1500}, {512.5, 1500}, {-50, 1050}})}},
        {with("sideWall1On side1AgainstWall corniceOn"), Cornice, 1, {X(-17.5, -7.5, box(2387.5, 4000, 2370, 2400))}},
        {with("underWall2On"), Board, 1, {X(785, 800, {{65, 0}, {4000, 0}, {4000, 2548}, {1750, 748}, {1000, 748}})}},
        {with("handrail1On"), Board, 3, {rail(1, {72.5, 1000, 1750}, {72.5, 1750, 1750}), rail(1, {72.5, 1750, 1750}, {72.5, 4000, 3550})}},
        {Design(StraightWithLanding, "handrail1On", {flight(5), turn(0, 200), flight(9)}), Board, 3,
         {rail(1, {72.5, 1000, 1750}, {72.5, 1001, 1750})}},
        {with("panel1On"), Panel, 6,
         {X(10, 20, box(1050, 1700, 1120, 1760)), X(10, 20, {{1750, 1142.45}, {2475, 1722.45}, {2475, 2317.55}, {1750, 1737.55}})}},
        {with("skirtingMode=3"), Skirting, 2, {X(15, 25, {{1000, 1000}, {2000, 1000}, {1900, 1100}, {900, 1100}})}},
        {with("undersideMode=2"), Wall, 3, {{{15, 1000, 763}, {785, 1000, 763}, {785, 2000, 963}, {15, 2000, 963}}}},
        {with("undersideMode=1 risersOn"), Wall, 27, {Z(963, 963, box(15, 785, 1006.5, 2006.5))}},
    });
}

// The first flight walks along y to 1000, the turn fills the square from (0, 1000) to (800, 1800),
// and the second flight walks along x to 2800. Side 2 is the inner side, with its corner at (800,
// 1000).
TEST(Outlines, LStairs)
{
    // Winders are taken from the second flight, so that the total stays at 14 risers of 200: two
    // of them make 5 + 2 + 7.
    const auto with = [](const char *changes, int winders = 0) {
        return Design(LShaped, changes, {flight(5), turn(winders), flight(9 - winders)});
    };
    // Winders are cut by lines through the inner corner. Two of them split the quarter turn into
    // three angles of 30 degrees: the first edge meets x = 15 at 1000 + 785 * tan 30 = 1453.22,
    // which the nosing brings to 1433.22; the second meets y = 1785 at 800 - 453.22 = 346.78.
    // Stringers along the turn stand 50 above their tread and step up 50 before the next, at
    // 296.78. The inner handrails meet at different heights, 1808 and 1846, so a post joins them
    // and reaches 1846 + 35 = 1881.
    check({
        {with(""), Tread, 14,
         {Z(964, 1000, {{15, 980}, {785, 980}, {785, 1015}, {800, 1015}, {800, 1785}, {15, 1785}}), Z(1164, 1200, box(780, 1050, 1015, 1785))}},
        {with("nosing=0", 1), Tread, 13, {Z(1164, 1200, {{15, 1785}, {785, 1015}, {800, 1015}, {800, 1785}})}},
        {with("", 2), Tread, 14,
         {Z(1164, 1200, {{15, 1433.22}, {785, 988.66}, {785, 1015}, {791.34, 1015}, {346.78, 1785}, {15, 1785}})}},
        {with("risersOn", 2), Riser, 14, {Z(1200, 1364, {{346.78, 1785}, {791.34, 1015}, {796.84, 1015}, {352.28, 1785}})}},
        {with("stringer#On"), Board, 6,
         {Y(1785, 1800, {{750, 908}, {2800, 2548}, {2800, 2840}, {750, 1200}}), Y(1000, 1015, {{785, 936}, {2800, 2548}, {2800, 2840}, {785, 1228}}),
          X(0, 15, box(1000, 1785, 748, 1050)), Y(1785, 1800, box(0, 750, 748, 1050))}},
        {with("stringer#On", 2), Board, 7,
         {X(785, 800, box(1000, 1015, 748, 1450)),
          Y(1785, 1800, {{0, 948}, {750, 948}, {750, 1450}, {296.78, 1450}, {296.78, 1250}, {0, 1250}})}},
        {with("sideWall1On side1AgainstWall", 1), Wall, 4,
         {X(-7.5, 7.5, {{1000, 1050}, {1742.5, 1050}, {1742.5, 1250}, {1807.5, 1250}, {1807.5, 2100}, {1000, 1900}})}},
        {with("sideWall#On side#AgainstWall corniceOn wallHeight=1800"), Cornice, 4,
         {X(-17.5, -7.5, box(887.5, 1807.5, 1770, 1800)), Y(1807.5, 1817.5, box(-7.5, 2800, 1770, 1800)), Y(982.5, 992.5, box(807.5, 2800, 1770, 1800))}},
        {with("underWall1On", 1), Board, 4, {X(0, 15, box(1000, 1785, 0, 914)), Y(1785, 1800, box(0, 750, 0, 1114))}},
        {with("handrail#On"), Board, 7,
         {rail(0, {55, 1727.5, 1750}, {590, 1727.5, 1750}), rail(0, {590, 1727.5, 1750}, {2800, 1727.5, 3518}),
          rail(0, {710, 1072.5, 1846}, {2800, 1072.5, 3518}), rail(2, {727.5, 1072.5, 1808}, {727.5, 1072.5, 1881})}},
        {with("frame#On", 2), Frame, 14, {Y(1770, 1800, {{700, 1785}, {2300, 3065}, {2300, 3115}, {700, 1835}})}},
        {with("direction=0 panel1On"), Panel, 7, {X(-10, -20, box(1050, 1770, 1130, 1770)), Y(1780, 1790, box(-50, -700, 1130, 1770))}},
        {with("skirtingMode=1 nosing=30"), Skirting, 55,
         {X(15, 25, {{0, 200}, {250, 200}, {150, 300}, {-85, 300}, {-85, 285}}), Y(1015, 1025, {{785, 1000}, {800, 1000}, {800, 1200}, {785, 1300}})}},
        {with("coping#On", 1), Coping, 6, {X(785, 800, cap({-50, 1050}, {985, 1878})), Y(1785, 1800, cap({0, 2100}, {750, 2250}))}},
        {with("undersideMode=2 risersOn stringer1On"), Wall, 8,
         {Z(963, 963, {{15, 1005.5}, {785, 1005.5}, {785, 1020.5}, {806.5, 1020.5}, {806.5, 1785}, {15, 1785}}),
          Y(1784, 1785, {{800, 963}, {2806.5, 2563}, {2806.5, 2548}, {800, 908}})}},
        // What would reach below the floor ends on it.
        {Design(LShaped, "stringer2On", {flight(1), turn(0), flight(13)}), Board, 2, {X(785, 800, box(0, 15, 0, 250))}},
    });
}

// Both turns go to the same side: up along y to 1000, along x from 800 to 1550, and back along y
// from 1000 to 0. The risers are split 5, 4 and 5; a flight has one going fewer than risers, so
// the middle one is 3 * 250 = 750 long.
TEST(Outlines, KOStairs)
{
    const auto with = [](const char *changes) { return Design(KOShaped, changes); };
    // One winder in the first turn and two in the second make 17 risers, and a totalHeight of 3400
    // keeps each at 200.
    const auto winding = [](const char *changes) {
        return Design(KOShaped, "totalHeight=3400 "s + changes, {flight(5), turn(1), flight(4), turn(2), flight(5)});
    };
    // Sloping parts begin 30 plus the nosing before the first riser of their flight. With a nosing
    // of 30 the frame of the last flight, which walks from 1000 down to 0, starts at 1060. With
    // none the wall along x starts at 800 - 30 = 770; its top is at 2050 there and reaches 2400 at
    // 770 + 350 / 0.8 = 1207.5, where the cornice begins. Goings of 80 count as 100, so in that
    // row the first turn starts at 400 and the next flight's treads at 415.
    check({
        {with(""), Tread, 14, {Z(2764, 2800, box(1565, 2335, 0, 20))}},
        {Design(KOShaped, "", {flight(5, 80), turn(0), flight(4), turn(0), flight(5)}), Tread, 14, {Z(1164, 1200, box(780, 1050, 415, 1185))}},
        {with("stringer#On"), Board, 10,
         {X(785, 800, {{-50, 0}, {65, 0}, {1000, 748}, {1000, 1040}, {-50, 200}}), X(0, 15, box(1000, 1785, 914, 1050)),
          Y(1000, 1015, {{785, 1000}, {865, 1000}, {1550, 1548}, {1550, 1840}, {785, 1228}}), X(2335, 2350, box(1785, 1050, 1714, 1850))}},
        {winding("stringer2On"), Board, 5, {X(785, 800, box(1000, 1015, 964, 1200)), Y(1000, 1015, box(1550, 1565, 1964, 2400))}},
        {with("nosing=0 sideWall#On lowWall1=0"), Board, 10,
         {Y(1785, 1800, {{770, 1200}, {1550, 1824}, {1550, 2400}, {1207.5, 2400}, {770, 2050}}), Y(1785, 1800, box(1550, 2350, 1850, 2400)),
          X(2335, 2350, {{1030, 2000}, {530, 2400}, {1030, 2400}}), X(1550, 1565, {{1015, 2012}, {0, 2824}, {0, 3674}, {1015, 2862}})}},
        {with("nosing=0 sideWall#On side#AgainstWall corniceOn"), Cornice, 6,
         {Y(1807.5, 1817.5, box(1207.5, 1550, 2370, 2400)), Y(992.5, 982.5, box(1207.5, 1550, 2370, 2400)),
          X(2357.5, 2367.5, box(1592.5, 0, 2370, 2400)), X(1542.5, 1532.5, box(1000, 0, 2370, 2400)),
          Y(1807.5, 1817.5, box(1550, 2357.5, 2370, 2400)), X(2357.5, 2367.5, box(1817.5, 1022.5, 2370, 2400))}},
        {with("underWall#On"), Board, 10, {Y(1785, 1800, {{750, 0}, {1550, 0}, {1550, 1548}, {865, 1000}, {750, 1000}})}},
        {with("underWall#On side#AgainstWall underSkirtingOn"), Skirting, 6, {Y(1807.5, 1817.5, box(-17.5, 2367.5, 0, 100))}},
        {with("handrail#On"), Board, 12,
         {rail(1, {72.5, 0, 950}, {72.5, 1000, 1750}), rail(1, {727.5, 0, 950}, {727.5, 1072.5, 1808}),
          rail(1, {72.5, 1000, 1750}, {72.5, 1727.5, 1750}), rail(0, {55, 1727.5, 1750}, {550, 1727.5, 1750}),
          rail(0, {550, 1727.5, 1750}, {1550, 1727.5, 2550}), rail(0, {710, 1072.5, 1878}, {1622.5, 1072.5, 2608}),
          rail(2, {727.5, 1072.5, 1808}, {727.5, 1072.5, 1913}), rail(0, {1550, 1727.5, 2550}, {2277.5, 1727.5, 2550}),
          rail(1, {2277.5, 1745, 2550}, {2277.5, 1250, 2550}), rail(1, {2277.5, 1250, 2550}, {2277.5, 0, 3550}),
          rail(1, {1622.5, 1090, 2678}, {1622.5, 0, 3550}), rail(2, {1622.5, 1072.5, 2608}, {1622.5, 1072.5, 2713})}},
        {with("handrail2On side2Thickness=30 side2AgainstWall"), Wall, 5,
         {rail(1, {1637.5, 1090, 2678}, {1637.5, 0, 3550}), rail(2, {1637.5, 1072.5, 2620}, {1637.5, 1072.5, 2713})}},
        {winding("handrail1On"), Board, 7, {rail(0, {55, 1727.5, 1950}, {785, 1727.5, 2138}), rail(1, {2277.5, 1745, 2950}, {2277.5, 1000, 3350})}},
        {with("nosing=30 frame1On"), Frame, 14,
         {X(2320, 2350, {{1060, 2000}, {1010, 2040}, {1010, 2840}, {335, 3380}, {335, 2580}, {285, 2620}, {285, 3420}, {50, 3608}, {50, 2808},
                         {0, 2848}, {0, 3698}, {1060, 2850}}),
          Y(1770, 1800, {{1550, 1850}, {1600, 1850}, {1600, 2650}, {2350, 2650}, {2350, 2700}, {1550, 2700}})}},
        {winding("nosing=30 frame1On"), Frame, 16,
         {X(0, 30, {{1000, 1275}, {1710, 1475}, {1710, 1525}, {1000, 1325}}),
          X(0, 30, {{1000, 1050}, {1050, 1050}, {1050, 1864.085}, {1710, 2050}, {1710, 1250}, {1770, 1250}, {1770, 2100}, {1000, 1900}})}},
        {with("panel#On"), Panel, 14, {X(10, 20, {{775, 962.45}, {1000, 1142.45}, {1000, 1737.55}, {775, 1557.55}}), X(2330, 2340, box(1720, 1100, 1930, 2570))}},
        // Two more strips have no length unless the inner side stands against a wall.
        {with("skirtingMode=1"), Skirting, 56,
         {X(15, 25, {{0, 200}, {250, 200}, {150, 300}, {-75, 300}}), Y(1015, 1025, {{785, 1100}, {800, 1000}, {800, 1200}, {785, 1300}}),
          X(1565, 1575, {{1000, 2000}, {750, 2000}, {850, 2100}, {1015, 2100}}), X(15, 25, box(980, 1770, 1000, 1100)),
          Y(1015, 1025, box(1530, 1560, 1800, 1900)), X(2325, 2335, box(1770, 1000, 1800, 1900))}},
        {with("skirtingMode=1 side2Thickness=30 side2AgainstWall"), Skirting, 58, {X(1565, 1575, box(1000, 1015, 1800, 1900))}},
        {with("skirtingMode=2 fullTopTread side2AgainstWall"), Skirting, 38,
         {X(15, 25, {{0, 200}, {250, 200}, {250, 400}, {150, 500}, {-75, 320}, {-75, 275}}), X(2325, 2335, box(0, -250, 2800, 2900))}},
        {with("coping#On endCoping#On"), Coping, 12,
         {X(785, 800, cap({-50, 1050}, {985, 1878})), Y(1785, 1800, cap({750, 2050}, {1550, 2690})), Y(1000, 1015, cap({785, 2078}, {1535, 2678})),
          X(2335, 2350, cap({1050, 2850}, {0, 3690})), X(1550, 1565, cap({1015, 2878}, {0, 3690})), X(0, 15, cap({1000, 1900}, {1785, 1900})),
          Y(1785, 1800, cap({0, 1900}, {750, 1900})), Y(1785, 1800, cap({1550, 2700}, {2350, 2700})), X(2335, 2350, cap({1785, 2700}, {1050, 2700}))}},
        {with("coping#On lowWall#=0 wallHeight=2300"), Coping, 6, {Y(1785, 1800, {{750, 2050}, {1062.5, 2300}, {1031.25, 2300}, {750, 2075}})}},
        {with("nosing=0 undersideMode=1 risersOn stringer#On underWall1On"), Wall, 41,
         {X(15, 16, {{6.5, 0}, {6.5, 163}, {256.5, 163}, {256.5, 363}, {506.5, 363}, {506.5, 563}, {756.5, 563}, {756.5, 763}, {1006.5, 763}, {1006.5, 0}}),
          X(1571.5, 1572.5, box(1015, 987, 1714, 1763)), X(784, 785, box(1005.5, 1015, 940, 963))}},
        // Mirrored, the walker's left takes the second side's values.
        {with("direction=0 stringer2On side2AgainstWall"), Wall, 7, {X(7.5, -7.5, box(1000, 1792.5, 914, 1050))}},
    });
}

// The second turn goes the other way, so the last flight walks along y again, from 1800 to 2800.
// The sides thereby change roles: side 2 is the inner one at the first turn, side 1 at the second,
// with its corner at (1550, 1800).
TEST(Outlines, SStairs)
{
    // The second turn alone takes winders, and the last flight gives up as many risers, which
    // keeps 14 of 200.
    const auto with = [](const char *changes, int winders = 0) {
        return Design(SShaped, changes, {flight(5), turn(0), flight(4), turn(winders), flight(5 - winders)});
    };
    // A single winder's edge is the diagonal of the turn, so its riser joins (1565, 1785) and
    // (2335, 1015). On the inner side the handrail along x ends at 1750 + 1072.5 * 0.8 = 2608 and
    // that of the last flight starts at 2678, so the post between them runs from 2608 to 2678 + 35
    // = 2713.
    check({
        {with(""), Tread, 14, {Z(1764, 1800, {{1530, 1015}, {1530, 1785}, {1565, 1785}, {1565, 1800}, {2335, 1800}, {2335, 1015}})}},
        {with("risersOn", 1), Riser, 14, {Z(1800, 1964, {{2335, 1015}, {1565, 1785}, {1565, 1790.5}, {2335, 1020.5}})}},
        {with("stringer1On", 2), Board, 6, {Y(1785, 1800, box(1550, 1565, 1764, 2200))}},
        {with("nosing=0 sideWall#On side#AgainstWall corniceOn"), Cornice, 4,
         {Y(1807.5, 1817.5, box(1207.5, 1550, 2370, 2400)), Y(992.5, 982.5, box(1207.5, 2357.5, 2370, 2400)),
          X(1532.5, 1542.5, box(1794.5, 2800, 2370, 2400)), X(2357.5, 2367.5, box(992.5, 2800, 2370, 2400))}},
        {with("underWall1On side2AgainstWall underSkirtingOn"), Skirting, 3,
         {X(807.5, 817.5, box(-50, 992.5, 0, 100)), Y(982.5, 992.5, box(807.5, 2357.5, 0, 100)), X(2357.5, 2367.5, box(982.5, 2800, 0, 100))}},
        {with("handrail#On"), Board, 12,
         {rail(0, {550, 1727.5, 1750}, {1622.5, 1727.5, 2608}), rail(0, {710, 1072.5, 1878}, {1550, 1072.5, 2550}),
          rail(1, {2277.5, 1055, 2550}, {2277.5, 1550, 2550}), rail(1, {1622.5, 1710, 2678}, {1622.5, 2800, 3550}),
          rail(1, {2277.5, 1550, 2550}, {2277.5, 2800, 3550}), rail(2, {1622.5, 1727.5, 2608}, {1622.5, 1727.5, 2713})}},
        {with("frame2On panel1On"), Frame, 5, {}},
        {with("panel2On", 1), Panel, 6, {X(2330, 2340, {{1080, 2130}, {1700, 2130}, {1700, 2909.583}, {1080, 2770}})}},
        {with("skirtingMode=1"), Skirting, 57,
         {X(1565, 1575, {{1775, 1900}, {1800, 1800}, {1800, 2000}, {1775, 2100}}), Y(1015, 1025, box(1530, 2335, 1800, 1900)),
          X(2325, 2335, box(1015, 1800, 1800, 1900)), X(1565, 1575, box(1800, 1785, 1800, 1900)), Y(1775, 1785, box(1530, 1575, 1800, 1900))}},
        {with("coping#On"), Coping, 10,
         {Y(1785, 1800, cap({750, 2050}, {1535, 2678})), Y(1000, 1015, cap({785, 2078}, {1550, 2690})), X(1550, 1565, cap({1785, 2878}, {2800, 3690})),
          Y(1000, 1015, cap({1550, 2700}, {2365, 2700})), X(2335, 2350, cap({1015, 2700}, {1750, 2700}))}},
        {with("nosing=0 undersideMode=2 stringer#On"), Wall, -1,
         {X(2334, 2336, box(1015, 1806.5, 1714, 1763)), {{1565, 1800, 1763}, {2335, 1800, 1763}, {2335, 2800, 2563}, {1565, 2800, 2563}}}},
    });
}

// The flights lie side by side, each 800 wide: the first walks along y to 6 * 250 = 1500, the turn
// spans both of them up to 2300, and the second walks back to 0. Side 2 is the inner one, on
// either side of x = 800.
TEST(Outlines, UStairs)
{
    const auto with = [](const char *changes) { return Design(UShaped, changes); };
    // Aligned flights begin and end on the same line, y = 0, even with different numbers of
    // risers. With 7 and 5 they are 1500 and 1000 long, and the landing's tread reaches down to
    // 1000 on the second half to fill the gap. The plan below with 5 and 7 risers that isn't
    // aligned lets the second flight run on to -500.
    const auto code = [](int number, const char *changes, int first = 7, int second = 7) {
        // The number of winders for each turn code, by position. Codes 7 and 9 both have two but
        // cut the turn in different places.
        const int winders[] = {0, 1, 2, 3, 3, 4, 5, 2, 3, 2, 3};
        // The height follows from the count so that risers stay at 200: code 5 makes 7 + 4 + 7 =
        // 18 risers and 3600.
        return Design(UShaped, "totalHeight=" + std::to_string(200 * (first + second + winders[number])) + " " + changes,
                      {flight(first), turn(number, 800, true), flight(second)});
    };
    // Code 5 puts five angles of 36 degrees around (800, 1500). The third edge meets y = 2285 at
    // 800 + 785 * tan 18 = 1055.06, less the nosing 1035.06; the fourth meets x = 1585 at 1500 +
    // 785 * tan 36 = 2070.334, where the skirting steps up too. In the row with a totalHeight of
    // 2700, 15 risers are 180 each, so the lower edge of the frame along the turn lies at 7 * 180
    // + 50 = 1310 and then 8 * 180 + 50 = 1490.
    check({
        {with("nosing=0"), Tread, 13, {Z(1364, 1400, box(15, 1585, 1500, 2285))}},
        {code(0, "", 7, 5), Tread, 12, {Z(1364, 1400, {{15, 1480}, {785, 1480}, {785, 1500}, {815, 1500}, {815, 1000}, {1585, 1000}, {1585, 2285}, {15, 2285}})}},
        {code(4, ""), Tread, 17, {Z(1564, 1600, {{15, 2279.5}, {780, 1500}, {800, 1500}, {800, 2285}, {15, 2285}})}},
        {code(5, ""), Tread, 18,
         {Z(1964, 2000, {{1035.06, 2285}, {780, 1500}, {800, 1500}, {1585, 2070.334}, {1585, 2285}}), Z(2164, 2200, {{1585, 2070.334}, {800, 1500}, {1585, 1500}})}},
        {code(6, "risersOn"), Riser, 19, {Z(1400, 1564, {{15, 1953.22}, {800, 1500}, {800, 1505.5}, {15, 1958.72}})}},
        {code(7, "stringer#On"), Board, 7,
         {Y(2285, 2300, {{0, 1314}, {1600, 1314}, {1600, 1850}, {1535, 1850}, {1535, 1650}, {750, 1650}, {750, 1450}, {0, 1450}}),
          X(800, 815, {{1500, 1800}, {1435, 1800}, {0, 2948}, {0, 3240}, {1500, 2040}})}},
        {code(10, "stringer1On", 5, 7), Board, 6,
         {X(785, 800, box(1000, 1500, 914, 1050)), X(0, 15, {{1000, 914}, {2285, 914}, {2285, 1250}, {1888.22, 1250}, {1888.22, 1050}, {1000, 1050}}),
          Y(2285, 2300, {{0, 914}, {1600, 914}, {1600, 1650}, {750, 1650}, {750, 1450}, {296.78, 1450}, {296.78, 1250}, {0, 1250}})}},
        {with("sideWall#On"), Board, 7,
         {X(785, 800, {{-50, 200}, {1500, 1440}, {1500, 2290}, {-50, 1050}}), X(1585, 1600, {{1550, 1600}, {0, 2840}, {0, 3690}, {1550, 2450}}),
          Y(2285, 2300, box(0, 1600, 1450, 2300))}},
        {code(8, "sideWall1On"), Board, 5, {X(1585, 1600, {{2285, 1850}, {1953.22, 1850}, {1953.22, 2050}, {1550, 2050}, {1550, 3050}, {2285, 2700}})}},
        {with("sideWall#On side#AgainstWall corniceOn"), Cornice, 1, {X(1607.5, 1617.5, box(0, 1550, 2370, 2400))}},
        {with("underWall#On"), Board, 7, {X(1585, 1600, {{1550, 0}, {0, 0}, {0, 2548}, {1435, 1400}, {1550, 1400}}), X(0, 15, box(1500, 2285, 0, 1314))}},
        {code(9, "underWall1On"), Board, 6, {Y(2285, 2300, {{0, 1514}, {1600, 1514}, {1600, 1850}, {750, 1850}, {750, 1650}, {0, 1650}})}},
        {Design(UShaped, "underWall2On side#AgainstWall underSkirtingOn", {flight(5), turn(0), flight(7)}), Skirting, 2,
         {X(1607.5, 1617.5, box(1817.5, -500, 0, 100)), X(782.5, 792.5, box(0, -500, 0, 100))}},
        {with("handrail#On"), Board, 10,
         {rail(0, {55, 2227.5, 2150}, {1545, 2227.5, 2150}), rail(1, {1527.5, 1750, 2150}, {1527.5, 0, 3550}),
          rail(0, {710, 1572.5, 2250}, {890, 1572.5, 2250}), rail(2, {872.5, 1572.5, 2267.5}, {872.5, 1572.5, 2327})}},
        {code(6, "handrail#On", 7, 4), Board, 13,
         {rail(1, {1527.5, 2227.5, 2950}, {1527.5, 750, 3350}), rail(1, {872.5, 1500, 3150}, {872.5, 1000, 3150}),
          rail(0, {710, 1575, 2650}, {890, 1575, 2650}), rail(1, {727.5, 1500, 2150}, {727.5, 1575, 2150})}},
        {Design(UShaped, "frame1On panel2On nosing=0 width=900 totalHeight=2700", {flight(7), turn(1, 900), flight(7)}), Frame, 5,
         {Y(2370, 2400, {{0, 1310}, {50, 1310}, {50, 2115}, {845, 2194.5}, {845, 1310}, {870, 1310}, {870, 1490}, {895, 1490}, {895, 2199.5},
                         {1750, 2285}, {1750, 1490}, {1800, 1490}, {1800, 2340}, {0, 2160}})}},
        {code(4, "frame1On"), Frame, 11, {Y(2270, 2300, {{750, 2072.368}, {1520, 2275}, {1520, 2325}, {750, 2122.368}})}},
        {code(0, "panel#On", 5, 5), Panel, 11, {X(10, 20, box(1050, 1720, 1130, 1770)), X(1580, 1590, box(1720, 1100, 1130, 1770))}},
        {code(2, "skirtingMode=3"), Skirting, 7, {Y(2275, 2285, box(1253.22, 1585, 1800, 1900)), Y(2275, 2285, box(326.78, 1253.22, 1600, 1700))}},
        {code(5, "skirtingMode=3"), Skirting, 11, {X(1575, 1585, box(2170.334, 2070.334, 2000, 2300)), X(1575, 1585, box(2070.334, 1500, 2200, 2300))}},
        {with("skirtingMode=1"), Skirting, 55, {X(815, 825, {{1500, 1600}, {1250, 1600}, {1350, 1700}, {1500, 1700}})}},
        // On the outer side it ends where the second flight begins, however short the first one is.
        {code(7, "skirtingMode=3", 4, 7), Skirting, 6, {X(1575, 1585, box(2285, 1500, 1200, 1300))}},
        {with("coping1On"), Coping, 5, {X(1585, 1600, cap({2285, 2300}, {1550, 2300}))}},
        {code(0, "coping2On endCoping2On", 8, 6), Coping, 3, {X(785, 800, cap({-50, 1050}, {0, 1090}))}},
        {with("undersideMode=2 stringer#On"), Wall, 11,
         {Z(1363, 1363, {{15, 1505.5}, {800, 1505.5}, {800, 1493.5}, {1585, 1493.5}, {1585, 2285}, {15, 2285}}), Y(1500, 1501, box(785, 815, 1163, 1363)),
          X(1584, 1585, {{1500, 1363}, {-5.5, 2563}, {-5.5, 2548}, {1435, 1400}})}},
        {code(6, "undersideMode=1 stringer1On"), Wall, -1,
         {X(1584, 1585, {{2285, 2163}, {1946.72, 2163}, {1946.72, 2363}, {1493.5, 2363}, {1493.5, 1924}, {2285, 1924}})}},
        // The underside stays below a second flight that is the shorter one.
        {code(0, "undersideMode=1", 7, 5), Wall, 12, {Z(1563, 1563, box(815, 1585, 993.5, 743.5)), Z(1363, 1363, box(815, 1585, 993.5, 1500))}},
    });
}
// clang-format on
