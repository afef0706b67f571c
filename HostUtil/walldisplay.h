#pragma once
// Display attributes of shapes: bits of their option word, whose top byte names the groups that a pane can leave out.
// Walls that the floor plan has built carry data by which they, their windows and their doors step out of the way.

#include "engine/basics.h"

#include <QtGlobal>
#include <array>
#include <functional>
#include <optional>
#include <vector>

enum class BitOperation { Assign = 1, Set = 2, Clear = 3, Keep = 4, Toggle = 5 };
/// Changes the bits of the mask in one shape of the part, or with -1 in all; gives the number of shapes concerned.
int SetShapeAttributes(int part, int shape, quint32 value, BitOperation operation, quint32 mask, bool below);
/// Sets or clears the groups of the value's top byte.
void SetDispAttrToShapes(int part, quint32 value, bool set, bool below);

enum WallFlags : quint32 {
    FacingWalls = 1, // outer walls that stand between the eye and their room
    InnerWalls = 2,  // all that aren't outer ones
    OuterWalls = 4,
    WithOpenings = 0x10000, // the parts that a wall names follow it, and with them all that share their models
    NoWalls = 0x80000000,
};
/// Puts the walls below the root that the flags name into the groups of the value, and takes the others out.
/// `view` is a registered viewpoint, or -1 for the current one. Gives the parts that the marked walls name.
std::vector<int> SetDispAttrToWalls(int root, int view, quint32 value, quint32 flags);

struct DiruvaShapeInfo {
    std::array<qint32, 6> values{};
    int region() const { return values[2]; } // negative: outside
    int element() const { return values[3]; }
};
/// Nothing for a shape that doesn't come from the floor plan.
std::optional<DiruvaShapeInfo> HUTIL_GetDiruvaShapeInfo(int model, int shape);

/// Visits the root and all parts below it, parents first, with the matrix into the coordinates of the root's level.
void forEachPart(int root, const std::function<void(int part, const glm::dmat4 &toRoot)> &visit);
