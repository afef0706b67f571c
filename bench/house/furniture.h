#pragma once
// The furniture, fittings and finishes of a generated house, taken from the tables of the library.
// Each kind has one model, which all its parts share.
// A piece stands on its origin, with its front towards -Y; doors and windows begin at their left end.

#include "library/assembly.h"

using workshop::Dice;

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

enum Finish { White, Wood, Steel, Leaves, Clay, Concrete, Boards, Tiles, Wallpaper, Siding, Slates, Lawn };

class Finishes
{
public:
    /// The dice choose the style, the siding and the roofing.
    explicit Finishes(Dice &dice);
    void apply(Finish finish, int model, int shape);
    /// Gives the part a model of the designs that the lines name.
    void build(int part, const QString &lines);

private:
    workshop::Scope m_style;
    workshop::SceneFinishes m_inScene;
};

struct Piece {
    Finish finish;
    Vec3 position, size;
    ShapeKind kind = ShapeKind::Box;
};
/// Gives the number of the new shape.
int addPiece(int model, const Piece &piece, Finishes &finishes, const QString &name = {});

class Furniture
{
public:
    explicit Furniture(Finishes &finishes) : m_finishes(finishes) {}
    /// A new part.
    int place(Item item, int parent, const Vec3 &position, double turn = 0);

private:
    Finishes &m_finishes;
    std::map<Item, int> m_models;
};

/// A crown of leaves that fills the cube from -½ to ½, unlike any other.
PolygonMesh crown(int triangles, Dice &dice);
