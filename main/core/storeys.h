#pragma once
// Which parts are the storeys of the design. A ready house tells by the names of its parts ("1階外壁",
// "2階インテリア"); of a drawn one every layer counts, roofs too. Which lies above which is told by their heights
// alone.

#include <QString>
#include <optional>
#include <vector>

struct Storey {
    QString name;              // "１階", or what the user has called it
    int part = -1;             // that holds its rooms and furniture
    int walls = -1, roof = -1; // which a ready house keeps apart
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
/// These know nothing only where there are no storeys.
std::optional<Storey> storeyAt(double height);
std::optional<Storey> groundFloor();
/// All that belongs to the storeys whose base is higher than this.
std::vector<int> layersAbove(double height);
