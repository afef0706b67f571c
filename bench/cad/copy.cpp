// cad-copy FROM TO: reads a drawing, writes it in the form that the ending of TO names, and tells how long each took.

#include "HostUtil/cad/outlines.h"
#include "HostUtil/cad/placed.h"

#include <QElapsedTimer>
#include <QFileInfo>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>
#include <QSaveFile>

using namespace cad;

namespace
{

/// The form of an entity as polylines that need no matrix.
void appendOutlines(CDxfPrimitiveArray &list, const CDxfEntity &entity, const CDxfPrimitive &attributes,
                    const CMatrix &matrix)
{
    forEachOutline(entity, [&](const Outline &outline) {
        auto polyline = like<CDxfPolyline>(attributes);
        // The points below have already gone through the matrix; if it stayed in the copied
        // attributes, it would be applied twice.
        polyline.m_matrix = nullptr;
        polyline.m_flags = outline.closed ? CDxfPolyline::Closed : 0;
        for (const CVector &point : outline.points)
            polyline.m_vertices.push_back({transformed(matrix, point)});
        list.append(std::move(polyline));
    });
}

CadSaveResult saveDxf(const CDxfFile &source, QIODevice &file)
{
    // The ellipses and tilted arcs of a jw_cad file have a matrix, which DXF would lose.
    const auto hasMatrix = [](const CDxfEntity &entity) { return bool(common(entity).m_matrix); };
    // Without any matrix the source is written as it is, and no copy is made.
    if (std::ranges::none_of(source.GetEntities(), hasMatrix))
        return source.SaveDxf(file);
    CDxfFile drawing = source;
    drawing.GetEntities().removeIf(hasMatrix);
    // Goes through the source, because the copy no longer has these entities. Their outlines come
    // at the end: A, B, C with a matrix on B become A, C and the outlines of B.
    for (const CDxfEntity &entity : source.GetEntities()) {
        if (hasMatrix(entity))
            appendOutlines(drawing.GetEntities(), entity, common(entity), *common(entity).m_matrix);
    }
    return drawing.SaveDxf(file);
}

/// The writer takes only lines and texts that are in a group, so everything is made into such.
CadSaveResult saveJwCad(const CDxfFile &source, QIODevice &file)
{
    // Blocks are taken apart below, so a drawing whose inserts can't be resolved is refused before
    // anything is written.
    if (!canBeResolved(source))
        return CadSaveResult::Failed;
    CDxfFile drawing;
    forEachPlaced(source, [&drawing](const PlacedEntity &placed) {
        CDxfPrimitive attributes = common(placed.entity);
        attributes.m_group = 1001;
        // Inside a block, layer and colour can depend on the insert, so the values found for this
        // placement replace the entity's own.
        attributes.m_layer = placed.layer;
        attributes.m_color = placed.color;
        appendOutlines(drawing.GetEntities(), placed.entity, attributes, placed.matrix);
        if (const auto *original = as<CDxfText>(placed.entity)) {
            // Size and angle are measured on the transformed corners, so turns and scales of all
            // enclosing inserts are in them. Corners 0 and 1 span the base line, 0 and 3 the
            // height. A text 10 wide and 2 high, doubled and turned by a quarter, has its corner 1
            // at (0, 20) and corner 3 at (-4, 0): the height is 4 and the angle 90.
            auto corners = textCorners(*original);
            for (CVector &corner : corners)
                corner = transformed(placed.matrix, corner);
            const CVector along = corners[1] - corners[0];
            drawing.GetEntities().append(CDxfText{
                attributes, corners[0], corners[0], glm::distance(corners[0], corners[3]),
                CMath::RadToDeg(std::atan2(along.y, along.x)), CDxfText::Left, CDxfText::Bottom, original->m_text});
        }
    });
    return drawing.SaveJwCad(file);
}

CadSaveResult saveBinary(const CDxfFile &drawing, QIODevice &file) { return drawing.SaveBinary(file, {}, 0, 1); }

CadSaveResult savePicture(const CDxfFile &drawing, QIODevice &file)
{
    constexpr int longSide = 1400, margin = 20;
    const CDoubleRect extents = drawing.RecalcExtents();
    const CVector size = extents.GetSize();
    // The longer side becomes 1400 pixels. A drawing of 7000 x 3500 gets the scale 0.2 and a
    // picture of 1440 x 740 with its margins. EPSILON prevents a division by zero when the drawing
    // has no extent.
    const double scale = longSide / std::max({size.x, size.y, CMath::EPSILON});
    QImage picture(truncated(size.x * scale) + 2 * margin, truncated(size.y * scale) + 2 * margin,
                   QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    // The painter applies these steps to a point in reverse order: the upper left corner of the
    // drawing moves to the origin, y is turned to point down, and the margin is added. In the
    // example of 7000 x 3500 from the origin, (0, 3500) lands at (20, 20) and (7000, 0) at (1420,
    // 720).
    painter.translate(margin, margin);
    painter.scale(scale, -scale);
    painter.translate(-extents.GetMin().x, -extents.GetMax().y);
    drawing.Draw(painter);
    painter.end();
    return picture.save(&file, "PNG") ? CadSaveResult::Written : CadSaveResult::Failed;
}

QString endingOf(const QString &path) { return QFileInfo(path).suffix().toLower(); }

int fail(const QString &path, const char *reason)
{
    std::fprintf(stderr, "%s: %s\n", qPrintable(path), reason);
    return 1;
}

} // namespace

int main(int argc, char **argv)
{
    // Must be set before the application object is made, as that chooses the platform.
    qputenv("QT_QPA_PLATFORM", "offscreen"); // pictures need fonts, but no display
    const QGuiApplication application(argc, argv);
    const QHash<QString, CadSaveResult (*)(const CDxfFile &, QIODevice &)> writers = {
        {QStringLiteral("dxf"), saveDxf},
        {QStringLiteral("jwc"), saveJwCad},
        {QStringLiteral("qcd"), saveBinary},
        {QStringLiteral("png"), savePicture}};
    const QStringList arguments = application.arguments();
    const QString from = arguments.value(1), to = arguments.value(2);
    // An unknown ending gives a null pointer, which leads to the usage text and exit code 2.
    const auto write = writers.value(endingOf(to));
    if (arguments.size() != 3 || !write) {
        std::fputs("usage: cad-copy FROM.{dxf,jwc} TO.{dxf,jwc,qcd,png}\n", stderr);
        return 2;
    }

    QElapsedTimer timer;
    timer.start();
    CDxfFile drawing;
    const bool isJwCad = endingOf(from) == u"jwc";
    // Any ending but jwc is read as DXF. A text file may pass LoadDxf, so the check for sections
    // below turns it away.
    const CadLoadResult loaded = isJwCad ? drawing.LoadJwCad(from) : drawing.LoadDxf(from);
    if (loaded != CadLoadResult::Read)
        return fail(from, loaded == CadLoadResult::CannotOpen ? "can't be opened" : "is cut off or damaged");
    if (!isJwCad && !drawing.GetDxfHeader().hasSections)
        return fail(from, "is no DXF file");
    std::printf("read %lld entities and %zu blocks in %.3f s\n", qint64(drawing.GetEntities().size()),
                drawing.GetBlocks().size(), timer.restart() / 1000.0);

    // Writes to a temporary file that replaces TO only at commit, so after a failure an older TO
    // is still there.
    QSaveFile file(to);
    const CadSaveResult saved = file.open(QIODevice::WriteOnly) ? write(drawing, file) : CadSaveResult::Failed;
    // The restart separates the writer's time from that of commit, which the next output gives as
    // the disk's.
    const qint64 length = file.size(), writing = timer.restart();
    if (saved == CadSaveResult::Failed || !file.commit())
        return fail(to, "can't be written");
    std::printf("wrote %lld bytes in %.3f s; the disk took %.3f s more\n", length, writing / 1000.0,
                timer.elapsed() / 1000.0);
    // A shortened drawing is committed and stays on the disk, but the exit code is 1.
    return saved == CadSaveResult::Shortened ? fail(to, "has no room for the whole drawing") : 0;
}
