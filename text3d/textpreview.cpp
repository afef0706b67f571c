/*
 * Draws the letters with the contours the solid is built from. setText() does the costly work
 * once: it fetches the outlines, turns them into contours, measures them and picks the remark,
 * then asks for a repaint. Painting only reads these results, so they must change together.
 */
#include "text3d/textpreview.h"

#include <QFontDatabase>
#include <QPainter>

using namespace Qt::StringLiterals;

void TextPreview::setText(const TextSettings &settings)
{
    const std::vector<GlyphRecord> glyphs = GetGlyphOutlines(settings);
    m_settings = settings;
    m_contours = OutlinesToContours(glyphs, settings.height);
    m_box = {};
    for (const ContourRecord &contour : m_contours)
        m_box |= contour.points.boundingRect();

    // One remark at most is shown; characters that cannot be built come before a missing font.
    if (std::ranges::any_of(glyphs, &GlyphRecord::missing))
        m_remark = u"立体にできない文字は「〓」になります。"_s;
    else if (!QFontDatabase::hasFamily(settings.faceName))
        m_remark = u"このフォントはないため、%1 で作成します。"_s.arg(japaneseFaceName());
    else
        m_remark.clear();
    update();
}

void TextPreview::paintLetters(QPainter &painter, const QRectF &room) const
{
    constexpr double LargestLine = 150, SmallestWithSides = 12; // pixels
    // The back is shifted right and up by a fixed share of the thickness: 100 mm gives 30 and 24
    // mm.
    const QPointF depth = QPointF(0.3, 0.24) * m_settings.thickness;
    // Covers front and back, so the shifted sides fit into the room as well.
    const QRectF whole = m_box | m_box.translated(depth);
    // The cap keeps a short text from filling the widget: at a height of 500 mm the scale is at
    // most 0.3 pixels per mm.
    const double scale =
        std::min({room.width() / whole.width(), room.height() / whole.height(), LargestLine / m_settings.height});
    painter.translate(room.center());
    // The contours have y pointing up, the widget has it pointing down.
    painter.scale(scale, -scale);
    painter.translate(-whole.center());

    const QColor color(m_settings.color);
    if (scale * m_settings.height >= SmallestWithSides)
        for (const ContourRecord &contour : m_contours)
            for (qsizetype i = 1; i < contour.points.size(); ++i) {
                const QPointF from = contour.points[i - 1], to = contour.points[i];
                // The unit normal on the left of the edge. An edge from (0,0) to (10,0) gives
                // (0,1), so the solid must lie on the right of its direction.
                const QPointF outwards = QPointF(from.y() - to.y(), to.x() - from.x()) / QLineF(from, to).length();
                if (QPointF::dotProduct(outwards, depth) <= 0)
                    continue;
                // Upper edges come out lighter: one facing up gets 165, one facing right 220, and
                // a larger factor is darker.
                const QColor side = color.darker(qRound(220 - 55 * outwards.y()));
                painter.setPen(QPen(side, 0)); // closes the seams between the sides
                painter.setBrush(side);
                painter.drawConvexPolygon(QPolygonF{from, to, to + depth, from + depth});
            }
    // The fronts come after the sides of all letters and cover whatever lies behind them.
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    for (const ContourRecord &contour : m_contours)
        painter.drawPolygon(contour.points);
}

void TextPreview::paintEvent(QPaintEvent *)
{
    const bool darkLetters = qGray(m_settings.color) < 130;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(palette().color(QPalette::Mid));
    painter.setBrush(darkLetters ? QColor(0xf4, 0xf6, 0xf8) : QColor(0x33, 0x3c, 0x47));
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 4, 4);
    // Without contours the box is empty, and fitting the letters to it would have no meaning.
    if (m_contours.empty())
        return;

    const QRect inside = rect().adjusted(10, 6, -10, -6);
    painter.setPen(darkLetters ? QColor(0x33, 0x3c, 0x47) : QColor(0xdd, 0xe2, 0xe8));
    painter.drawText(inside, Qt::AlignLeft | Qt::AlignTop, m_remark);
    painter.drawText(inside, Qt::AlignRight | Qt::AlignBottom,
                     u"幅 %1 × 高さ %2 × 厚さ %3 mm"_s.arg(m_box.width(), 0, 'f', 0)
                         .arg(m_box.height(), 0, 'f', 0)
                         .arg(m_settings.thickness, 0, 'g', 7));
    // Keeps one line free at the top for the remark and one at the bottom for the size.
    const int line = fontMetrics().height() + 4;
    paintLetters(painter, inside.adjusted(6, line, -6, -line));
}
