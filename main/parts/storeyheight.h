#pragma once
// A storey that goes up or down takes the house along: walls, stairs and columns reach up to it as they did before,
// ceilings and lamps hang below it as they did, and all that it bears goes with it. What stands under a lower roof
// stays as it is, and there the storey's own walls reach down, so that no hole opens.

#include "main/parts/company.h"

#include <vector>

class StoreyHeight
{
public:
    /// Of the layers among these, before they move.
    static std::vector<StoreyHeight> of(const std::vector<SceneObject> &moving);
    /// After each step of the move, before the doors find their walls.
    void follow() const;
    /// Before the storey is deleted: what it bore comes down to its place, unless other walls bear it, too.
    void letDown() const;

private:
    struct Follower {
        SceneObject object;
        Placement start;
        Vec3 place; // in the panes, like the box
        Box3 box;
    };
    explicit StoreyHeight(const SceneObject &storey);
    static Follower followerOf(const SceneObject &object);
    void sortBelow(int part, const Box3 &storey);
    void addBelow(const SceneObject &object, const Box3 &storey);
    void leaveBodiesOfOthers(const Box3 &storey);
    void addHanging();
    void addAbove();
    bool isBorne(const Box3 &object, const std::vector<Box3> &walls) const;
    void raise(const Follower &follower, double rise) const;
    void stretch(const Follower &follower, double rise) const;
    struct Hanging {
        Follower wall;
        double foot;    // without what stays
        double highest; // for the foot, not to leave what stays
    };
    void reachDown(const Hanging &hanging, double rise) const;

    SceneObject m_storey;
    double m_base = 0, m_underside = 0;
    std::vector<Follower> m_above;
    Company m_things;                                     // there
    std::vector<Follower> m_bearing, m_ceilings, m_lamps; // below it
    std::vector<Box3> m_staying;                          // of the building: other walls, and roofs on them
    std::vector<Hanging> m_hanging;                       // walls of the storey that stand beside or on those
    mutable double m_rise = 0;
};
