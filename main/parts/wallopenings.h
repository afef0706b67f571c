#pragma once
// Doors and windows open every wall that they pass through, and the walls close when they go. Whoever changes the house
// says when, and nothing else:
//
//     WallOpenings walls({door});      // before
//     door.setPlacement(there);
//     walls.settle();                  // after
//
// It makes no difference whether a door, its wall, a room or a storey moves, comes or goes. What this change doesn't
// concern stays as it is, also a door that has lost its wall before. In the wall-opening mode every part that moves or
// comes opens walls.

#include "engine/session.h"
#include "main/core/belonging.h"
#include "main/core/fittings.h"
#include "main/core/hungthings.h"
#include "main/core/slabedges.h"
#include "main/core/wallends.h"
#include "main/parts/bystanders.h"
#include "main/parts/roomsize.h"
#include "main/parts/wallthickness.h"

extern bool g_OpenWindowMode;

class WallOpenings
{
public:
    /// With the objects that the caller itself is going to place.
    explicit WallOpenings(const std::vector<SceneObject> &changing = {});

    /// Coming to a wall, a door turns with it and goes into the middle of its thickness and of an opening without a
    /// door, unless its place was typed, and stops at the walls that meet this one. A wall pulls what the mouse drags,
    /// for walls seldom stand on the grid. Who pulls a door or window clearly away takes it out of its wall; what is
    /// not done by the mouse leaves it there.
    enum Place { Pulled, Near, Kept, Exact };
    /// After each step of the change; every step counts from before the first. The doors of a wall that moves go along.
    /// In one that gets another size they keep theirs, and their place while there is room (main/core/belonging.h).
    /// What the mouse places comes into the room where that points.
    void settle(Place place = Near, const std::optional<Vec3> &pointed = {});
    /// Instead, when the scene is again as it was before the first step but for what has come: nothing is left of the
    /// steps between.
    void settleAnew(const std::optional<Vec3> &pointed);
    /// Instead, after an opening was typed: its door takes the new place and size. One without a door goes through all
    /// that stands back to back, and closes there with it.
    void settleTyped(const WallOpening &before, const WallOpening &typed);
    /// Walls that are new, and back in their place after they were cut, end where they did, and so do those around.
    void keepEnds() { m_ends = WallEnds(); }
    /// All but the changing objects is as it was.
    void putBack();

    /// A part that is new in the scene opens walls although it is no door.
    void count(const SceneObject &part) { m_counted = part.part; }
    /// A wall holds the object at its height, wherever it goes.
    bool holds(const SceneObject &object) const;
    /// Why what the caller has placed got no hole; empty when all is well. The status bar says so, too.
    const QString &refusal() const { return m_refusal; }
    /// Doors and windows whose wall has gone.
    std::vector<SceneObject> withoutWalls() const;

private:
    struct Passage { // of a fitting through a wall
        int wall;
        Box3 box;
        std::optional<WallOpening> hole;
        WallOpening opening() const;
        WallOpening openingAt(const Box3 &now) const;
    };
    struct KnownFitting {
        SceneObject part;
        bool isPlaced; // by the caller
        Whereabouts start;
        glm::dmat4 frameToScene;
        std::vector<Passage> passages; // it belongs to the first wall
        WallOpening home;              // its opening there, while nothing has to give way
        bool isShutOut = false;        // its wall stays shut as long as another one runs across it
        bool hasHole() const;
        Placement carriedBy(const glm::dmat4 &way, const Placement &from) const;
    };
    struct KnownWall {
        WholeWall wall;
        glm::dmat4 toScene;
        int holder;                    // among the changing objects: the wall, or what it is part of; -1 none
        std::vector<WallOpening> free; // those without a door
        glm::dmat4 wayOf(const WallOpening &before, const WholeWall &now, const WallOpening &hole) const;
    };
    struct Changing {
        SceneObject object;
        Placement start;
        Box3 box;
        glm::dmat4 frameToScene;
        WholeWall wall; // that it is
    };
    /// All walls after the change.
    struct Now {
        std::vector<WallFrame> walls; // with the openings that they had before
        std::vector<int> known;       // their numbers before, -1 for a new one
        std::vector<WholeWall> asTheyAre;
        std::vector<bool> haveChanged;
    };
    void cutBehindWalls();
    Now wallsNow() const;
    glm::dmat4 beforeItsNewSize(const KnownWall &known) const;
    std::vector<WallOpening> placesFor(const std::vector<const KnownFitting *> &fittings,
                                       std::vector<WallOpening> homes) const;
    void carryFittings(const Now &now) const;
    void addHung(const HungThing &thing);
    void carryHung(const Now &now) const;
    void openBehind(const KnownWall &known) const;
    bool isReached(const KnownFitting &fitting, const Now &now) const;
    std::vector<KnownFitting> fittingsNow() const;
    std::vector<int> wallsFor(const KnownFitting &fitting, const Now &now, Place place) const;
    std::vector<int> pullInto(const KnownFitting &fitting, const Now &now, const Vec3 &pointed) const;
    std::vector<WallOpening> freeIn(const Now &now, size_t wall) const;
    void fitIn(const KnownFitting &fitting, const Now &now, Place place, const std::optional<Vec3> &pointed) const;
    void stopEdges(const KnownFitting &fitting, const std::vector<int> &walls, const Now &now) const;
    QString openWalls(const Now &now, const std::vector<KnownFitting> &fittings) const;

    std::shared_ptr<const SceneData> m_before;
    std::vector<SceneObject> m_placed; // by the caller
    std::vector<RoomSize> m_rooms;     // among them
    WallThickness m_thickness;
    WallEnds m_ends;
    SlabEdges m_slabs;
    Bystanders m_bystanders;
    std::vector<Changing> m_changing; // with what goes along
    std::vector<KnownWall> m_walls;
    std::vector<KnownFitting> m_fittings;
    std::vector<KnownFitting> m_hung; // pictures and curtains on walls that only follow
    int m_counted = -1;
    bool m_isBegun = false, m_isConcerned = false; // furniture opens no walls
    bool m_wasInBody = false;                      // of a floor plan's wall
    QString m_refusal;
};

/// Where a wall or room with this box would have come without its new size, and takes all that hangs there. That stays
/// unless both ends, or both sides, have gone the same way.
Placement withoutNewSize(const Box3 &box, const Placement &before, const Placement &now);

/// The direction of a wall's length, in degrees about Z, as the part's own placement counts them.
double wallDirection(const WholeWall &wall, const SceneObject &part);
