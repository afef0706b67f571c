#pragma once
// The space in which lines are hidden: millimetres from the eye, x to the right, y up, z away. Parallel views and
// perspectives differ only here.

#include "HostUtil/wire/hiddenline/hiddenline.h"

#include <algorithm>

namespace hle
{

struct Segment {
    Vec3 from, to;
    Vec3 at(double share) const { return from + (to - from) * share; }
};

/// A piece of a segment, in shares of its length.
struct Span {
    double from = 0, to = 1;

    double length() const { return to - from; }
    bool isEmpty() const { return !(from < to); }
    /// Keeps the piece in which a linear function, given at both ends of the segment, is not negative.
    void keep(double atStart, double atEnd)
    {
        if (atStart < 0 && atEnd < 0)
            to = -1;
        else if (atStart < 0)
            from = std::max(from, atStart / (atStart - atEnd));
        else if (atEnd < 0)
            to = std::min(to, atStart / (atStart - atEnd));
    }
};

inline double height(const glm::dvec4 &plane, const Vec3 &point) { return glm::dot(Vec3(plane), point) + plane.w; }

class EyeSpace
{
public:
    EyeSpace(const HleView &view, bool upright);
    /// False for a view without a direction, and the like.
    bool isSound() const;

    const glm::dmat4 &fromScene() const { return m_fromScene; }
    /// What is drawn lies on the positive side of all of them.
    const std::vector<glm::dvec4> &limits() const { return m_limits; }

    /// The direction in which the eye looks at the point; no unit vector.
    Vec3 sight(const Vec3 &point) const { return m_parallel ? Vec3(0, 0, 1) : point; }
    /// Millimetres at the point for one unit of `place`.
    double spread(const Vec3 &point) const { return m_parallel ? 1 : point.z; }
    /// Equal for all points on one line of sight.
    glm::dvec2 place(const Vec3 &point) const { return glm::dvec2(point) / spread(point); }
    /// The place, and a depth in units of the same size.
    Vec3 placeAndDepth(const Vec3 &point) const { return m_parallel ? point : Vec3(place(point), std::log(point.z)); }

    HleLine drawn(const Segment &segment) const;

private:
    const bool m_parallel;
    glm::dmat4 m_fromScene{1.0};
    glm::dmat3x2 m_toDrawing{1.0}; // from a place
    std::vector<glm::dvec4> m_limits;
};

} // namespace hle
