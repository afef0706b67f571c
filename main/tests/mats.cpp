// Tatami lie as a carpenter lays them.
#include "main/furnishing/matplan.h"

#include <gtest/gtest.h>

using namespace Furnishing;

namespace
{
MatGrid gridOf(const std::vector<std::string> &rows)
{
    MatGrid grid{int(rows[0].size()), int(rows.size()), {}};
    for (const std::string &row : rows)
        for (const char field : row)
            grid.fields.push_back(field == '.' ? MatGrid::Floor : field == 'a' ? MatGrid::Alcove : MatGrid::Outside);
    return grid;
}
MatGrid gridOf(int columns, int rows) { return gridOf(std::vector(rows, std::string(columns, '.'))); }

/// Which mat lies on each field; -1 none.
std::vector<int> coverOf(const MatGrid &grid, const std::vector<QRect> &mats)
{
    std::vector<int> cover(grid.fields.size(), -1);
    for (int mat = 0; mat < int(mats.size()); ++mat)
        for (int y = mats[mat].top(); y <= mats[mat].bottom(); ++y)
            for (int x = mats[mat].left(); x <= mats[mat].right(); ++x) {
                EXPECT_EQ(cover[y * grid.columns + x], -1);
                cover[y * grid.columns + x] = mat;
            }
    return cover;
}

void expectGoodMats(const MatGrid &grid, int halves)
{
    const std::vector<QRect> mats = planMats(grid);
    SCOPED_TRACE(testing::Message() << grid.columns << " x " << grid.rows);
    const std::vector<int> cover = coverOf(grid, mats);
    for (size_t i = 0; i < cover.size(); ++i)
        EXPECT_EQ(cover[i] >= 0, grid.fields[i] == MatGrid::Floor);
    EXPECT_EQ(std::ranges::count(mats, QSize(1, 1), &QRect::size), halves);
    for (int y = 1; y < grid.rows; ++y)
        for (int x = 1; x < grid.columns; ++x) {
            const int at = y * grid.columns + x;
            const std::set corners{cover[at], cover[at - 1], cover[at - grid.columns], cover[at - grid.columns - 1]};
            EXPECT_TRUE(corners.size() < 4 || corners.contains(-1)) << "four corners meet at " << x << ", " << y;
        }
}
} // namespace

TEST(Mats, FourCornersNeverMeetAndHalfOnesAreRare)
{
    struct {
        int columns, rows, halves;
    } const rooms[] = {{3, 2, 0}, {3, 3, 1}, {4, 3, 0}, {4, 4, 0}, {5, 4, 0}, {6, 4, 0},
                       {5, 5, 1}, {6, 5, 0}, {6, 6, 0}, {7, 6, 0}, {8, 6, 0}, {10, 8, 0}};
    for (const auto &[columns, rows, halves] : rooms)
        expectGoodMats(gridOf(columns, rows), halves);
    expectGoodMats(gridOf({"......", "......", "......", "....##"}), 0);
}

TEST(Mats, NoMatPointsAtTheAlcove)
{
    const MatGrid grid = gridOf({"....", "....", "....", "aaaa"});
    expectGoodMats(grid, 0);
    for (const QRect &mat : planMats(grid))
        EXPECT_FALSE(mat.bottom() == 2 && mat.height() == 2);
}

TEST(Mats, AHallIsLaidInReasonableTime) { EXPECT_TRUE(planMats(gridOf(30, 23)).empty()); }

TEST(Mats, TheyAreMadeToFitTheRoom)
{
    QImage sample(64, 64, QImage::Format_RGB32);
    sample.fill(Qt::yellow);
    for (int i = 0; i < 64; ++i) // the borders of the one in the corner
        sample.setPixelColor(i, 0, Qt::blue), sample.setPixelColor(i, 15, Qt::blue);
    const QRectF room(500, 0, 3900, 3500);
    const QImage floor = paintMats(sample, 910, room);
    EXPECT_NEAR(double(floor.width()) / floor.height(), 3900.0 / 3500, 0.02);
    EXPECT_GT(floor.pixelColor(floor.width() / 4, floor.height() - 1).blue(), 128) << "a border along the wall";
}
