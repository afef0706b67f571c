#pragma once
// A door or window that comes to a wall turns with it and cuts its opening, and the wall that it leaves closes again.
// In the wall-opening mode every part does so; outside it, also those that sit in an opening of their own size.

#include "engine/walls.h"
#include "main/core/sceneobject.h"

#include <optional>

class WallFrame;

extern bool g_OpenWindowMode;

class WallOpenings
{
public:
    /// For a part before it moves.
    explicit WallOpenings(const SceneObject &moving);
    /// For a part that is new in the scene, and has no opening yet wherever it stands.
    WallOpenings(const SceneObject &arriving, bool cuts) : m_part(arriving), m_cuts(cuts) {}

    bool cuts() const { return m_cuts; }
    /// The wall holds it at its height, wherever it goes.
    bool isHeld() const { return g_OpenWindowMode || m_held; }
    /// Closes the part's own openings. A free one that it had taken is there again.
    void close();
    /// Something else has moved the part, and perhaps its openings with it.
    void noteMove();

    enum Place { Pulled, Near, Exact };
    /// After each step of the move. An opening without a door becomes the part's, which goes to the middle of it unless
    /// its place was typed. A wall pulls what the mouse drags, for walls seldom stand on the grid. Where another door
    /// or window is in the way, that one stays and the status bar says so.
    void AdjustWallShapesForPart(Place place = Near);
    bool isBlocked() const { return m_blocked; }

private:
    struct CutWall {
        int part;
        Placement placement;
        std::vector<WallOpening> taken; // in place of which the part has its own
    };
    void settleIn(const WallFrame &wall, const std::vector<WallOpening> &free, Place place);

    SceneObject m_part;
    bool m_cuts;
    bool m_held = false;
    double m_depth = 0.5; // in the wall's thickness
    bool m_blocked = false;
    std::optional<std::array<Vec3, 8>> m_cutAt; // the part's corners where its openings are
    std::vector<CutWall> m_cutWalls;
};

/// For those that move together. Walls that come along keep their openings, and their numbers.
std::vector<WallOpenings> openingsOf(const std::vector<SceneObject> &moving);
void adjustWalls(std::vector<WallOpenings> &openings, WallOpenings::Place place = WallOpenings::Near);

/// The other way round: the doors and windows in the walls that change go where their openings go.
class WallFittings
{
public:
    WallFittings() = default;
    /// Before the objects change: walls, or parts with walls. None of the objects itself is moved.
    explicit WallFittings(const std::vector<SceneObject> &changing);

    /// After each step of a move, a turn or a new size. They keep their size, and along the wall their place, while
    /// there is room.
    void follow() const;
    /// After openings were typed: their doors and windows take the new size too. One whose opening is gone stays.
    void followOpenings() const;
    /// As all was before.
    void putBack() const;

private:
    struct Fitting {
        SceneObject part;
        Placement start;
        glm::dmat4 frameToScene;
        int opening; // of the wall, -1 where none could be cut
        WallOpening hole;
    };
    struct FittedWall {
        WholeWall start;
        glm::dmat4 toScene;
        std::vector<Fitting> fittings;
    };
    static void place(const FittedWall &wall, const Fitting &fitting, const WholeWall &now, const WallOpening &hole);

    std::vector<FittedWall> m_walls;
};

/// Whether a wall or room with this box has only become larger or smaller at one side, or at two that meet: then its
/// doors and windows stay.
bool staysAtOneSide(const Box3 &box, const Placement &before, const Placement &now);

/// An opening of a wall that passes from one matrix to another: in the same size and at the same place along the wall,
/// while there is room. A wall that stays as long and high takes it along.
WallOpening keptOpening(const Box3 &box, const glm::dmat4 &before, const glm::dmat4 &now, const WallOpening &hole);

/// When walls have come to where doors and windows stood, these get their openings.
void fitInto(const std::vector<WholeWall> &walls);

/// The direction of a wall's length, in degrees about Z, as the part's own placement counts them.
double wallDirection(const WholeWall &wall, const SceneObject &part);
