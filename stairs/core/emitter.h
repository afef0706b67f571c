#pragma once
// Turns the outlines that the builders of the parts describe into solids, mirrored where the stairs are.
// Nothing reaches below the floor, and what has no volume (or as a face no area) is left out.

#include "stairs/core/layout.h"
#include "stairs/stairstores.h"

#include <functional>

namespace stairs
{
/// What a piece is. It tells its name, its kind, and from where it takes colour and texture.
enum class Part {
    Tread,
    Riser,
    SideBoard,
    Wall, // a side board against a wall
    Handrail,
    WallHandrail,
    StraightWallHandrail, // only on plain straight stairs it takes the finish of the wall
    Frame,
    Panel,
    Underside,
    Coping,
    UnderSkirting,
    Skirting,
    Cornice,
};

/// The sides of a handrail lie this far from its axis.
constexpr double RailRadius = 17.5;

class Emitter
{
public:
    using Receiver = std::function<void(Part part, PolygonMesh mesh, double textureAngle)>;
    Emitter(bool mirrored, Receiver receiver) : m_mirrored(mirrored), m_receiver(std::move(receiver)) {}

    /// A plan outline between two heights. The grain of a tread follows its first edge.
    void AddPrismZ(const Outline &outline, double bottom, double top, Part part);
    /// An upright board: an outline of (u, z) between two distances inwards from the line.
    void AddPrism(const SideLine &line, double from, double to, const Outline &outline, Part part,
                  const std::vector<Outline> &holes = {});
    /// A board with the thickness of a side, on its line.
    void AddSideBoard(const SideLine &line, const Side &side, const Outline &outline);
    /// A cornice or skirting on the outer face of a side's boards.
    void AddOuterTrim(const SideLine &line, const Side &side, const Outline &outline, Part part);

    /// A rail whose axis lies `w` inside the line; its lowest edge begins at (u, z). A level one is at least
    /// 1 mm long.
    void AddRail(const SideLine &line, double w, Point2D start, double run, double climb, Part part);
    /// An upright piece of rail, at least 1 mm long.
    void AddPost(Point2D axis, double bottom, double top, Part part);

    /// A face of the underside, looking down: the first two points at one height, the others at another.
    void AddSlopedFace(const Outline &outline, double firstHeight, double otherHeight);
    /// An upright face of the underside; it looks in the walking direction.
    void AddRiserBack(Point2D left, Point2D right, double bottom, double top);

private:
    void add(Part part, const Vec3 &direction, double length, double textureAngle = 0);

    const bool m_mirrored;
    const Receiver m_receiver;
    SolidBuilder m_solid;
};
} // namespace stairs
