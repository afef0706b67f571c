#pragma once
// A drawn wall, floor or roof is one shape for the room and for the outside, but each side has its own paper.

#include "engine/views.h"
#include "main/furnishing/droptargets.h"

namespace Furnishing
{

enum class Reach { Face, Side, Room, House };
/// What is papered with the drawn wall that was hit: its side as far as the room goes, all walls of the room, or all
/// around the house. That is also what shows beside it, the ends of walls around a corner; in a whole room those of
/// partitions, and outside the edges of openings. A wall's top, and the ends that are seen from elsewhere, stay as they
/// are.
std::vector<DropInfo> wallSidesAt(const PickHit &hit, Reach reach);

/// Around a corner one sees the end of the next wall beside the side of this one, also where that is of another room.
/// For who dresses whole walls: what looked alike there still does.
class LooksAroundCorners
{
public:
    LooksAroundCorners(); // before
    void keep() const;    // after

private:
    struct Alike {
        MaterialTarget side, end;
    };
    std::vector<Alike> m_alike;
};

/// The outer wall over which this gable stands; nothing for all else.
std::optional<PickHit> wallBelow(const PickHit &gable);

/// The same for a floor, a ceiling or a roof. Outside its edges go along as long as they look like it, but gables are
/// papered for themselves. Empty for what has no two sides.
std::vector<int> facesOfSide(const PickHit &hit, bool inside);

/// Who stands in a loft points at the back of a closed roof, which has no paper of its own.
bool isWithinRoof(const PickHit &hit);

/// Seen from below: the underside of a slab or of a drawn roof. That of a ready house has one paper for both sides.
bool isCeiling(const PickHit &hit);
/// All floors, or all ceilings, of the room in which this one was hit: of what runs on into other rooms or outside only
/// what the room has. Empty where no walls make a room.
std::vector<DropInfo> slabsOfRoomAt(const PickHit &hit);
/// The same of this one alone. Nothing for one that came ready for its room, unless a partition parts it.
std::optional<DropInfo> roomOfSlabAt(const PickHit &hit);

/// Whether it is the floor or the ceiling of a room, whose sides then have looks of their own. Decks, canopies and
/// roofs aren't.
bool isOfRoom(const PickHit &slab);

/// A lean-to roof is a slab that leans: by how many degrees a picture turns on this face to run up the slope.
int turnUpTheSlope(int part, int shape, int face);

/// A gable roof without thickness has one surface for both sides. It becomes a board, so that there are two.
void separateSides(int part, int shape);

} // namespace Furnishing
