#pragma once
// Where do rooms end? At the walls that stand around them. A wall may run on past a partition, so its side belongs to
// one room after the other.

#include "engine/walls.h"

#include <QPolygonF>
#include <vector>

/// The faces of a wall shape.
enum WallFace { WallFront, WallBack, WallLeft, WallRight, WallTop, WallBottom, WallReveal };

/// A wall as it stands in the scene, seen from above.
struct WallBody {
    explicit WallBody(const WholeWall &wall);

    WholeWall wall;
    glm::dvec2 middle, along, across; // `across` leads from the front to the back
    double length = 0, thickness = 0, bottom = 0, top = 0;
    bool isUpright = false; // else it is a slope, and has no place in a plan

    /// The corners, and how a point lies to the middle: along the wall, and across it.
    std::array<glm::dvec2, 4> corners() const;
    glm::dvec2 inWall(const glm::dvec2 &point) const;
};

/// All walls of the scene.
std::vector<WallBody> wallBodies();

/// What one room has of a wall's side, in fractions of the wall's length.
struct WallStretch {
    int wall = -1; // in `WallPlan::walls`
    int face = WallFront;
    double from = 0, to = 1;
    int room = -1; // a number of the plan's own
};

/// The wall with those of its pieces that have this side in one room with this piece.
WholeWall sideInRoom(const WholeWall &wall, int piece, int face);

/// The walls of a storey, and the rooms between those that are higher than a person. The space around the house counts
/// as one, too.
class WallPlan
{
public:
    /// For the floor at this height of the scene.
    explicit WallPlan(double floor);

    const std::vector<WallBody> &walls() const { return m_walls; }
    /// The number of the wall to which this shape of the part belongs; -1 none.
    int wallOf(int part, int shape) const;
    /// In front of this side of the wall at a fraction of its length. Nothing where other walls cover it.
    const WallStretch *stretchAt(int wall, int face, double place) const;
    std::vector<WallStretch> stretchesOf(int room) const;
    /// What the room has of a floor that runs on below the walls, with so many mm of the place below them. It ends
    /// where that of another room begins, or the outside.
    QPolygonF floorOf(int room, double belowWalls) const;
    /// It is the space around a house.
    bool isAround(int room) const;
    /// Those that have something of this area.
    std::vector<int> roomsIn(const QPolygonF &area) const;
    /// The room in which the place lies; -1 outside the house and in its walls.
    int roomAt(const glm::dvec2 &place) const;
    /// The room that has the floor there, below a wall the nearest one, and how far it has it below its walls.
    struct FloorOwner {
        int room = -1; // outside the house
        double belowWalls = 20;
    };
    FloorOwner ownerOfFloorAt(const glm::dvec2 &place) const;

private:
    /// It is there at the height of a head.
    bool encloses(const WallBody &wall) const;
    /// How high the walls are that make a room's outline at this place.
    double topBehind(const glm::dvec2 &outline) const;
    void findRooms();
    void findStretches();

    struct Outline {
        QPolygonF polygon;
        int room;
        bool isAround; // the walls lie within it, and the room around them
    };
    const double m_floor;
    std::vector<WallBody> m_walls;
    std::vector<Outline> m_outlines;
    int m_roomCount = 0;
    std::vector<WallStretch> m_stretches; // by walls and faces, from left to right
};
