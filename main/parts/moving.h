#pragma once
// Moving, turning and sizing the selection. Every step counts from where the objects stood at the start, so rounding
// never adds up.

#include "engine/scene.h"
#include "main/core/coordinates.h"
#include "main/parts/company.h"
#include "main/parts/footing.h"
#include "main/parts/placing.h"
#include "main/parts/storeyheight.h"
#include "main/parts/wallopenings.h"
#include "main/parts/wayback.h"

#include <span>

/// The selected objects that are not locked, from the start of a move on, with all that stands on or in them.
class Movement
{
public:
    Movement();
    bool isEmpty() const { return m_objects.empty(); }
    std::span<const SceneObject> objects() const { return m_objects; }

    /// Opens a step of undo, unless the open record of a dialog takes the change.
    void begin(const QString &caption);
    /// Before the mouse drags them freely: a wall draws a single door or window in. `cover` is that of the grip.
    void letWallsPull(const Vec3 &grabbed, double cover = 0);
    void commit();
    void cancel();

    /// The way, in the coordinates of the panes, changed so that the first object lands on the grid.
    Vec3 snapped(const Vec3 &way) const;
    void shift(const Vec3 &way) const;
    /// Over the plan: parts that stood on something or hung from a ceiling do so there too. While gravity is on,
    /// what nothing holds there comes down to what is below.
    /// The mouse tells where it points, and a door or window comes into the room there.
    void shiftOverFloor(const Vec3 &way, const std::optional<Vec3> &pointed = {}) const;
    /// Whether the mouse takes them to what one points at, and not over a plane: furniture, lamps and pictures.
    bool goWherePointed() const;
    /// There, as if the thing that was grabbed were dropped. The others keep their places beside it.
    void shiftTo(const PaneSpot &spot) const;
    /// Why a door or window gets no hole where it is now; else empty.
    const QString &refusal() const { return m_walls.refusal(); }
    /// About one of the first object's own axes, through the middle of its body.
    void turn(int axis, double degrees) const;
    /// The side that the handle's number names comes to the target, unless only a longer path could bring it there.
    void resize(int handle, const Vec3 &target) const;
    /// The first object is a sweep body whose path was put somewhere: its sizes are those of its section.
    bool resizesSection() const;

    /// How far the objects can go along an axis of the panes until they touch something; nothing when all is free.
    std::optional<double> freeWay(int axis, int sign) const;
    Box3 viewBox() const;

private:
    bool isFartherFrom(const glm::dvec2 &place) const;
    void place(const Vec3 &way) const;
    double liftOf(size_t object, const Vec3 &way) const;
    void placeOne(size_t object, const Vec3 &way) const;
    void fall() const;
    void placed(const std::optional<Vec3> &pointed = {}) const;
    Placement real(const Placement &ofFirst) const;
    Vec3 sectionSize(int handle, const Vec3 &axis, const Vec3 &target) const;

    std::vector<SceneObject> m_objects;
    std::vector<Placement> m_start;
    Vec3 m_snapping{}; // to the grid: the place of the first one
    size_t m_own = 0;  // so many are selected, the others go along
    Vec3 m_middle{};   // of the first one
    bool m_turnsFreely = false;
    mutable std::optional<PutPlace> m_put; // where the first one stood before it was turned,
    mutable bool m_isAside = false;        // and whether walls have led it from there
    Company m_company;
    std::vector<StoreyHeight> m_storeys;
    mutable WallOpenings m_walls; // they follow the scene
    Footing m_footing;
    WayBack m_wayBack;
    mutable std::vector<Placement> m_meant; // for those that are selected
    WallOpenings::Place m_place = WallOpenings::Kept;
    std::optional<Vec3> m_grabbed; // by the mouse, where they were at the start
    size_t m_inHand = 0;           // the one that was grabbed
    std::optional<Grip> m_grip;    // of a thing
    bool m_ownRecord = false;
};

/// After things were placed: what they hold, the storeys and walls go along, and the windows show it.
void letFollow(const Company &company, const std::vector<StoreyHeight> &storeys, WallOpenings &walls,
               WallOpenings::Place place, const std::optional<Vec3> &pointed = {});
/// The angles of a placement after a turn about one of its own axes.
Vec3 turnedAngles(const Vec3 &rotation, int axis, double degrees);
/// The real placement with other angles, and the object's own point where it was.
Placement turnedAbout(const Vec3 &point, const Placement &placement, const Vec3 &rotation);
/// The placement after what it places has been changed as a whole, all in the coordinates of one part. Values that the
/// change leaves alone stay to the last digit.
Placement carried(const Placement &start, const glm::dmat4 &change);
/// A placement of that kind. Its scale is for the whole object, where another size would leave a sweep's path.
void placeScaled(const SceneObject &object, const Placement &to);
