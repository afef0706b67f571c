#pragma once
// The furniture and fittings of a generated house. Each kind has one model, which all its parts share.
// A piece stands on its origin, with its front towards -Y; doors and windows begin at their left end.

#include "bench/house/finishes.h"
#include "engine/shapes.h"

#include <map>

enum class Item {
    Sofa,
    LowTable,
    Television,
    Rug,
    DiningTable,
    Chair,
    Cupboard,
    Kitchen,
    Fridge,
    Bed,
    NightTable,
    Wardrobe,
    Desk,
    Shelf,
    Vase,
    Lamp,
    Door,
    Window,
    TallWindow
};
constexpr double DoorWidth = 800, DoorHeight = 2000, WindowWidth = 1600;

struct Piece {
    Finish finish;
    Vec3 position, size;
    ShapeKind kind = ShapeKind::Box;
};
/// Gives the number of the new shape.
int addPiece(int model, const Piece &piece, const Finishes &finishes, const QString &name = {});

class Furniture
{
public:
    explicit Furniture(const Finishes &finishes) : m_finishes(finishes) {}
    /// A new part.
    int place(Item item, int parent, const Vec3 &position, double turn = 0);

private:
    const Finishes &m_finishes;
    std::map<Item, int> m_models;
};

/// A crown of leaves that fills the cube from -½ to ½, unlike any other.
PolygonMesh crown(int triangles, Dice &dice);
