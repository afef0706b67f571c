#include "main/shapes/sectionmodel.h"

#include <gtest/gtest.h>

namespace
{

using Places = QList<QPointF>;

SectionModel selected(const Places &places)
{
    Section section;
    for (const QPointF &place : places)
        section.push_back({{place.x(), place.y()}});
    SectionModel model(section);
    model.selectAll(true);
    return model;
}

void expectPlaces(const SectionModel &model, const Places &places)
{
    ASSERT_EQ(model.count(), places.size());
    for (int i = 0; i < model.count(); ++i)
        EXPECT_LT(QLineF(model.points()[i].place, places[i]).length(), 1e-9) << "point " << i;
}

} // namespace

TEST(SectionModel, ReflectsAndArrangesBetweenTheEndsOfTheSelection)
{
    SectionModel peak = selected({{0, 0}, {1, 1}, {2, 0}});
    peak.ReflectSelection();
    expectPlaces(peak, {{0, 0}, {1, -1}, {2, 0}});
    peak.ArrangeOnArc({1, 0}, false, 0);
    expectPlaces(peak, {{0, 0}, {1, 1}, {2, 0}});
    peak.ArrangeOnArc({1, -1}, true, 3); // the long way round
    expectPlaces(peak, {{0, 0}, {0, -2}, {2, -2}, {2, 0}});
    peak.ArrangeOnLine(2); // more points than divisions
    expectPlaces(peak, {{0, 0}, {2.0 / 3, 0}, {4.0 / 3, 0}, {2, 0}});
}

TEST(SectionModel, DividingLeavesUnselectedPointsAlone)
{
    SectionModel model = selected({{0, 0}, {9, 9}, {3, 0}});
    model.toggleSelection(1);
    model.ArrangeOnLine(3);
    expectPlaces(model, {{0, 0}, {1, 0}, {2, 0}, {9, 9}, {3, 0}});
    EXPECT_EQ(model.selection(), (std::vector{0, 1, 2, 4}));
    EXPECT_EQ(model.current(), 4);
}

TEST(SectionModel, ARadiusLeavesTwoCentres)
{
    const QLineF chord(0, 0, 6, 0);
    EXPECT_EQ(arcCentreNear(chord, {9, -1}, {}), QPointF(3, -1));
    EXPECT_EQ(arcCentreNear(chord, {9, -1}, 5), QPointF(3, -4));
    EXPECT_EQ(arcCentreNear(chord, {0, 20}, 5), QPointF(3, 4));
}

TEST(SectionModel, KeepsTwoPointsAndRefusesTooMany)
{
    SectionModel model = selected({{0, 0}, {1, 1}, {2, 0}});
    EXPECT_FALSE(model.canDelete());
    model.selectAll(false);
    model.deletePoints();
    expectPlaces(model, {{1, 1}, {2, 0}});
    EXPECT_FALSE(model.canDelete());

    Section many(20000);
    many.back().point = {1, 0};
    EXPECT_FALSE(SectionModel(many).mirrorCopy());
}
