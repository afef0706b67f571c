/*
 * Turns the settings into a scene with one material. Outlines become contours, each glyph gets a
 * frame under the root, and each contour becomes an extrusion in the frame of its glyph.
 */
#include "text3d/textsolid.h"

#include "text3d/contours.h"

using namespace Qt::StringLiterals;

namespace
{
const QString Name = u"３Ｄ文字"_s;

RXMaterial materialOf(QRgb color)
{
    RXMaterial material;
    material.name = Name;
    const int parts[] = {qRed(color), qGreen(color), qBlue(color)};
    for (int i = 0; i < 3; ++i) {
        // The shade comes first because it needs the old main colour, which the next line
        // overwrites.
        material.color2[i] = quint8(parts[i] * material.color2[i] / material.color1[i]); // the shade keeps the hue
        material.color1[i] = quint8(parts[i]);
    }
    return material;
}

RXPull extrusionOf(const ContourRecord &contour, double thickness)
{
    const QRectF box = contour.points.boundingRect();
    RXPull pull;
    pull.name = QString::asprintf("%03d", contour.number);
    pull.color = 0;
    pull.placement.position = {box.center().x(), box.center().y(), -thickness / 2};
    pull.placement.scale = {box.width(), box.height(), thickness};
    pull.SetShapeLetter(true);
    for (const QPointF point : contour.points) {
        // Vertices run from -1 to 1 across the box: in one from 0 to 200, x = 150 gives 0.5.
        // Clamping removes rounding errors at the edge.
        const QPointF twice = 2 * (point - box.center());
        pull.AddVertex(std::clamp(twice.x() / box.width(), -1.0, 1.0), std::clamp(twice.y() / box.height(), -1.0, 1.0),
                       false);
    }
    return pull;
}
} // namespace

std::optional<RXScene> BuildScene(const TextSettings &settings)
{
    const std::vector<GlyphRecord> glyphs = GetGlyphOutlines(settings);
    const std::vector<ContourRecord> contours = OutlinesToContours(glyphs, settings.height);
    if (contours.empty())
        return {};

    RXFrame root(Name);
    // Glyphs without contours get a frame too, because contour.glyph is used as an index into
    // these children.
    for (const GlyphRecord &glyph : glyphs)
        root.AddChild(RXFrame(glyph.character));
    for (const ContourRecord &contour : contours)
        root.children[contour.glyph].AddShape(extrusionOf(contour, settings.thickness));

    RXScene scene;
    scene.unit = 0;
    scene.AddColor(materialOf(settings.color));
    scene.SetRoot(std::move(root));
    return scene;
}
