#include "HostUtil/cad/placed.h"

#include "HostUtil/cad/outlines.h"

namespace cad
{
namespace
{

constexpr int deepestNesting = 100;
// Work is counted in lines, or what takes about as long.
constexpr qint64 workForAnyDrawing = 4'000'000;
constexpr qint64 workForEachStored = 100;
constexpr qint64 workOfCurve = 16;
constexpr quint8 defaultColor = 7;

qint64 workOf(const CDxfEntity &entity)
{
    if (const auto *polyline = as<CDxfPolyline>(entity)) {
        const auto curves = std::ranges::count_if(polyline->m_vertices, &CDxfVertex::m_bulge);
        return 1 + qint64(polyline->m_vertices.size()) + curves * workOfCurve;
    }
    if (const auto *text = as<CDxfText>(entity))
        return workOfCurve + 4 * text->m_text.size();
    if (as<CDxfDimension>(entity))
        return 4 * workOfCurve;
    return as<CDxfCircle>(entity) || as<CDxfArc>(entity) ? workOfCurve : 1;
}

qint64 workOf(const CDxfPrimitiveArray &entities)
{
    qint64 work = 1;
    for (const CDxfEntity &entity : entities)
        work += workOf(entity);
    return work;
}

/// Whether the points of the entity are given in the plane across its extrusion.
bool isFlat(const CDxfEntity &entity)
{
    if (const auto *polyline = as<CDxfPolyline>(entity))
        return !polyline->isMesh() && !(polyline->m_flags & CDxfPolyline::Spatial);
    return !as<CDxfLine>(entity) && !as<CDxfPoint>(entity) && !as<CDxfFace>(entity) && !as<CDxfDimension>(entity);
}

/// The axes that DXF gives to the plane across a unit vector.
CMatrix planeAxes(const CVector &z)
{
    const bool upright = std::abs(z.x) < 1.0 / 64 && std::abs(z.y) < 1.0 / 64;
    const CVector x = glm::normalize(glm::cross(upright ? CVector(0, 1, 0) : CVector(0, 0, 1), z));
    return CMatrix(glm::dmat3(x, glm::cross(z, x), z));
}

class Resolver
{
public:
    Resolver(const CDxfFile &drawing, const std::function<void(const PlacedEntity &)> &take, EmptyGrid emptyGrid)
        : m_drawing(drawing), m_take(take), m_leastCopies(emptyGrid == EmptyGrid::OneCopy ? 1 : 0)
    {
        qint64 stored = drawing.GetBlocks().empty() ? 0 : workOf(drawing.GetEntities());
        for (const CDxfBlock &block : drawing.GetBlocks())
            stored += m_blocks.emplace_back(BlockState{workOf(block.m_entities)}).work;
        m_workLeft = workForAnyDrawing + stored * workForEachStored;
    }

    bool run()
    {
        for (const CDxfEntity &entity : m_drawing.GetEntities())
            place(entity, m_drawing.GetMatrix(), nullptr);
        return m_complete;
    }

private:
    void place(const CDxfEntity &entity, const CMatrix &outerMatrix, const PlacedEntity *outer)
    {
        const CDxfPrimitive &own = common(entity);
        CMatrix matrix = own.m_matrix ? outerMatrix * *own.m_matrix : outerMatrix;
        CVector up(0, 0, 1);
        if (own.m_extrusion != up && !nearlyEqual(own.m_extrusion, CVector(0))) {
            if (isFlat(entity))
                matrix *= planeAxes(glm::normalize(own.m_extrusion));
            else
                up = glm::normalize(own.m_extrusion);
        }
        const QString &layer = outer && (own.m_layer.isEmpty() || own.m_layer == u"0") ? outer->layer : own.m_layer;
        const quint8 color = own.m_color          ? own.m_color
                             : own.m_colorByBlock ? (outer ? outer->color : defaultColor)
                                                  : colorOf(layer);
        const PlacedEntity placed{entity, matrix, up * own.m_thickness,
                                  layer,  color,  outer ? outer->onPaper : own.m_space != 0};
        if (const auto *insert = as<CDxfInsert>(entity))
            placeInsert(*insert, placed);
        else if (const auto *dimension = as<CDxfDimension>(entity))
            placeDimension(*dimension, placed);
        else
            m_take(placed);
    }

    const CDxfBlock *blockOf(const CDxfBlockReference &reference) const
    {
        const bool linked = size_t(reference.m_block) < m_blocks.size();
        return linked ? &m_drawing.GetBlocks()[reference.m_block] : nullptr;
    }

    void placeInsert(const CDxfInsert &insert, const PlacedEntity &placed)
    {
        const CDxfBlock *block = blockOf(insert);
        const int columns = std::max(insert.m_columns, m_leastCopies), rows = std::max(insert.m_rows, m_leastCopies);
        if (!block || rows == 0)
            return;
        const CMatrix grid = placed.matrix * translation(insert.m_insertPoint) * rotation(insert.m_rotation);
        const CMatrix sized = scaling(insert.m_scale) * translation(-block->m_basePoint);
        for (int column = 0; column < columns; ++column) {
            for (int row = 0; row < rows; ++row) {
                const CVector offset(column * insert.m_columnSpacing, row * insert.m_rowSpacing, 0);
                if (!placeBlock(insert.m_block, glm::translate(grid, offset) * sized, placed))
                    return;
            }
        }
    }

    void placeDimension(const CDxfDimension &dimension, const PlacedEntity &placed)
    {
        if (const CDxfBlock *block = blockOf(dimension)) {
            const CVector offset = dimension.m_clonePoint + block->m_basePoint;
            placeBlock(dimension.m_block, glm::translate(placed.matrix, offset), placed);
            return;
        }
        for (const CDxfEntity &piece : dimensionFigure(dimension, placed.matrix))
            m_take({piece, placed.matrix, CVector(0), placed.layer, placed.color, placed.onPaper});
    }

    /// False when this copy is left out, and further ones would be.
    bool placeBlock(int index, const CMatrix &matrix, const PlacedEntity &outer)
    {
        BlockState &block = m_blocks[index];
        if (block.open)
            return false;
        if (block.work > m_workLeft || m_depth == deepestNesting) {
            m_complete = false;
            return false;
        }
        m_workLeft -= block.work;
        block.open = true;
        ++m_depth;
        for (const CDxfEntity &entity : m_drawing.GetBlocks()[index].m_entities)
            place(entity, matrix, &outer);
        --m_depth;
        block.open = false;
        return true;
    }

    quint8 colorOf(const QString &layer)
    {
        const auto &colors = m_drawing.GetDxfHeader().layerColors;
        if (colors.isEmpty())
            return defaultColor;
        quint8 &known = m_layerColors[layer];
        if (!known)
            known = colors.value(layer.toUpper(), defaultColor);
        return known;
    }

    struct BlockState {
        qint64 work = 0; // for one copy, without the blocks that it inserts
        bool open = false;
    };

    const CDxfFile &m_drawing;
    const std::function<void(const PlacedEntity &)> &m_take;
    const int m_leastCopies;
    std::vector<BlockState> m_blocks;
    QHash<QString, quint8> m_layerColors;
    qint64 m_workLeft = 0;
    int m_depth = 0;
    bool m_complete = true;
};

} // namespace

bool forEachPlaced(const CDxfFile &drawing, const std::function<void(const PlacedEntity &)> &take, EmptyGrid emptyGrid)
{
    return Resolver(drawing, take, emptyGrid).run();
}

} // namespace cad
