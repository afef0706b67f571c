// A drawing in a QDataStream. Each kind lists its values once, for both ways.

#include "HostUtil/cad/dxffile.h"

#include <QDataStream>

namespace
{
constexpr qint32 Schema = 1;

template <class Thing, class Kind> constexpr bool is = std::is_base_of_v<Kind, Thing>;

/// Gives `each` the values of the thing, those of its bases first.
template <class Thing> void valuesOf(Thing &e, auto &&each)
{
    if constexpr (is<Thing, CDxfPrimitive>)
        each(e.m_layer, e.m_lineType, e.m_lineTypeScale, e.m_extrusion, e.m_thickness, e.m_matrix, e.m_handle,
             e.m_group, e.m_userValue, e.m_color, e.m_space, e.m_colorByBlock);
    if constexpr (is<Thing, CDxfLine>)
        each(e.m_start, e.m_end);
    if constexpr (is<Thing, CDxfPoint>)
        each(e.m_position);
    if constexpr (is<Thing, CDxfCircle>)
        each(e.m_center, e.m_radius);
    if constexpr (is<Thing, CDxfArc>)
        each(e.m_center, e.m_radius, e.m_startAngle, e.m_endAngle);
    if constexpr (is<Thing, CDxfText>)
        each(e.m_insertion, e.m_alignment, e.m_height, e.m_rotation, e.m_hAlign, e.m_vAlign, e.m_text);
    if constexpr (is<Thing, CDxfVertex>)
        each(e.m_point, e.m_bulge, e.m_flags, e.m_face[0], e.m_face[1], e.m_face[2], e.m_face[3]);
    if constexpr (is<Thing, CDxfPolyline>)
        each(e.m_flags, e.m_meshRows, e.m_meshColumns, e.m_vertices);
    if constexpr (is<Thing, CDxfSolid> || is<Thing, CDxfFace>)
        each(e.m_corners[0], e.m_corners[1], e.m_corners[2], e.m_corners[3]);
    if constexpr (is<Thing, CDxfFace>)
        each(e.m_hiddenEdges);
    if constexpr (is<Thing, CDxfDimension>)
        each(e.m_blockName, e.m_defPoint, e.m_textPoint, e.m_clonePoint, e.m_extLine1Point, e.m_extLine2Point,
             e.m_angle, e.m_aligned);
    if constexpr (is<Thing, CDxfInsert>)
        each(e.m_blockName, e.m_insertPoint, e.m_scale, e.m_rotation, e.m_columns, e.m_rows, e.m_columnSpacing,
             e.m_rowSpacing);
    if constexpr (is<Thing, CDxfBlock>)
        each(e.m_blockName, e.m_basePoint, e.m_blockFlags, e.m_entities);
    if constexpr (is<Thing, CVector>)
        each(e.x, e.y, e.z);
    if constexpr (is<Thing, CMatrix>)
        for (int column = 0; column < 4; ++column)
            each(e[column].x, e[column].y, e[column].z, e[column].w);
}

template <class T> constexpr bool isPlain = std::is_arithmetic_v<T> || std::is_same_v<T, QString>;
template <class T> constexpr bool isList = requires(T list) { list.emplace_back(); };
using Placement = std::shared_ptr<const CMatrix>;

template <class T> void store(QDataStream &out, const T &value)
{
    if constexpr (isPlain<T>) {
        out << value;
    } else if constexpr (isList<T>) {
        out << qint64(value.size());
        for (const auto &element : value)
            store(out, element);
    } else if constexpr (std::is_same_v<T, Placement>) {
        out << bool(value);
        if (value)
            store(out, *value);
    } else if constexpr (std::is_same_v<T, CDxfEntity>) {
        out << quint8(value.index());
        std::visit([&](const auto &entity) { store(out, entity); }, value);
    } else {
        valuesOf(value, [&](const auto &...values) { (store(out, values), ...); });
    }
}

template <class T> T next(QDataStream &in)
{
    T value{};
    in >> value;
    return value;
}

/// Makes the entity one of that kind; false when there is no such kind.
template <size_t... Kinds> bool become(CDxfEntity &entity, size_t kind, std::index_sequence<Kinds...>)
{
    return ((kind == Kinds && (entity.emplace<Kinds>(), true)) || ...);
}

template <class T> void load(QDataStream &in, T &value)
{
    if constexpr (isPlain<T>) {
        in >> value;
    } else if constexpr (isList<T>) {
        for (auto left = next<qint64>(in); left > 0 && in.status() == QDataStream::Ok; --left)
            load(in, value.emplace_back());
    } else if constexpr (std::is_same_v<T, Placement>) {
        if (CMatrix matrix(1); next<bool>(in)) {
            load(in, matrix);
            value = std::make_shared<const CMatrix>(matrix);
        }
    } else if constexpr (std::is_same_v<T, CDxfEntity>) {
        if (become(value, next<quint8>(in), std::make_index_sequence<std::variant_size_v<CDxfEntity>>()))
            std::visit([&](auto &entity) { load(in, entity); }, value);
        else
            in.setStatus(QDataStream::ReadCorruptData);
    } else {
        valuesOf(value, [&](auto &...values) { (load(in, values), ...); });
    }
}
} // namespace

QDataStream &operator<<(QDataStream &out, const CDxfFile &drawing)
{
    out << Schema;
    store(out, drawing.m_matrix);
    store(out, drawing.m_blocks);
    store(out, drawing.m_entities);
    return out;
}

QDataStream &operator>>(QDataStream &in, CDxfFile &drawing)
{
    if (next<qint32>(in) != Schema)
        in.setStatus(QDataStream::ReadCorruptData);
    CDxfFile read;
    load(in, read.m_matrix);
    load(in, read.m_blocks);
    load(in, read.m_entities);
    if (in.status() != QDataStream::Ok)
        return in;
    drawing.m_matrix = read.m_matrix;
    drawing.m_blocks = std::move(read.m_blocks);
    drawing.m_entities = std::move(read.m_entities);
    drawing.ResolveBlockRefs();
    return in;
}
