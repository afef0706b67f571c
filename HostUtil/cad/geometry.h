#pragma once
// Points, transforms and boxes of CAD drawings. `a * b` applies b first; the translation is `m[3]`.

#include <algorithm>
#include <glm/glm.hpp>
#include <glm/gtc/matrix_transform.hpp>
#include <numbers>

using CVector = glm::dvec3;
using CMatrix = glm::dmat4;

namespace CMath
{
inline constexpr double PI = std::numbers::pi;
inline constexpr double EPSILON = 0.00001;
constexpr double DegToRad(double degrees) { return degrees / 180 * PI; }
constexpr double RadToDeg(double radians) { return radians / PI * 180; }
} // namespace CMath

/// A box given by two opposite corners, in any order.
struct CDoubleRect {
    CVector m_corner1{0}, m_corner2{0};

    CVector GetMin() const { return glm::min(m_corner1, m_corner2); }
    CVector GetMax() const { return glm::max(m_corner1, m_corner2); }
    CVector GetSize() const { return glm::abs(m_corner1 - m_corner2); }
    void AddPoint(const CVector &point) { *this = {glm::min(GetMin(), point), glm::max(GetMax(), point)}; }
};

namespace cad
{

inline bool nearlyEqual(const CVector &a, const CVector &b)
{
    return glm::all(glm::lessThan(glm::abs(a - b), CVector(CMath::EPSILON)));
}

inline CVector transformed(const CMatrix &matrix, const CVector &point) { return matrix * glm::dvec4(point, 1); }
inline CMatrix translation(const CVector &by) { return glm::translate(CMatrix(1), by); }
inline CMatrix scaling(const CVector &factors) { return glm::scale(CMatrix(1), factors); }
/// Anticlockwise about Z.
inline CMatrix rotation(double degrees) { return glm::rotate(CMatrix(1), CMath::DegToRad(degrees), CVector(0, 0, 1)); }
inline CMatrix about(const CVector &centre, const CMatrix &matrix)
{
    return translation(centre) * matrix * translation(-centre);
}

inline bool onlyTranslates(const CMatrix &m)
{
    return nearlyEqual(m[0], {1, 0, 0}) && nearlyEqual(m[1], {0, 1, 0}) && nearlyEqual(m[2], {0, 0, 1});
}

/// Toward zero, and defined for every number that a file can hold.
inline int truncated(double value) { return value == value ? int(std::clamp(value, -2e9, 2e9)) : 0; }

} // namespace cad
