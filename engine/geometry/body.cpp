/*
 * Gives a body its surface on first demand and keeps it. A polyhedron brings its mesh along and
 * needs at most normals, while the other kinds are built from their parameters by a
 * SurfaceBuilder.
 */
#include "engine/geometry/surfaces.h"
#include "engine/geometry/welding.h"

namespace engine
{

ShapeBody::ShapeBody(ShapeKind kind, ShapeParameters parameters, Vec3 size)
    : kind(kind), parameters(std::move(parameters)), size(size)
{
}

static Surface surfaceOf(const PolyhedronParameter &body, ShapeKind kind)
{
    // Stands in for a missing mesh, so that a surface has one in every case.
    static const auto empty = std::make_shared<const SurfaceMesh>();
    Surface surface;
    surface.mesh = body.mesh ? body.mesh : empty;
    if (body.flags.smooth) // a plug-in's result is made of whole bodies, whose edges are meant
        surface.normals = kind == ShapeKind::Plugin ? creasedNormals(*surface.mesh) : smoothNormals(*surface.mesh);
    surface.hideBackFaces = body.flags.hideBackFaces;
    return surface;
}

const Surface &ShapeBody::surface() const
{
    // Callers from several threads wait here for a single build, after which the surface stays
    // unchanged.
    std::call_once(m_once, [this] {
        Surface made = std::visit(
            [this](const auto &parameters) {
                SurfaceBuilder builder;
                // The first form that exists for the type is taken; `size` is passed on just to
                // those builders that ask for it.
                if constexpr (requires { surfaceOf(parameters, kind); })
                    return surfaceOf(parameters, kind);
                else if constexpr (requires { build(builder, parameters, size); })
                    build(builder, parameters, size);
                else
                    build(builder, parameters);
                return builder.finish();
            },
            parameters);
        made.box = boxAround(*made.mesh);
        m_surface = std::make_unique<const Surface>(std::move(made));
    });
    return *m_surface;
}

} // namespace engine
