// Makes a part of the surfaces in a DXF drawing, with a shape for each colour of a layer.

#include "engine/files.h"

#include "HostUtil/cad/outlines.h"
#include "HostUtil/cad/placed.h"
#include "HostUtil/cad/styles.h"
#include "engine/geometry/polygons.h"
#include "engine/geometry/welding.h"
#include "engine/shapes/shapeedit.h"

#include <QFileInfo>

using namespace engine;

namespace
{

/// More would not fit into memory together with what it takes to draw them.
constexpr size_t mostCorners = 16'000'000;

// A negative unit becomes a huge size_t and so misses the table just as a too large one does. Both
// give 1 and leave the drawing unscaled, while unit 1 gives 25.4.
double millimetresOf(int dxfUnit)
{
    // None, inch, foot, mile, mm, cm, m, km, microinch, mil, yard, ångström, nm, µm, dm, dam, hm
    constexpr double lengths[] = {1,      25.4,  304.8, 1609344, 1,    10,  1000, 1e6, 25.4e-6,
                                  0.0254, 914.4, 1e-7,  1e-6,    1e-3, 100, 1e4,  1e5};
    return size_t(dxfUnit) < std::size(lengths) ? lengths[dxfUnit] : 1;
}

struct ColoredMesh {
    QString layer;
    quint8 color;
    SurfaceMesh mesh;
};

// Collects polygons in one mesh for each pair of layer and colour. add decides whether an entity
// is wanted and splits it into outlines, addRaised turns an outline with thickness into walls and
// caps, and flat outlines end in addPolygon, which counts and stores their corners. Once tooMany
// holds, further entities are passed over without a word, so the caller has to ask for it at the
// end.
class Surfaces
{
public:
    explicit Surfaces(const DxfOptions &options) : m_options(options) {}

    std::vector<ColoredMesh> found;
    // Counts the wanted entities that gave no corners, by the name of their kind.
    std::map<QString, int> leftOut;
    bool tooMany() const { return m_corners > mostCorners; }

    void add(const cad::PlacedEntity &placed)
    {
        const auto *polyline = cad::as<CDxfPolyline>(placed.entity);
        const bool isMesh = polyline && polyline->isMesh();
        const bool isFace = cad::as<CDxfFace>(placed.entity), isSolid = cad::as<CDxfSolid>(placed.entity);
        // An option of 0 switches its kind off. Entities that are switched off or lie on paper
        // return below before they are counted, so they don't appear in leftOut.
        const int wanted = isMesh ? m_options.mesh : isFace || isSolid ? m_options.face : m_options.polyline;
        if (!wanted || placed.onPaper || tooMany())
            return;
        // The thickness of meshes and faces is ignored; they are taken as the flat polygons that
        // they are.
        const bool thick = placed.thickness != Vec3(0) && !isMesh && !isFace;
        // Lines and curves are only strokes until they have a thickness.
        const size_t before = m_corners;
        if (thick || polyline || isFace || isSolid)
            cad::forEachOutline(placed.entity, [&](const cad::Outline &outline) {
                if (thick)
                    addRaised(outline, placed);
                else if (outline.closed)
                    addPolygon(outline, placed);
            });
        // An open outline without thickness reaches neither addRaised nor addPolygon, so the count
        // stays the same and the entity goes on the list.
        if (m_corners == before)
            ++leftOut[std::visit([](const auto &entity) { return QString::fromLatin1(entity.name); }, placed.entity)];
    }

private:
    /// Walls along the outline; a closed one becomes a body with bottom and top, all facing outwards.
    void addRaised(const cad::Outline &outline, const cad::PlacedEntity &placed)
    {
        std::vector<Vec3> points(outline.points.begin(), outline.points.end());
        const Vec3 &up = placed.thickness;
        if (outline.closed) {
            std::vector<int> order(points.size());
            std::iota(order.begin(), order.end(), 0);
            // The walls face outwards only when the outline runs counterclockwise as seen from the
            // tip of up. For the square (0,0), (1,0), (1,1), (0,1) raised along z, the first wall
            // then faces -y, away from the body.
            if (glm::dot(areaVector(points, order), up) < 0)
                std::ranges::reverse(points);
            // The bottom runs against the outline, so that it faces away from up; the top below
            // runs with it.
            std::vector<Vec3> cap(points.rbegin(), points.rend());
            addPolygon({cap}, placed);
            std::ranges::transform(points, cap.begin(), [&up](const Vec3 &point) { return point + up; });
            addPolygon({cap}, placed);
            // The repeated first point gives the loop its closing wall: four corners make four
            // walls, while an open outline of four points makes three.
            points.push_back(points.front());
        }
        for (size_t i = 0; i + 1 < points.size(); ++i)
            addPolygon({std::array{points[i], points[i + 1], points[i + 1] + up, points[i] + up}}, placed);
    }

    void addPolygon(const cad::Outline &outline, const cad::PlacedEntity &placed)
    {
        const size_t count = outline.points.size();
        // Counted before the check, so the polygon that goes over the limit makes tooMany true and
        // is itself no longer stored.
        m_corners += count;
        if (count < 3 || tooMany())
            return;
        SurfaceMesh &mesh = meshOf(placed.layer, placed.color);
        // A matrix with a negative determinant mirrors and would turn the front of the polygon to
        // the back. Walking the corners backwards makes up for that.
        const bool mirrored = glm::determinant(glm::dmat3(placed.matrix)) < 0;
        for (size_t i = 0; i < count; ++i) {
            const size_t corner = mirrored ? count - 1 - i : i;
            // With four corners the mirrored walk takes 3, 2, 1, 0, and their next ones are 2, 1,
            // 0, 3.
            const size_t next = (mirrored ? corner + count - 1 : corner + 1) % count;
            // A corner equal to the next one would start an edge without length. The last corner
            // is compared with the first, so an outline that repeats its start is handled too.
            if (outline.points[corner] == outline.points[next])
                continue;
            mesh.corners.push_back(int(mesh.vertices.size()));
            mesh.vertices.push_back(cad::transformed(placed.matrix, outline.points[corner]));
            // The mark for a hidden edge is kept under the corner where the edge starts in the
            // outline's own direction. Walked backwards, the edge from 3 to 2 is the one that the
            // outline keeps under 2.
            mesh.inner.push_back(outline.hides(mirrored ? next : corner));
        }
        mesh.ends.push_back(int(mesh.corners.size()));
    }

    SurfaceMesh &meshOf(const QString &layer, quint8 color)
    {
        const QString &own = layer.isEmpty() ? m_defaultLayer : layer;
        // A new key starts with 0, which means no surface yet; hence the stored number is the
        // index in found plus one. The returned reference holds only until the next new surface,
        // because found may then move its elements.
        size_t &number = m_numbers[{own, color}];
        if (number == 0) {
            found.push_back({own, color, {}});
            number = found.size();
        }
        return found[number - 1].mesh;
    }

    const DxfOptions m_options;
    const QString m_defaultLayer = QStringLiteral("0");
    QHash<std::pair<QString, quint8>, size_t> m_numbers; // of the surfaces, from 1
    size_t m_corners = 0;
};

/// DXF repeats a point for every face that meets there.
void shareVertices(SurfaceMesh &mesh)
{
    std::vector<int> places = welded(mesh);
    std::vector<Vec3> distinct;
    for (size_t i = 0; i < places.size(); ++i) {
        const bool first = places[i] == int(i);
        // Rewriting in place needs each repeated vertex to point to an earlier one, whose entry
        // already holds its new place. So 0, 1, 0, 3 becomes 0, 1, 0, 2.
        places[i] = first ? int(distinct.size()) : places[places[i]];
        if (first)
            distinct.push_back(mesh.vertices[i]);
    }
    for (int &corner : mesh.corners)
        corner = places[corner];
    mesh.vertices = std::move(distinct);
}

/// The scene's colour for a number; made when the scene has none yet.
int sceneColor(quint8 number)
{
    const QRgb rgb = IndexedColor(number);
    ColorData color;
    color.name = QStringLiteral("DXF色%1").arg(number);
    color.record.base = color.record.dark = {qRed(rgb) / 255.0, qGreen(rgb) / 255.0, qBlue(rgb) / 255.0};
    const auto &colors = scene().colors;
    for (int index = colors.next(0); index >= 0; index = colors.next(index + 1)) {
        // The record has to match as well as the name, so a colour that was changed since an
        // earlier import is not taken and a new one is made.
        if (colors.get(index)->name == color.name && colors.get(index)->record == color.record)
            return index;
    }
    // When no colour can be made, the shape gets colour 0, the default.
    return std::max(0, create(&SceneData::colors, color));
}

/// 0, or why there are none.
int readSurfaces(const QString &path, const DxfOptions &options, std::vector<ColoredMesh> &surfaces,
                 std::map<QString, int> &leftOut)
try {
    CDxfFile drawing;
    const CadLoadResult result = drawing.LoadDxf(path);
    if (result == CadLoadResult::CannotOpen)
        return FileUnreadable;
    if (!drawing.GetDxfHeader().hasSections)
        return FileWrongKind;
    if (result == CadLoadResult::Incomplete || !cad::canBeResolved(drawing, cad::EmptyGrid::OneCopy))
        return FileDamaged;
    // Has to come before the entities are placed, since their matrices bring the scale into the
    // vertices.
    if (options.unit)
        drawing.SetMatrix(cad::scaling(Vec3(millimetresOf(drawing.GetDxfHeader().units))));

    Surfaces all(options);
    const auto add = [&all](const cad::PlacedEntity &placed) { all.add(placed); };
    cad::forEachPlaced(drawing, add, cad::EmptyGrid::OneCopy);
    // Handed over before the checks below, so that the caller learns what was left out even when
    // the import fails.
    leftOut = std::move(all.leftOut);
    for (const auto &[kind, count] : drawing.GetDxfHeader().passedOver)
        leftOut[kind] += count;
    // Entities after the limit are missing, so the incomplete surfaces are not handed on.
    if (all.tooMany())
        return FileDamaged;
    for (ColoredMesh &surface : all.found) {
        shareVertices(surface.mesh);
        // A mesh that makeSound turns down is dropped; the import fails only when no mesh remains.
        if (makeSound(surface.mesh))
            surfaces.push_back(std::move(surface));
    }
    return surfaces.empty() ? FileFailed : 0;
} catch (const std::bad_alloc &) {
    return FileNoMemory;
}

} // namespace

// Answers the index of the new part or the code of the failure. The drawing is read completely
// before the part is created, so a file that can't be read leaves the scene as it was.
int Qmi_DXFRead(int parent, const QString &path, const DxfOptions &options, std::map<QString, int> *leftOut)
{
    if (Qmi_CheckPartsIndex(parent) < 0)
        return FileFailed;
    std::vector<ColoredMesh> surfaces;
    std::map<QString, int> others;
    const int failure = readSurfaces(path, options, surfaces, others);
    if (leftOut)
        *leftOut = std::move(others);
    if (failure)
        return failure;
    const int part = Qmi_CreateChildParts(parent);
    if (part < 0)
        return FileFailed;

    ModelData model;
    model.name = QFileInfo(path).completeBaseName();
    // Each pair of layer and colour becomes a shape of the one model, named after the layer. The
    // meshes are moved out, so surfaces is used up afterwards.
    for (ColoredMesh &surface : surfaces) {
        auto shape = std::make_shared<ShapeData>();
        shape->name = surface.layer;
        shape->color = sceneColor(surface.color);
        const PolyhedronParameter body{{}, std::make_shared<SurfaceMesh>(std::move(surface.mesh))};
        shape->body = std::make_shared<ShapeBody>(ShapeKind::Polyhedron, body);
        model.shapes.push_back(std::move(shape));
    }
    Qmi_SetPartsName(part, model.name);
    Qmi_AddModel(part, create(&SceneData::models, std::move(model)));
    return part;
}
