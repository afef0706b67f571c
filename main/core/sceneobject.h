#pragma once
// A part or a single shape: what the user can select, move, copy and delete. Commands treat the two alike.

#include "engine/basics.h"
#include "engine/heldshape.h"

#include <QString>
#include <array>

/// Axis masks of the handles that move, turn and size.
using HandleSwitches = std::array<int, 3>;

struct SceneObject {
    int part = -1;
    int model = -1;
    HeldShape shape; // it may be kept while others come and go

    static SceneObject Part(int part) { return {part, -1, {}}; }
    static SceneObject Shape(int model, int shape) { return {-1, model, {model, shape}}; }
    bool operator==(const SceneObject &) const = default;
    /// Also when it has gone.
    bool isShape() const { return !shape.isNone(); }
    bool exists() const;

    QString name() const;
    Placement placement() const;
    void setPlacement(const Placement &placement) const;
    /// By a way in the coordinates of the panes.
    void shift(const Vec3 &way) const;
    /// The same in real millimetres, whatever size the parts around it have: for all that the user reads and types.
    Placement realPlacement() const;
    Placement fromReal(const Placement &placement) const;
    /// What the user reads as its position when it is placed so.
    Vec3 positionAt(const Placement &placement) const;
    /// Around its content, before its placement.
    Box3 ownBox() const;
    HandleSwitches handles() const;
    bool isLocked() const { return handles() == HandleSwitches{0, 0, 0}; }
    void setLocked(bool locked) const;

    /// The part in whose coordinates its placement is given.
    int frame() const;
    /// Between those coordinates and the ones of the panes.
    Vec3 toView(Vec3 point) const;
    Vec3 fromView(Vec3 point) const;
    /// The corners of its box in the coordinates of the panes; bit 0, 1, 2 of the number: the upper X, Y, Z.
    std::array<Vec3, 8> corners() const;
    Box3 viewBox() const;
};

/// Whether the part is `top` or lies below it.
bool isPartWithin(int part, int top);
