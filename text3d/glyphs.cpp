/*
 * Splits a text into characters as a reader sees them, draws each one through Qt's text layout and
 * sets it at its place in millimetres. GetGlyphOutlines moves a pen in font pixels with y down,
 * and only the last transform turns that into millimetres with y up. Each distinct character is
 * drawn once per call and then reused. drawOrStandIn decides what blanks, control characters and
 * characters without an outline become.
 */
#include "text3d/glyphs.h"

#include <QFontDatabase>
#include <QGlyphRun>
#include <QHash>
#include <QRawFont>
#include <QTextBoundaryFinder>
#include <QTextLayout>

using namespace Qt::StringLiterals;

namespace
{
constexpr int UnitsPerEm = 1440;

struct Drawn {
    QPainterPath path; // y down from the base line
    double advance = 0;
    bool missing = false;
};

/// The layout looks for the character in other fonts when this one lacks it.
Drawn draw(const QString &character, const QFont &font)
{
    QTextLayout layout(character, font);
    layout.beginLayout();
    const QTextLine line = layout.createLine();
    layout.endLayout();

    Drawn drawn{{}, QFontMetricsF(font).horizontalAdvance(character)};
    for (const QGlyphRun &run : line.glyphRuns()) {
        const QList<quint32> glyphs = run.glyphIndexes();
        for (qsizetype i = 0; i < glyphs.size(); ++i) {
            // Glyph 0 means that the font lacks the character. Only the first glyph of a run
            // counts, so a mark or selector without a glyph of its own does not condemn the whole
            // character.
            drawn.missing = drawn.missing || (i == 0 && glyphs[i] == 0);
            if (glyphs[i] != 0)
                drawn.path.addPath(
                    run.rawFont().pathForGlyph(glyphs[i]).translated(run.positions()[i] - QPointF(0, line.ascent())));
        }
    }
    return drawn;
}

Drawn drawOrStandIn(const QString &character, const QFont &font)
{
    // Taken from the full code point, since a character beyond 16 bits fills two QChars. The
    // string must not be empty.
    const QChar::Category category = QChar::category(character.toUcs4().first());
    if (category == QChar::Other_Format)
        return {};
    // A tab, for example, takes the width of one space.
    if (category == QChar::Other_Control)
        return {{}, draw(u" "_s, font).advance};
    Drawn drawn = draw(character, font);
    if (character[0].isSpace())
        return {{}, drawn.advance};
    if (drawn.missing || drawn.path.isEmpty()) { // coloured emoji are pictures without an outline
        drawn = draw(u"〓"_s, font);
        if (drawn.missing)
            drawn = draw(u"?"_s, font);
        drawn.missing = true;
    }
    return drawn;
}
} // namespace

QString japaneseFaceName()
{
    static const QString name = [] {
        const QStringList installed = QFontDatabase::families(QFontDatabase::Japanese);
        for (const QString &wanted : {u"ＭＳ ゴシック"_s, u"MS Gothic"_s, u"Noto Sans CJK JP"_s, u"IPAGothic"_s})
            if (installed.contains(wanted))
                return wanted;
        return installed.value(0, QFont().family());
    }();
    return name;
}

QFont fontOf(const TextSettings &settings, int pixelSize)
{
    const bool installed = QFontDatabase::hasFamily(settings.faceName);
    QFont font;
    // The Japanese face comes second, for characters that the chosen one lacks.
    font.setFamilies({installed ? settings.faceName : japaneseFaceName(), japaneseFaceName()});
    font.setPixelSize(pixelSize);
    font.setBold(settings.bold);
    font.setItalic(settings.italic);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

std::vector<GlyphRecord> GetGlyphOutlines(const TextSettings &settings)
{
    const QFont font = fontOf(settings, UnitsPerEm);
    const QFontMetricsF metrics(font);
    // `height` is that of the font's whole line, not of a capital letter: 50 millimetres over 1800
    // pixels give a scale of 1/36.
    const double scale = settings.height / std::max(metrics.height(), 1.0);

    std::vector<GlyphRecord> glyphs;
    QHash<QString, Drawn> known;
    QPointF pen(0, metrics.ascent());
    QTextBoundaryFinder characters(QTextBoundaryFinder::Grapheme, settings.text);
    // toNextBoundary gives -1 at the end of the text, which ends the loop, also for an empty text.
    for (qsizetype from = 0, to; (to = characters.toNextBoundary()) > 0; from = to) {
        const QString character = settings.text.sliced(from, to - from);
        // CR and LF together form one character here, so both kinds of line end are caught.
        if (character.endsWith(u'\n')) {
            pen = {0, pen.y() + metrics.lineSpacing()};
            continue;
        }
        if (!known.contains(character))
            known.insert(character, drawOrStandIn(character, font));
        const Drawn &drawn = known[character];
        // The shift to the pen applies first and the scale after it, so the pen stays in font
        // pixels.
        const QTransform toPlace = QTransform::fromScale(scale, -scale).translate(pen.x(), pen.y());
        glyphs.push_back({character, toPlace.map(drawn.path), drawn.missing});
        pen.rx() += drawn.advance;
    }
    return glyphs;
}
