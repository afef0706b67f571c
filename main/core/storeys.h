#pragma once
// Which parts are the storeys of the design. A ready house tells by the names of its parts ("1階外壁",
// "2階インテリア"); of a drawn one every layer counts, roofs too. Which lies above which is told by their heights
// alone. Houses that stand side by side have storeys of their own, whatever those are called.

#include "engine/basics.h"

#include <QString>
#include <optional>
#include <vector>

struct Storey {
    QString name;              // "１階", or what the user has called it, as its tab tells it from others
    int part = -1;             // that holds its rooms and furniture
    int walls = -1, roof = -1; // which a ready house keeps apart
    int house = 0;             // that holds them
    double base = 0;           // its height in the panes, in whole mm
};

/// From a sample or a floor-plan program. Unlike a drawn one it knows its storeys, rooms and roofs.
bool hasReadyHouse();

/// From the lowest up.
std::vector<Storey> storeys();
/// The one whose rooms, walls or roof this layer is.
std::optional<Storey> storeyWith(int layer);
/// The layers that go up and down with this one: a ready house keeps the rooms of a storey and its outer walls apart.
/// None of them lies in another.
std::vector<int> layersMovingWith(int layer);
/// That of a ready house, which is one with its soffit, gables, ridge and gutters.
bool isReadyRoof(int layer);
/// A storey, or a house with some.
bool holdsStoreys(int part);
/// The part in which the layers of a house lie.
int houseOf(int layer);
/// In the house that stands there, or nearest to it. They know nothing only where there are no storeys.
std::optional<Storey> storeyAt(const Vec3 &place);
std::optional<Storey> groundFloor(const Vec3 &place = {});
/// All that belongs to the storeys whose base is higher than this; of one house, or of all.
std::vector<int> layersAbove(double height, std::optional<int> house = {});
