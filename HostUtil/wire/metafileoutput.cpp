// A drawing as a metafile at a scale, in a file or on the clipboard.

#include "HostUtil/cad/geometry.h"
#include "HostUtil/wire/labels.h"
#include "HostUtil/wire/metafile.h"
#include "platform/files.h"

#include <QClipboard>
#include <QDataStream>
#include <QGuiApplication>
#include <QIODevice>
#include <QMimeData>

using namespace Qt::StringLiterals;

namespace
{
constexpr double Fine = 100;            // logical units in a drawing unit
constexpr double Farthest = 1e9;        // logical units; twice that still is a number of 32 bits
constexpr int MeasureUnits = 0x1000000; // the bit that all units of lengths and numbers have

// Clamping comes before the conversion, as a value beyond the range of int has no defined result
// there.
int logical(double value) { return cad::truncated(std::clamp(value, -Farthest, Farthest)); }
QPoint logical(const WirePoint &place) { return {logical(place.x), logical(place.y)}; }
/// Lines run between whole drawing units. The nudge keeps 909.9999999 from becoming 909.
QPoint onGrid(const WirePoint &place) { return logical(glm::trunc(place * (1 + 1e-12)) * Fine); }

// Draws the whole drawing while it is constructed; afterwards only the finished file and the size
// are read. Places go from drawing units to logical units here, and from those to dots by the
// mapping of the file. It keeps a reference to the drawing, which must outlive it.
class Sheet
{
public:
    // A scale or resolution of 0 stands for a default: scale 1, and one dot in a millimetre. A
    // resolution of 254 gives 10 dots in a millimetre.
    Sheet(const WIREDATA &drawing, const WireOutputOptions &options)
        : m_drawing(drawing), m_content(options.content), m_scale(options.scale == 0 ? 1 : options.scale),
          m_dotsPerMm(options.resolution == 0 ? 1 : options.resolution / 25.4),
          m_sizes{length(WireLineWidth), length(WireDimensionWidth), length(WireTextSize)}, m_area(area()),
          m_low(onGrid(m_area.min)), m_high(onGrid(m_area.max)), m_file(mapping())
    {
        // The bounds take in the whole area even where nothing is drawn near its rim.
        m_file.cover({m_low, m_high});
        m_file.setPen(logical(m_sizes.linePen * Fine), colour(WireLineColour));
        // Records are played in order, so pictures go first and lines and texts lie over them.
        for (const WireImage &image : drawing.images)
            m_file.picture(image.picture, logical(image.origin * Fine), logical((image.origin + image.size) * Fine));
        drawLines(drawing.lines);
        if (hasContent(m_content, WireContentDimensions))
            drawDimensions();
        if (hasContent(m_content, WireContentCaptions))
            for (const WireCaption &caption : drawing.captions)
                drawCaption(caption);
    }

    const Metafile &file() const { return m_file; }
    WirePoint size() const { return m_area.max - m_area.min; }

private:
    /// Null unless the metric's unit has one of the bits.
    const WireDataMetric *metric(WireMetric id, int unitBits) const
    {
        const WireDataMetric *found = m_drawing.FindMetric(id);
        return found && (found->unit & unitBits) ? found : nullptr;
    }
    double length(WireMetric id) const
    {
        // At scale 0.02 and 10 dots in a millimetre, a width of 2 dots is (2 + 0.4) * 0.1 * 50 =
        // 12 drawing units. A metric that isn't there gives 0.
        const WireDataMetric *found = m_drawing.FindMetric(id);
        return found ? ConvertMetricLength(found->value, found->unit, 1 / m_dotsPerMm, 1 / m_scale) : 0;
    }
    WireColour colour(WireMetric id) const
    {
        const WireDataMetric *found = metric(id, WireUnitColour);
        return found ? WireColour(found->integer) : 0;
    }

    WireExtent area() const
    {
        WireExtent extent = drawingExtent(m_drawing, m_sizes, m_content);
        extent.grow(m_dotsPerMm);
        return extent;
    }
    Metafile::Mapping mapping() const
    {
        // Scale 0.02 gives 50.0001, cut to 5000 units after the factor 100, for 1000 dots at 10 in
        // a millimetre: 100 mm for 5000 units. The small addition keeps a quotient just below a
        // whole number from losing a unit to the cut. From scale 1 on, the dots grow instead:
        // scale 2 gives 2000 dots for 100 units.
        const double reduced = m_scale < 1 ? 1 / m_scale + 0.0001 : 1, enlarged = std::max(m_scale, 1.0);
        return {logical(std::trunc(reduced * 100) * Fine),
                logical(enlarged * m_dotsPerMm * 100),
                {m_low.x(), m_high.y()},
                m_dotsPerMm * 25.4};
    }

    void drawLines(const std::vector<WireLine> &lines)
    {
        for (const WireLine &line : lines)
            m_file.line(onGrid({line.x1, line.y1}), onGrid({line.x2, line.y2}));
    }

    void drawDimensions()
    {
        const WireDataMetric *slopes = metric(WireSlopeMarks, MeasureUnits),
                             *font = metric(WireDimensionFont, WireUnitFont);
        // Replaces the pen of the drawing's own lines, so those must already be written.
        m_file.setPen(logical(m_sizes.dimensionPen * Fine), colour(WireDimensionColour));
        for (const WireLineSet &set : m_drawing.shownDimensions()) {
            // Slope marks are left out only if the metric is there and is 0; without it they are
            // drawn.
            if (WireLineSet::isSlopes(set.kind) && slopes && slopes->value == 0)
                continue;
            drawLines(set.lines);
            for (const WireLineSet::Circle &circle : set.circles)
                m_file.ellipse(onGrid(circle.centre - circle.radius), onGrid(circle.centre + circle.radius));
            // Text positions keep their fractions of a drawing unit, unlike the lines, which run
            // on the grid.
            for (const WireDimensionText &text : set.texts)
                drawText(text, text.position * Fine,
                         CreateLabelFont(font ? font->font : std::nullopt, text.sizeFactor * m_sizes.text * Fine,
                                         text.direction),
                         colour(WireTextColour));
        }
    }

    void drawCaption(const WireCaption &caption)
    {
        const WirePoint low(m_low.x(), m_low.y()), room = WirePoint(m_high.x(), m_high.y()) - low;
        WireFont font = CreateScaledFont(caption.font, Fine);
        WirePoint place = caption.position * Fine;
        if (caption.fitted) {
            // The caption is measured at its own size and then scaled until the larger share of
            // the area is 1: a text twice as wide as the area gets half its size. Scaling starts
            // again from `caption.font`, so the height isn't cut to a whole number twice. A share
            // of 0 leaves the font alone and avoids a division by zero.
            const WirePoint share = measure(linesOf(caption), font) / room;
            if (const double larger = std::max(share.x, share.y); larger > 0)
                font = CreateScaledFont(caption.font, Fine / larger);
            place = low + room * anchorShares(caption.alignment);
        }
        // A relative caption gives its position in shares of the area, from the lower left: (0.5,
        // 0.5) is the middle. This goes before the place found for a fitted one.
        drawText(caption, caption.relative ? low + room * caption.position : place, font, caption.colour);
    }

    // Without the carriage returns, both usual line endings split alike. An empty text still gives
    // one empty line.
    static QStringList linesOf(const WireDimensionText &text) { return QString(text.text).remove(u'\r').split(u'\n'); }
    static WirePoint measure(const QStringList &lines, const WireFont &font)
    {
        // Uses the same width rule as `Metafile::text`, so the block measured here is the block
        // drawn there. The widest line sets the width.
        const double height = std::abs(font.height);
        double width = 0;
        for (const QString &line : lines)
            width = std::max(width, labelWidth(line, height));
        return {width, height * double(lines.size())};
    }

    void drawText(const WireDimensionText &text, const WirePoint &place, const WireFont &font, WireColour colour)
    {
        const QStringList lines = linesOf(text);
        const WirePoint size = measure(lines, font);
        // The block is anchored as a whole, and its lines then share one left edge.
        WirePoint corner = place + labelCorner(text, size.x, size.y);
        for (const QString &line : lines) {
            // An empty line writes nothing but still takes its height, since the corner moves down
            // in either case.
            if (!line.isEmpty())
                m_file.text(line, logical(corner), font, colour);
            corner -= text.up * double(std::abs(font.height));
        }
    }

    // The order of these members matters, as they are initialised in it: the sizes need scale and
    // resolution, the area needs the sizes and content, the corners need the area, and the file's
    // mapping needs the corners.
    const WIREDATA &m_drawing;
    const int m_content;
    const double m_scale, m_dotsPerMm;
    const WireSizes m_sizes;
    const WireExtent m_area;
    const QPoint m_low, m_high;
    Metafile m_file;
};

QByteArray boardHeader(const WireOutputResult &result)
{
    constexpr qint32 Version = 1000;
    // The length 4 takes in the zero that ends the mark. With the version and two doubles the
    // header has 4 + 4 + 16 = 24 bytes, in little-endian order on any machine.
    QByteArray bytes("qxm", 4);
    QDataStream out(&bytes, QIODevice::Append);
    out.setByteOrder(QDataStream::LittleEndian);
    out << Version << double(result.width) << double(result.height);
    return bytes;
}

bool PutMetafileOnClipboard(const QByteArray &metafile)
{
    // The clipboard belongs to a QGuiApplication, so a program with only a core application gets
    // false.
    if (!qobject_cast<QGuiApplication *>(QCoreApplication::instance()))
        return false;
    auto *data = new QMimeData;
    // The same bytes are offered under several names, because programs ask for the format by
    // different ones.
    for (const QString &type :
         {u"image/emf"_s, u"image/x-emf"_s, u"application/x-openoffice-emf;windows_formatname=\"Image EMF\""_s})
        data->setData(type, metafile);
    // The clipboard takes ownership of the data, so it isn't deleted here.
    QGuiApplication::clipboard()->setMimeData(data);
    return true;
}
} // namespace

WireResult OutputWireDataToFile(int handle, const QString &path, const WireOutputOptions &options,
                                WireOutputResult *result)
{
    const WIREDATA *drawing = Qmc_Items::Find(handle);
    // Written as a negation so that a NaN is refused along with negative scales. A scale of 0
    // passes and counts as 1 in `Sheet`.
    if (!drawing || path.isEmpty() || !(options.scale >= 0))
        return WireBadArgument;
    const Sheet sheet(*drawing, options);
    const QRect bounds = sheet.file().bounds();
    const WireOutputResult made{bounds.right() - bounds.left(), bounds.bottom() - bounds.top(), float(sheet.size().x),
                                float(sheet.size().y), options.scale};
    // Only a file gets the header; the clipboard is given the bare metafile.
    const QByteArray header = options.format == WireOutputOptions::BoardFile ? boardHeader(made) : QByteArray();
    const bool written = path.compare(WireClipboard, Qt::CaseInsensitive) == 0
                             ? PutMetafileOnClipboard(sheet.file().bytes())
                             : replaceFile(path, header + sheet.file().bytes()) == WriteResult::Done;
    // The caller's result is left as it was if the writing fails.
    if (written && result)
        *result = made;
    return written ? WireDone : WireWriteFailed;
}
