/*
 * Works out a point of the picture for each corner of a shape's mesh, in the order of the mesh's
 * corners. textureCoordinates calls lay for the general texture and for each face with its own;
 * lay copies coordinates that were brought along, or lets a Mapper project the polygons into the
 * box from targetOf. When a shape has changed, keepPictures compares it with its former state and
 * stores what holds the picture in place: the former target, or coordinates recomputed for a cut
 * surface.
 */
#include "engine/geometry/texturing.h"
#include "engine/geometry/polygons.h"
#include "engine/placement.h"

#include <glm/gtc/constants.hpp>

namespace engine
{

namespace
{
constexpr double Turn = 2 * glm::pi<double>();

/// Puts one texture on polygons whose points are given in the coordinates of the mapping's target.
class Mapper
{
public:
    enum Kind { Solid, Roofing };
    // The low two bits of the method choose the projection, and its size decides whether a and b
    // are tile sizes or repeat counts.
    Mapper(const TextureCoordinates &how, const Box3 &extent, Kind kind)
        : m_how(how), m_method(how.mapping.method & 3), m_realSize(how.mapping.method >= ByRealSize), m_extent(extent),
          m_kind(kind)
    {
        // The two axes across the direction and the direction itself, as a right-handed frame.
        m_along = how.mapping.direction == 1 ? 1 : how.mapping.direction == 2 ? 0 : 2;
        m_middle = (extent.min + extent.max) / 2.0;
        const Vec3 size = extent.max - extent.min;
        // Half the longer side across the axis: an extent of 400 by 200 gives 200, and the picture
        // is laid round a circle of that radius.
        m_radius = std::max(size[(m_along + 1) % 3], size[(m_along + 2) % 3]) / 2;
    }

    // Expects a normal of length 1 and a result as long as the points. Nearly level roof faces are
    // projected flat, since upTheSlope divides by the horizontal part of the normal. Where round
    // refuses, the picture goes straight through along the axis; the sign given there is the one
    // for which flat mirrors nothing.
    void map(std::span<const Vec3> points, const Vec3 &normal, std::span<Vec2> result) const
    {
        if (m_method == BoxMethod && m_kind == Roofing && std::hypot(normal.x, normal.y) > 0.01)
            upTheSlope(points, normal, result);
        else if (m_method == BoxMethod)
            flat(points, nearestAxis(normal), normal, result);
        else if (m_method == 0 || !round(points, normal, result))
            flat(points, m_along, Vec3(m_along == 1 ? -1 : 1), result);
    }

private:
    /// Slopes of exactly 45 degrees go one way, whatever the rounding.
    static int nearestAxis(const Vec3 &normal)
    {
        // The small factors settle ties in favour of Z, then Y: a normal of (0.707, 0.707, 0)
        // counts as Y.
        const Vec3 size = glm::abs(normal) * Vec3(1, 1 + 1e-6, 1 + 2e-6);
        return size.z >= size.y && size.z >= size.x ? 2 : size.y >= size.x ? 1 : 0;
    }

    /// Projects along an axis, upright and readable from the side to which the normal points.
    void flat(std::span<const Vec3> points, int axis, const Vec3 &normal, std::span<Vec2> result) const
    {
        static constexpr int Across[3] = {1, 0, 0}, Up[3] = {2, 2, 1};
        const int across = Across[axis], up = Up[axis];
        const bool back = normal[axis] < 0;
        // Seen from +X, Y runs to the right, and seen from -Y, X does; from the opposite sides
        // they run left and are mirrored. From below it is the upward axis that turns round.
        const bool mirrorAcross = axis == 0 ? back : axis == 1 && !back, mirrorUp = axis == 2 && back;
        const Vec3 size = m_extent.max - m_extent.min;
        for (size_t i = 0; i < points.size(); ++i) {
            const Vec3 from = points[i] - m_extent.min, to = m_extent.max - points[i];
            result[i] = onPicture(mirrorAcross ? to[across] : from[across], mirrorUp ? to[up] : from[up], size[across],
                                  size[up]);
        }
    }

    /// Tiles lie in rows from the eaves to the ridge, whichever way the slope looks. Repeat counts hold for the whole
    /// roof as it is seen from above, or from the side where it is steep.
    void upTheSlope(std::span<const Vec3> points, const Vec3 &normal, std::span<Vec2> result) const
    {
        // This is the sine of the slope's angle. At 30 degrees it is 0.5, so a point 1000 above
        // the bottom lies 2000 up the slope.
        const double rise = std::hypot(normal.x, normal.y); // for each millimetre on the slope
        // `across` runs level along the eaves, `back` level towards the ridge, against the
        // normal's horizontal part.
        const Vec3 across(-normal.y / rise, normal.x / rise, 0), back(-across.y, across.x, 0);
        const Vec3 half = (m_extent.max - m_extent.min) / 2.0;
        // The extent of the box as measured along a slanted direction: each half side counts by
        // its share in that direction.
        const double width = 2 * glm::dot(half, glm::abs(across)), depth = 2 * glm::dot(half, glm::abs(back));
        // A gentle slope stretches the depth in the plan, a steep one the height. At 30 degrees a
        // depth of 4000 becomes 4000 / 0.866, about 4619.
        const double height = nearestAxis(normal) == 2 ? depth / std::abs(normal.z) : 2 * half.z / rise;
        for (size_t i = 0; i < points.size(); ++i)
            result[i] = onPicture(glm::dot(points[i] - m_middle, across) + width / 2,
                                  (points[i].z - m_extent.min.z) / rise, width, height);
    }

    /// Lays the picture round the axis, its middle to the front. False for polygons that the axis pierces or
    /// that lie across it: there the picture would be smeared.
    bool round(std::span<const Vec3> points, const Vec3 &normal, std::span<Vec2> result) const
    {
        // The end faces of a cylinder lie across the axis and have no height to spread the picture
        // over.
        if (m_method == 1 && std::abs(normal[m_along]) > 0.9999)
            return false;
        const int first = (m_along + 1) % 3, second = (m_along + 2) % 3, count = int(points.size());
        // NAN marks corners on the axis, which have no direction of their own until the second
        // loop.
        std::vector<double> turns(count, NAN);
        double last = NAN, start = NAN;
        for (int i = 0; i < count; ++i) {
            const Vec3 p = points[i] - m_middle;
            if (std::hypot(p[first], p[second]) <= 1e-6 * m_radius)
                continue; // on the axis: takes the direction of its neighbours
            // Subtracting a quarter puts the seam at the second axis. With Z along, it lies at +Y,
            // while -Y gets 0.5, the middle of the picture.
            double turn = std::atan2(p[second], p[first]) / Turn - 0.25;
            turn -= std::floor(turn);
            if (std::isnan(last))
                start = turn;
            else
                turn += std::round(last - turn);
            // Each corner is brought within half a turn of the one before, so that a polygon
            // across the seam stays in one piece: after 0.95, a corner at 0.05 becomes 1.05.
            turns[i] = last = turn;
        }
        // A square around the axis, with corners at 0.125, 0.375, 0.625 and 0.875, ends 0.75 from
        // its start and is refused. The same goes for a polygon with all corners on the axis.
        if (std::isnan(last) || std::abs(last - start) > 0.5)
            return false;
        const double height = m_extent.max[m_along] - m_extent.min[m_along];
        for (int i = 0; i < count; ++i) {
            const Vec3 p = points[i] - m_middle;
            double turn = turns[i];
            if (std::isnan(turn)) {
                // The tip of a triangle whose other corners are at 0.2 and 0.3 gets 0.25. With
                // both neighbours on the axis too, the first known direction serves.
                const double before = turns[(i + count - 1) % count], after = turns[(i + 1) % count];
                turn = std::isnan(before) ? after : std::isnan(after) ? before : (before + after) / 2;
                if (std::isnan(turn))
                    turn = start;
            }
            if (m_method == 1)
                result[i] = onPicture(turn * Turn * m_radius, p[m_along] + height / 2, Turn * m_radius, height);
            else {
                // Runs from 0 at the lower pole to 0.5 at the upper one, so the picture's height
                // is half the circumference.
                const double latitude = std::atan2(p[m_along], std::hypot(p[first], p[second])) / Turn + 0.25;
                result[i] =
                    onPicture(turn * Turn * m_radius, latitude * Turn * m_radius, Turn * m_radius, Turn / 2 * m_radius);
            }
        }
        return true;
    }

    /// From millimetres across and up on the surface, which is so wide and high, to a point of the picture.
    Vec2 onPicture(double x, double y, double width, double height) const
    {
        const TextureMapping &mapping = m_how.mapping;
        // Zero and NaN become 1, which keeps the divisions below defined. Negative numbers pass.
        const auto usable = [](double number) { return std::abs(number) > 1e-9 ? number : 1; };
        // For repeat counts, a width of 1000 with a = 4 makes tiles of 250; for real sizes, a is
        // the tile's width itself.
        const double tileWidth = m_realSize ? usable(mapping.a) : usable(width) / usable(mapping.a);
        const double tileHeight = m_realSize ? usable(mapping.b) : usable(height) / usable(mapping.b);
        if (m_realSize) {
            x -= m_how.offset.x;
            y -= m_how.offset.y;
        }
        double u = x / tileWidth, v = y / tileHeight;
        // The second fmod brings negative angles into range: -90 becomes 270.
        if (const double degrees = std::fmod(std::fmod(mapping.rotation, 360) + 360, 360); degrees != 0) {
            // The picture turns about the middle of the first tile, hence the 0.5 added back
            // below.
            x -= tileWidth / 2;
            y -= tileHeight / 2;
            // Turned by a right angle the picture fills the tile, else it keeps its proportions.
            const bool upright = degrees == 90 || degrees == 270;
            const double angle = glm::radians(degrees), c = std::cos(angle), s = std::sin(angle);
            // At 90 degrees on a tile of 200 by 100, u becomes y / 100 and v becomes 1 - x / 200,
            // so the whole picture fits the tile.
            u = (c * x + s * y) / (upright ? tileHeight : tileWidth) + 0.5;
            v = (c * y - s * x) / (upright ? tileWidth : tileHeight) + 0.5;
        }
        if (mapping.reverse & 1)
            u = 1 - u;
        if (mapping.reverse & 2)
            v = 1 - v;
        return {u * m_how.factor.x, v * m_how.factor.y};
    }

    // A reference, so the coordinates must outlive the mapper.
    const TextureCoordinates &m_how;
    const int m_method;
    const bool m_realSize;
    const Box3 m_extent;
    const Kind m_kind;
    // Index of the axis: direction 1 gives Y, 2 gives X, anything else Z.
    int m_along;
    Vec3 m_middle;
    double m_radius;
};

/// The coordinates that a shape's surface and one of its textures bring along, if they fit; else null.
const std::vector<Vec2> *heldCoordinates(const TextureCoordinates &how, const SurfaceMesh &mesh)
{
    if (!how.held)
        return nullptr;
    // Coordinates of the texture itself go before those of the mesh. The returned pointer leads
    // into one of the two and is valid no longer than its owner. A length other than the number of
    // corners means they belong to another surface.
    const std::vector<Vec2> &own = how.own.empty() ? mesh.textureCoordinates : how.own;
    return own.size() == mesh.corners.size() && !own.empty() ? &own : nullptr;
}

Box3 extentOf(const SurfaceMesh &mesh, const glm::dmat4 &matrix, int face)
{
    Box3 box{Vec3(HUGE_VAL), Vec3(-HUGE_VAL)};
    for (int i = 0; i < mesh.polygons(); ++i)
        if (mesh.groups[i] == face)
            for (int corner : mesh.polygon(i)) {
                const Vec3 point = matrix * glm::dvec4(mesh.vertices[corner], 1);
                box.min = glm::min(box.min, point);
                box.max = glm::max(box.max, point);
            }
    // Without a polygon of this face the box is still inside out, and a default one is returned
    // instead.
    return box.min.x <= box.max.x ? box : Box3{};
}

/// Face -1 stands for all faces without a texture of their own.
void lay(const TextureCoordinates &how, const ShapeData &shape, int face, std::vector<Vec2> &result)
{
    const Surface &surface = shape.body->surface();
    const SurfaceMesh &mesh = *surface.mesh;
    const auto concerns = [&](int polygon) {
        if (face >= 0)
            return mesh.groups[polygon] == face;
        // A face may have a look without a texture, for which a negative number stands; it still
        // takes the general one.
        const auto own = shape.faceLooks.find(mesh.groups[polygon]);
        return own == shape.faceLooks.end() || own->second.texture < 0;
    };
    if (const std::vector<Vec2> *held = heldCoordinates(how, mesh)) {
        for (int i = 0; i < mesh.polygons(); ++i)
            if (concerns(i))
                for (int corner = mesh.begin(i); corner < mesh.ends[i]; ++corner)
                    result[corner] = {(*held)[corner].x * how.factor.x, (*held)[corner].y * how.factor.y};
        return;
    }

    const auto &[fromShape, extent] = targetOf(how, shape, face);
    // Mesh points are first stretched to the shape's size and then taken into the target's
    // coordinates, where the extent is measured.
    const glm::dmat4 matrix = fromShape * placementMatrix({.scale = shape.placement.scale});
    const bool roofing = std::holds_alternative<RoofParameter>(shape.body->parameters);
    const Mapper mapper(how, extent, roofing ? Mapper::Roofing : Mapper::Solid);
    const double side = glm::determinant(glm::dmat3(matrix)) < 0 ? -1 : 1; // a mirrored polygon runs the other way
    std::vector<Vec3> points;
    std::vector<int> order;
    for (int i = 0; i < mesh.polygons(); ++i) {
        if (!concerns(i))
            continue;
        points.clear();
        for (int corner : mesh.polygon(i))
            points.push_back(matrix * glm::dvec4(mesh.vertices[corner], 1));
        // areaVector reads points through indices, so this list simply counts 0, 1, 2 and grows to
        // the largest polygon met.
        while (order.size() < points.size())
            order.push_back(int(order.size()));
        const Vec3 normal = side * areaVector(points, {order.data(), points.size()});
        const double length = glm::length(normal);
        // A polygon without area has no direction; dividing by its length would spread NaN into
        // the coordinates.
        mapper.map(points, length > 0 ? normal / length : Vec3(0, 0, 1),
                   {result.data() + mesh.begin(i), points.size()});
    }
}
} // namespace

std::vector<Vec2> textureCoordinates(const ShapeData &shape)
{
    static const TextureCoordinates usual;
    std::vector<Vec2> result(shape.body->surface().mesh->corners.size());
    // This pass skips the faces with a texture of their own, which the loop below fills in.
    lay(shape.texture.coordinates ? *shape.texture.coordinates : usual, shape, -1, result);
    for (const auto &[face, look] : shape.faceLooks)
        if (look.texture >= 0)
            lay(look.coordinates ? *look.coordinates : usual, shape, face, result);
    return result;
}

PartTarget targetOf(const TextureCoordinates &how, const ShapeData &shape, int face)
{
    // A stored target wins over anything measured from the shape, which is how keepPictures holds
    // a picture in place.
    if (how.part)
        return *how.part;
    const glm::dmat4 fromShape = placementMatrix({.scale = how.stretch});
    const Vec3 size = shape.placement.scale * how.stretch;
    // For a roof's general texture, face -1 becomes 0, so the extent is that of face 0 alone.
    if (face >= 0 || std::holds_alternative<RoofParameter>(shape.body->parameters)) // tiles begin above the eaves
        return {fromShape, extentOf(*shape.body->surface().mesh, placementMatrix({.scale = size}), std::max(face, 0))};
    // A negative scale swaps the bounds: -0.5 to 0.5 times -200 gives 100 to -100, so they are
    // sorted again.
    const Vec3 a = shape.body->surface().box.min * size, b = shape.body->surface().box.max * size;
    return {fromShape, {glm::min(a, b), glm::max(a, b)}};
}

/// The coordinates of a surface that was cut, from those that its corners had: on a flat face three of them tell the
/// rest. Empty where there was no such face.
static std::vector<Vec2> heldAfterCut(const ShapeData &shape, const ShapeData &before, const std::vector<Vec2> &held)
{
    struct Face {
        Vec3 normal, origin, u, v; // the picture's coordinates grow along the latter two
        Vec2 start;
    };
    const SurfaceMesh &old = *before.body->surface().mesh, &now = *shape.body->surface().mesh;
    std::vector<Face> faces;
    for (int i = 0; i < old.polygons(); ++i) {
        const std::span<const int> polygon = old.polygon(i);
        const Vec3 area = areaVector(old.vertices, polygon), origin = old.vertices[polygon[0]];
        for (size_t b = 1, c = 2; c < polygon.size(); ++b, ++c) {
            const Vec3 toB = old.vertices[polygon[b]] - origin, toC = old.vertices[polygon[c]] - origin;
            const Vec3 across = glm::cross(toB, toC);
            const double size = glm::dot(across, across);
            // Skips three corners that lie almost in a line, where the division below would
            // magnify rounding errors; the next pair is tried.
            if (size < 1e-6 * glm::dot(area, area) || size == 0)
                continue;
            const Vec2 &start = held[old.begin(i)], &atB = held[old.begin(i) + b], &atC = held[old.begin(i) + c];
            // alongB gives 1 along toB and 0 along toC, and alongC the reverse. For toB = (2, 0,
            // 0) and toC = (0, 4, 0), alongB is (0.5, 0, 0). Weighted with the differences in the
            // picture, they form its gradients u and v.
            const Vec3 alongB = glm::cross(toC, across) / size, alongC = glm::cross(across, toB) / size;
            faces.push_back({glm::normalize(area), origin, alongB * (atB.x - start.x) + alongC * (atC.x - start.x),
                             alongB * (atB.y - start.y) + alongC * (atC.y - start.y), start});
            break;
        }
    }
    // Leads from the new mesh through the surrounding space into the old mesh's frame, where the
    // faces were recorded.
    const glm::dmat4 toBefore = glm::inverse(placementMatrix(before.placement)) * placementMatrix(shape.placement);
    std::vector<Vec3> places;
    for (const Vec3 &vertex : now.vertices)
        places.push_back(transformed(toBefore, vertex));
    std::vector<Vec2> result;
    for (int i = 0; i < now.polygons(); ++i) {
        const std::span<const int> polygon = now.polygon(i);
        const Vec3 normal = glm::normalize(areaVector(places, polygon));
        const auto face =
            std::ranges::max_element(faces, {}, [&](const Face &one) { return glm::dot(one.normal, normal); });
        // Allows about 2.6 degrees between the normals. The negated comparison also catches NaN
        // from a polygon without area. One polygon without a match empties the whole result.
        if (face == faces.end() || !(glm::dot(face->normal, normal) > 0.999))
            return {};
        for (const int corner : polygon) {
            const Vec3 way = places[corner] - face->origin;
            result.push_back({face->start.x + glm::dot(way, face->u), face->start.y + glm::dot(way, face->v)});
        }
    }
    return result;
}

void keepPictures(ShapeData &shape, const ShapeData &before)
{
    // The shape's movement, expressed along its own axes as they were before: the transpose of a
    // rotation is its inverse.
    const Vec3 way = glm::transpose(rotationMatrix(before.placement.rotation)) *
                     (shape.placement.position - before.placement.position);
    const auto isNear = [](const Vec3 &a, const Vec3 &b) { return glm::distance(a, b) < 1e-3; };
    const auto keep = [&](TextureUse &use, int face) {
        // Without coordinates of its own the texture follows the shape by the usual mapping.
        if (!use.coordinates)
            return;
        if (use.coordinates->held) {
            const std::vector<Vec2> *held = heldCoordinates(*use.coordinates, *before.body->surface().mesh);
            if (held && shape.body != before.body) {
                // Works on a copy and replaces the pointer, so that other holders of the same
                // coordinates keep theirs unchanged.
                auto how = std::make_shared<TextureCoordinates>(*use.coordinates);
                how->own = heldAfterCut(shape, before, *held);
                use.coordinates = std::move(how);
            }
            return;
        }
        PartTarget target = targetOf(*use.coordinates, before, face);
        // A point p of the moved shape was at p + way in the former one's coordinates, so the
        // shift is applied before the old matrix.
        target.fromShape *= placementMatrix({.position = way});
        auto how = std::make_shared<TextureCoordinates>(*use.coordinates);
        // With the stored target removed, targetOf tells where the picture would lie on the
        // changed shape by itself. A target is kept just where that differs by 1e-3 or more;
        // otherwise the texture goes on following the shape.
        how->part.reset();
        const PartTarget own = targetOf(*how, shape, face);
        if (!isNear(own.extent.min, target.extent.min) || !isNear(own.extent.max, target.extent.max) ||
            !isNear(Vec3(own.fromShape[3]), Vec3(target.fromShape[3])))
            how->part = target;
        use.coordinates = std::move(how);
    };
    keep(shape.texture, -1);
    for (auto &[face, use] : shape.faceLooks)
        keep(use, face);
}

bool holdsCoordinates(const ShapeData &shape)
{
    // Looks at the general texture alone, not at those of single faces.
    return shape.texture.coordinates && heldCoordinates(*shape.texture.coordinates, *shape.body->surface().mesh);
}

} // namespace engine
