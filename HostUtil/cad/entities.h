#pragma once
// What a drawing consists of. Entities are plain values; what is done with them stands with the task:
// outlines.h knows their form, the readers and writers their groups and records. Angles are degrees.

#include "HostUtil/cad/geometry.h"

#include <QList>
#include <QString>
#include <array>
#include <memory>
#include <variant>
#include <vector>

/// What all entities have.
struct CDxfPrimitive {
    QString m_layer{};
    QString m_lineType = QStringLiteral("BYLAYER");
    double m_lineTypeScale = 1; // its whole part is the width of the pen, too
    /// The Z axis of flat entities, whose points are given in the plane across it; the direction of the thickness.
    CVector m_extrusion{0, 0, 1};
    double m_thickness = 0;
    /// Placement, which few entities have. It counts everywhere but in DXF and jw_cad files.
    std::shared_ptr<const CMatrix> m_matrix{};
    int m_handle = -1;
    int m_group = 0; // jw_cad files take the groups 999 and 1001 to 1004 only
    int m_userValue = 0;
    quint8 m_color = 0;          // 0: none of its own
    quint8 m_space = 0;          // 1: on the paper, not in the model
    bool m_colorByBlock = false; // without a colour of its own: that of the insert instead of the layer's
};

struct CDxfLine : CDxfPrimitive {
    static constexpr char name[] = "LINE";
    CVector m_start{0}, m_end{0};
};

struct CDxfPoint : CDxfPrimitive {
    static constexpr char name[] = "POINT";
    static constexpr double halfSize = 8; // of its mark
    CVector m_position{0};
};

struct CDxfCircle : CDxfPrimitive {
    static constexpr char name[] = "CIRCLE";
    CVector m_center{0};
    double m_radius = 0;
};

/// Runs anticlockwise.
struct CDxfArc : CDxfPrimitive {
    static constexpr char name[] = "ARC";
    CVector m_center{0};
    double m_radius = 0, m_startAngle = 0, m_endAngle = 0;
};

struct CDxfText : CDxfPrimitive {
    static constexpr char name[] = "TEXT";
    enum Horizontal { Left, Centre, Right, Aligned, Middle, Fit };
    enum Vertical { Baseline, Bottom, HalfHeight, Top };
    CVector m_insertion{0}, m_alignment{0};
    double m_height = 0, m_rotation = 0;
    int m_hAlign = Left, m_vAlign = Baseline; // other numbers are kept, and count as these two
    QString m_text{};
};

struct CDxfVertex {
    enum Flag { SplineFrame = 16, OfSpatial = 32, OfMesh = 64, OfPolyface = 128 };
    CVector m_point{0};
    double m_bulge = 0; // tangent of a quarter of the angle of the arc to the next vertex
    int m_flags = 0;
    /// A face of a polyface mesh instead of a point: its vertices counted from 1, negative before a hidden edge.
    std::array<int, 4> m_face{};

    bool isFace() const { return (m_flags & (OfMesh | OfPolyface)) == OfPolyface; }
};

struct CDxfPolyline : CDxfPrimitive {
    static constexpr char name[] = "POLYLINE";
    enum Flag { Closed = 1, Spatial = 8, Mesh = 16, ClosedAcross = 32, Polyface = 64 };
    int m_flags = 0;
    int m_meshRows = 0, m_meshColumns = 0;
    std::vector<CDxfVertex> m_vertices{};

    bool isMesh() const { return m_flags & (Mesh | Polyface); }
};

/// Read from an LWPOLYLINE, written as any polyline.
struct CDxfLWPolyline : CDxfPolyline {
};

/// Filled. The outline runs through the corners 0, 1, 3, 2; in a triangle the last two are equal.
struct CDxfSolid : CDxfPrimitive {
    static constexpr char name[] = "SOLID";
    std::array<CVector, 4> m_corners{};
};

struct CDxfTrace : CDxfSolid {
    static constexpr char name[] = "TRACE";
};

/// A face in space, with its corners in the order of its outline.
struct CDxfFace : CDxfPrimitive {
    static constexpr char name[] = "3DFACE";
    std::array<CVector, 4> m_corners{};
    int m_hiddenEdges = 0; // a bit for the edge behind each corner
};

/// An entity that shows a block.
struct CDxfBlockReference : CDxfPrimitive {
    QString m_blockName{};
    int m_block = -1; // among the blocks of the drawing; set by CDxfFile::ResolveBlockRefs
};

/// Shows its block, or without one three lines and the distance between the origins of the extension lines.
struct CDxfDimension : CDxfBlockReference {
    static constexpr char name[] = "DIMENSION";
    CVector m_defPoint{0}; // on the dimension line
    CVector m_textPoint{0};
    CVector m_clonePoint{0}; // moves the block
    CVector m_extLine1Point{0}, m_extLine2Point{0};
    double m_angle = 0;
    bool m_aligned = false;
};

struct CDxfInsert : CDxfBlockReference {
    static constexpr char name[] = "INSERT";
    CVector m_insertPoint{0}, m_scale{1};
    double m_rotation = 0;
    int m_columns = 1, m_rows = 1;
    double m_columnSpacing = 0, m_rowSpacing = 0;
};

using CDxfEntity = std::variant<CDxfLine, CDxfPoint, CDxfCircle, CDxfArc, CDxfText, CDxfPolyline, CDxfLWPolyline,
                                CDxfSolid, CDxfTrace, CDxfFace, CDxfDimension, CDxfInsert>;
// Lets a list of millions grow without being copied.
Q_DECLARE_TYPEINFO(CDxfEntity, Q_RELOCATABLE_TYPE);
using CDxfPrimitiveArray = QList<CDxfEntity>;

struct CDxfBlock : CDxfPrimitive {
    static constexpr char name[] = "BLOCK";
    QString m_blockName{};
    CVector m_basePoint{0};
    int m_blockFlags = 0;
    CDxfPrimitiveArray m_entities{};
};

namespace cad
{

/// The entity when it is of this kind or of one derived from it, else null. Constant when the entity is.
template <class Kind, class Entity> auto *as(Entity &entity)
{
    using Result = std::conditional_t<std::is_const_v<Entity>, const Kind, Kind>;
    const auto cast = []<class Held>(Held &held) -> Result * {
        if constexpr (std::is_base_of_v<Kind, Held>)
            return &held;
        else
            return nullptr;
    };
    return std::visit(cast, entity);
}

template <class Entity> auto &common(Entity &entity) { return *as<CDxfPrimitive>(entity); }

/// An entity of this kind with the attributes of another.
template <class Kind> Kind like(const CDxfPrimitive &model)
{
    Kind entity;
    static_cast<CDxfPrimitive &>(entity) = model;
    return entity;
}

} // namespace cad
