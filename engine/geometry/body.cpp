#include "engine/geometry/polygons.h"
#include "engine/geometry/surfaces.h"
#include "engine/geometry/welding.h"

ShapeBody::ShapeBody(ShapeKind kind, ShapeParameters parameters, Vec3 size)
    : kind(kind), parameters(std::move(parameters)), size(size)
{
}

static Surface surfaceOf(const PolyhedronBody &body)
{
    static const auto empty = std::make_shared<const SurfaceMesh>();
    Surface surface;
    surface.mesh = body.mesh ? body.mesh : empty;
    surface.hideBackFaces = body.flags.hideBackFaces;
    if (body.flags.smooth)
        surface.normals = smoothNormals(*surface.mesh);
    return surface;
}

template <class Parameters> static Surface surfaceOf(const Parameters &parameters)
{
    SurfaceBuilder builder;
    if constexpr (requires { build(builder, parameters); })
        build(builder, parameters);
    else
        build(builder, BoxBody{});
    return {std::make_shared<const SurfaceMesh>(std::move(builder.mesh)), std::move(builder.normals), {}, false};
}

const Surface &ShapeBody::surface() const
{
    std::call_once(m_once, [this] {
        Surface made = std::visit([](const auto &parameters) { return surfaceOf(parameters); }, parameters);
        made.box = boxAround(*made.mesh);
        m_surface = std::make_unique<const Surface>(std::move(made));
    });
    return *m_surface;
}

int SurfaceBuilder::vertex(const Vec3 &point)
{
    mesh.vertices.push_back(point);
    return int(mesh.vertices.size()) - 1;
}

void SurfaceBuilder::flat(std::span<const int> polygon, int face)
{
    const Vec3 normal = areaVector(mesh.vertices, polygon);
    const double area = glm::length(normal);
    if (area < 1e-14)
        return;
    mesh.add(polygon, face);
    normals.insert(normals.end(), polygon.size(), glm::vec3(normal / area));
}
