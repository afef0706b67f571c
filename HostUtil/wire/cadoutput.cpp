// A drawing as a DXF or jw_cad file.

#include "HostUtil/cad/dxffile.h"
#include "HostUtil/cad/styles.h"
#include "HostUtil/wire/wiredata.h"
#include "platform/files.h"

#include <QBuffer>

using namespace Qt::StringLiterals;

namespace
{
constexpr int Group = 1001;
// Height of a dimension text with a size factor of 1, before scaling. The extent is measured with
// the same value, so that the centring fits what is written.
constexpr double TextSize = 200;

class CadDrawing
{
public:
    CadDrawing(const WIREDATA &drawing, const WireDxfOptions &options) : m_options(options)
    {
        // The offset must be known before anything is added, because place() applies it to each
        // point at once. An extent from (0, 0) to (8000, 6000) gives (-4000, -3000).
        if (options.format == WireDxfOptions::JwCad) { // its origin is the middle of the paper
            const WireExtent extent = drawingExtent(drawing, {.text = TextSize}, options.content);
            m_offset = -(extent.min + extent.max) / 2.0;
        }
        if (hasContent(options.content, WireContentLines))
            addLines(drawing.lines, layer(u"躯体"_s, 300));
        if (hasContent(options.content, WireContentDimensions))
            for (const WireLineSet &set : drawing.shownDimensions())
                addDimensions(set, layer(u"寸法線"_s, 900));
        // Captions alone bring a colour of their own. Of the font's height only the size counts,
        // not the sign.
        if (hasContent(options.content, WireContentCaptions))
            for (const WireCaption &caption : drawing.captions)
                addText(caption, std::abs(caption.font.height), layer(u"その他"_s, 1000, caption.colour));
    }

    CadSaveResult save(QIODevice &file) const
    {
        return m_options.format == WireDxfOptions::Dxf ? m_file.SaveDxf(file) : m_file.SaveJwCad(file);
    }

private:
    // A WireColour has red in its lowest byte, where a QRgb has blue, so the two change places:
    // 0x0000FF becomes red. The default of 0 is black.
    CDxfPrimitive layer(const QString &name, int number, WireColour colour = 0) const
    {
        return {.m_layer = m_options.numberedLayers ? QString::number(number) : name,
                .m_group = Group,
                .m_color = DxfColorFromRgb(qRgb(qBlue(colour), qGreen(colour), qRed(colour)))};
    }
    static CDxfPrimitive solid(CDxfPrimitive pen)
    {
        pen.m_lineType = u"CONTINUOUS"_s;
        return pen;
    }
    // Shifted first and scaled afterwards, so the offset is in the drawing's own units.
    CVector place(const WirePoint &point) const { return {(point + m_offset) * double(m_options.factor), 0}; }

    void addLines(const std::vector<WireLine> &lines, const CDxfPrimitive &layer)
    {
        const CDxfPrimitive pen = solid(layer);
        for (const WireLine &line : lines)
            m_file.GetEntities().append(CDxfLine{pen, place({line.x1, line.y1}), place({line.x2, line.y2})});
    }

    void addDimensions(const WireLineSet &set, const CDxfPrimitive &layer)
    {
        addLines(set.lines, layer);
        for (const WireLineSet::Circle &circle : set.circles)
            m_file.GetEntities().append(
                CDxfCircle{solid(layer), place(circle.centre), circle.radius * m_options.factor});
        for (const WireDimensionText &text : set.texts)
            addText(text, text.sizeFactor * TextSize, layer);
    }

    void addText(const WireDimensionText &source, double height, const CDxfPrimitive &layer)
    {
        if (source.text.isEmpty())
            return;
        auto text = cad::like<CDxfText>(layer);
        // The pairs go first, so that a line break of two characters leaves one space and not two.
        text.m_text = source.text.split(u"\r\n"_s).join(u' ').replace(u'\n', u' ').replace(u'\r', u' ');
        text.m_insertion = text.m_alignment = place(source.position);
        text.m_height = height * m_options.factor;
        // A direction of (0, 1) gives 90 degrees.
        text.m_rotation = CMath::RadToDeg(std::atan2(source.direction.y, source.direction.x));
        // Right outranks centre and, below, bottom outranks middle; without an anchor bit the text
        // is aligned left and top.
        text.m_hAlign = source.alignment & AnchorRight    ? CDxfText::Right
                        : source.alignment & AnchorCentre ? CDxfText::Centre
                                                          : CDxfText::Left;
        text.m_vAlign = source.alignment & AnchorBottom   ? CDxfText::Bottom
                        : source.alignment & AnchorMiddle ? CDxfText::HalfHeight
                                                          : CDxfText::Top;
        m_file.GetEntities().append(text);
    }

    const WireDxfOptions m_options;
    WirePoint m_offset{0};
    CDxfFile m_file;
};
} // namespace

WireResult OutputWireDataToDXF(int handle, const QString &path, const WireDxfOptions &options)
{
    const WIREDATA *drawing = Qmc_Items::Find(handle);
    // The range is tested for being met and then negated, so that a factor that is no number is
    // refused too.
    if (!drawing || path.isEmpty() || !(options.factor >= 1e-9f && options.factor <= 1e6f) ||
        (options.format != WireDxfOptions::Dxf && options.format != WireDxfOptions::JwCad))
        return WireBadArgument;
    // Written to memory first: if saving fails, replaceFile isn't called and a file already at the
    // path stays as it was.
    QBuffer bytes;
    bytes.open(QIODevice::WriteOnly);
    const bool whole = CadDrawing(*drawing, options).save(bytes) == CadSaveResult::Written;
    return whole && replaceFile(path, bytes.data()) == WriteResult::Done ? WireDone : WireWriteFailed;
}
