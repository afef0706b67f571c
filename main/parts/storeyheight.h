#pragma once
// A storey that goes up or down, or whose walls get another height, takes the house along: all that it bears goes with
// it, and what reaches up to it still does. Its top goes along, and its foot stays where something holds it. So walls,
// stairs and columns are stretched, while ceilings, beams and hanging walls go along as they are, with their lamps.
// Nothing else decides, so the way back is the way there.
//
// What stands under a lower roof stays as it is, and there the storey's own walls reach down, so that no hole opens.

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

    /// That of its walls; 0 where it has none, like a roof.
    double height() const { return m_height + m_growth; }
    /// They get it with the next step.
    void setHeight(double height) const { m_growth = height - m_height; }
    void restoreHeight() const { m_growth = 0; }
    double growth() const { return m_growth; }

private:
    /// What an end of a body goes with.
    enum With {
        Nothing = 0,
        Foot = 1,  // of the storey
        Joint = 2, // the same, but not where the storey leaves room for another one below it
        Top = 4    // of the storey's walls
    };
    struct Body {
        SceneObject object;
        Placement start;
        Box3 box; // in the panes
        int foot = Nothing, top = Nothing;
        bool isCarried = false;    // by its part, with the storey's foot
        int below = Nothing;       // what may come down on it
        double room = 0;           // until then
        bool isHung = false;       // and goes down as it is, then
        double highest = HUGE_VAL; // of the storey's own walls: where the foot would leave what stays
        bool isWall() const;
        bool stays() const { return top == Nothing; }
        bool takesThings() const;
    };
    explicit StoreyHeight(const SceneObject &storey);
    bool isInStorey(int part) const;
    bool standsOnBuilding() const;
    void list(int part, bool isCarried);
    std::vector<Body> others() const;
    void addRoof();
    void addAbove();
    void leaveTo(const std::vector<SceneObject> &above);
    void join(With with, double height, const Box3 &around, std::vector<SceneObject> above);
    bool bearsOthers(const Body &body) const;
    void keepBelow(With with, double height, const Box3 &around);
    bool isHeldBelow(const Body &body) const;
    void letWallsReachDown();
    void joinTop();
    double way(int with) const;
    void place(const Body &body) const;
    Box3 builtBoxOf(const SceneObject &object) const;

    SceneObject m_storey;
    std::vector<int> m_layers; // it and, in a ready house, the rooms and the outer walls around it
    Box3 m_box;
    double m_base = 0, m_level = 0, m_height = 0; // m_level: on which its walls stand
    std::vector<Body> m_above, m_bodies;          // what goes as it is, and what may be stretched
    std::vector<Body> m_hung;                     // lamps below the floors of what goes
    Company m_things;                             // there
    mutable double m_rise = 0, m_growth = 0;
    mutable bool m_isChanged = false;
};
