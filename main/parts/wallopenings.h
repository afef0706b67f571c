#pragma once
// A door or window that is moved into a wall turns with it and cuts its opening, and the wall that it leaves closes
// again. In the wall-opening mode every part does so; outside it, those that sit in an opening of their own size.

#include "engine/walls.h"
#include "main/core/sceneobject.h"

#include <optional>

extern bool g_OpenWindowMode;

class WallOpenings
{
public:
    /// For a part before it moves.
    explicit WallOpenings(const SceneObject &moving);
    /// For a part that is new in the scene, and has no opening yet wherever it stands.
    WallOpenings(const SceneObject &arriving, bool cuts) : m_part(arriving), m_cuts(cuts) {}

    bool cuts() const { return m_cuts; }
    /// Closes the part's own openings.
    void close();
    /// Something else has moved the part, and perhaps its openings with it.
    void noteMove();
    /// After each step of the move. Where another opening is in the way, that one stays and the status bar says so.
    void AdjustWallShapesForPart();
    bool isBlocked() const { return m_blocked; }

private:
    SceneObject m_part;
    bool m_cuts;
    bool m_blocked = false;
    std::optional<std::array<Vec3, 8>> m_cutAt; // the part's corners where its openings are
};

/// The other way round: the doors and windows that sit in the openings of walls go where their openings go.
class WallFittings
{
public:
    WallFittings() = default;
    /// Before the objects change. Only wall shapes count, and no part that is among the objects itself.
    explicit WallFittings(const std::vector<SceneObject> &changing);

    /// After a wall was lengthened or raised: its fitted openings get back their place and size, while there is room.
    void keepOpenings() const;
    /// After each step. A part whose opening is gone stays.
    void follow() const;

private:
    struct Fitting {
        SceneObject part;
        Placement start;
        int opening;
    };
    struct FittedWall {
        WholeWall start;
        std::vector<Fitting> fittings;
    };
    std::vector<FittedWall> m_walls;
};

/// The direction of a wall's length, in degrees about Z, as the part's own placement counts them.
double wallDirection(const WholeWall &wall, const SceneObject &part);
