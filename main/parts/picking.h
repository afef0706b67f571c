#pragma once
// What lies under the mouse, and what lies in the way of things that move.

#include "engine/views.h"
#include "main/core/sceneobject.h"

#include <QPointF>
#include <optional>
#include <span>
#include <vector>

struct ObjectHit {
    SceneObject object;
    Vec3 point; // in the coordinates of the panes
};

namespace RX_SELECT
{
/// What lies there, first what is meant. The plan shows what roofs and lamps cover.
std::vector<PickHit> HitsAt(int pane, QPointF position);
/// What a click there can select, the nearest first. A piece of a placed part stands for the whole part; the shapes
/// of the level and of its storeys count one by one. Storeys and houses as a whole are chosen in the parts tree.
std::vector<ObjectHit> SelectAt(int pane, QPointF position);
/// One of these objects there or within a few pixels, whatever lies in front of it.
std::optional<ObjectHit> FindNear(int pane, QPointF position, std::span<const SceneObject> objects);

/// The tab with which a click there takes what is seen, if the chosen one keeps it out of reach; else empty.
QString TabToSelect(int pane, QPointF position);

/// Walls, floors and drawn shapes, unlike furniture.
bool IsOfBuilding(const PickHit &hit);

/// How far the ray goes until it meets something that belongs to none of these objects: also a wall that the panes
/// leave out, but no hidden part.
std::optional<double> FreeWay(const Ray &ray, std::span<const SceneObject> without);
} // namespace RX_SELECT
