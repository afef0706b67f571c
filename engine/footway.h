#pragma once
// How far one comes on foot, asked before anybody sets out.

#include "engine/basics.h"

/// Where an eye ends that is carried straight to a place until something stops it. Nobody moves.
Vec3 Qmi_WayOnFoot(const Vec3 &from, const Vec3 &to);
