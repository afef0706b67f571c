#pragma once
// The visible lines of a set of faces in one view, as true segments. It knows no scene and needs no window:
//
//     const auto object = Qwi_CreateHLEObjectEx();
//     Qwi_AddFacesEx(*object, faces);
//     Qwi_SetView(*object, eye, direction, up, 0);
//     Qwi_ComputeLines(*object, 0, lines);

#include "engine/basics.h"

#include <QtGlobal>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <vector>

namespace engine
{
struct Surface;
}

enum HleFaceFlag {
    HleSmooth = 2,     ///< only outlines and open borders are drawn
    HleSeeThrough = 4, ///< hides nothing
};
enum HleComputeFlag { HleUpright = 0x40 }; ///< upright edges stay upright in a perspective
enum HleResult { HleDone = 0, HleFailed = -1, HleCancelled = -4 };

/// Loose polygons.
struct HleFaces {
    std::span<const Vec3> corners;   ///< in mm, face after face
    std::span<const int> sizes;      ///< corners of each face
    std::span<const quint8> edges{}; ///< for each corner: 0 the edge to the next one is an inner edge; empty: none is
    int flags = 0;
    int material = 0; ///< equal numbers: the same picture or colour
};

/// A surface of the engine where it stands. It is shared, not copied.
struct HleShape {
    struct Look {
        int material = 0;
        bool seeThrough = false;
        bool absent = false; ///< neither drawn nor hiding
    };
    std::shared_ptr<const engine::Surface> surface;
    glm::dmat4 toScene{1.0};
    bool smooth = false; ///< for a surface without normals; normals tell by themselves where it is round
    bool allEdgesReal = false;
    Look look{};
    std::map<int, Look> faceLooks{}; ///< by face number, of those that differ
};

/// a x + b y + c z + d = 0; the normal points to the side that stays.
struct HlePlane {
    double a, b, c, d;
};
struct HleLine {
    double x1, y1, x2, y2;
    bool operator==(const HleLine &) const = default;
};
/// False stops the computation.
using HleProgress = std::function<bool(int done, int total)>;

struct HleView {
    Vec3 eye{0, 0, 0}, direction{0, 1, 0}, up{0, 0, 1};
    double angle = 0;
    double halfWidth = 1, halfHeight = 1, nearDistance = 0, farDistance = 0;
    std::vector<HlePlane> planes{};
};
/// One computation.
struct HleObject {
    HleProgress progress;
    std::vector<HleShape> shapes;
    HleView view;
};

/// `progress` is called on the thread that computes, at the start and then some thirty times a second.
std::unique_ptr<HleObject> Qwi_CreateHLEObjectEx(HleProgress progress = {});
/// Faces count from both sides. Those without area or with numbers that are not finite are left out.
void Qwi_AddFacesEx(HleObject &object, const HleFaces &faces);
void Qwi_AddShape(HleObject &object, HleShape shape);
/// Drawing x runs along direction × up. `angle` is the full angle across the width in degrees, 0 a parallel view.
void Qwi_SetView(HleObject &object, const Vec3 &eye, const Vec3 &direction, const Vec3 &up, double angle);
/// A parallel view comes out in mm around the eye. In a perspective half the angle lies at ± `halfWidth`; its lines
/// end there, and four times as far up and down. Distances of 0, and a far one not beyond the near one, are no limits.
void Qwi_SetViewPort(HleObject &object, double halfWidth, double halfHeight, double nearDistance, double farDistance);
/// The cuts draw no lines.
void Qwi_SetClipPlane(HleObject &object, std::span<const HlePlane> planes);
HleResult Qwi_ComputeLines(HleObject &object, int flags, std::vector<HleLine> &lines);
