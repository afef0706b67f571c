/*
 * Gives the text of a manual its look: spacing, headings, key caps, coloured names, tables,
 * pictures and captions. setManual is the way in; it installs a handler for pictures, goes through
 * the blocks once, and then sees to tables and captions. Nearly all measures are multiples of the
 * width of one full Japanese letter, so they grow with the font. As the text itself is edited, a
 * second run on the same document would add the captions again.
 */
#include "main/commands/manuallook.h"

#include "controls/pictures.h"

#include <QAbstractTextDocumentLayout>
#include <QFontMetricsF>
#include <QPainter>
#include <QPalette>
#include <QRegularExpression>
#include <QTextBlock>
#include <QTextList>
#include <QTextTable>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace
{

/// Draws pictures smoothly at any scale, and never wider than the text.
class PictureSetter : public QObject, public QTextObjectInterface
{
    Q_OBJECT
    Q_INTERFACES(QTextObjectInterface)
public:
    // The document becomes the parent and deletes the handler, which is why setManual needn't keep
    // it. From here on Qt asks it for the size and the drawing of each picture.
    PictureSetter(QTextDocument &text, double letter) : QObject(&text), m_letter(letter)
    {
        text.documentLayout()->registerHandler(QTextFormat::ImageObject, this);
    }

    QSizeF intrinsicSize(QTextDocument *text, int, const QTextFormat &format) override
    {
        const QUrl source(format.toImageFormat().name());
        if (source.scheme() == "button"_L1)
            return QSizeF(1.5, 1) * m_letter; // lower than it is drawn, so that its line doesn't grow
        // Pictures are shown at half their pixel size, so one of 800 pixels takes 400.
        const QSizeF size = picture(*text, source).size() / 2;
        const QTextFrameFormat page = text->rootFrame()->frameFormat();
        const double room = text->pageSize().width() - page.leftMargin() - page.rightMargin();
        // With room for 300, a width of 400 is scaled by 0.75; a small picture isn't enlarged. The
        // lower bound keeps the size positive when the page has no width yet, and an empty picture
        // is returned before the division.
        return size.isEmpty() ? size : size * std::clamp(room / size.width(), 0.1, 1.0);
    }

    void drawObject(QPainter *painter, const QRectF &place, QTextDocument *text, int,
                    const QTextFormat &format) override
    {
        const QUrl source(format.toImageFormat().name());
        painter->save();
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        if (source.scheme() == "button"_L1)
            Pictures::icon(source.path())
                .paint(painter, place.adjusted(0, -0.2 * m_letter, 0, 0.3 * m_letter).toRect());
        else
            painter->drawPixmap(place, picture(*text, source), {});
        painter->restore();
    }

private:
    static QPixmap picture(const QTextDocument &text, const QUrl &source)
    {
        // A picture that the document doesn't have gives a null pixmap, whose size is empty.
        return text.resource(QTextDocument::ImageResource, source).value<QPixmap>();
    }

    double m_letter;
};

QTextCharFormat sized(double letter, double factor, QFont::Weight weight = QFont::Normal)
{
    QTextCharFormat format;
    format.setProperty(QTextFormat::FontPixelSize, qRound(letter * factor));
    format.setFontWeight(weight);
    return format;
}

// `from` counts within the block. Merging changes only the properties that `format` holds, and a
// length of 0 changes no text.
void setLetters(const QTextBlock &block, int from, int length, const QTextCharFormat &format)
{
    QTextCursor letters(block);
    letters.setPosition(block.position() + from);
    letters.setPosition(block.position() + from + length, QTextCursor::KeepAnchor);
    letters.mergeCharFormat(format);
}

// All three are multiples of the letter width.
struct Spacing {
    double above, below, between; // paragraphs, and their lines
};

void setSpacing(const QTextBlock &block, double letter, const Spacing &spacing)
{
    QTextBlockFormat format;
    format.setTopMargin(spacing.above * letter);
    format.setBottomMargin(spacing.below * letter);
    // The distance is added between the lines: 0.4 with a letter of 16 pixels gives 6.4.
    format.setLineHeight(spacing.between * letter, QTextBlockFormat::LineDistanceHeight);
    QTextCursor(block).mergeBlockFormat(format);
}

void setHeading(const QTextBlock &block, int level, double letter, const QPalette &colours)
{
    constexpr double factors[] = {1.75, 1.4, 1.15};
    setSpacing(block, letter, level == 1 ? Spacing{0, 0.9, 0.2} : Spacing{level == 2 ? 2.4 : 1.4, 0.6, 0.2});
    QTextCursor line(block);
    line.movePosition(QTextCursor::EndOfBlock, QTextCursor::KeepAnchor);
    // Levels below the third use the third factor.
    line.setCharFormat(sized(letter, factors[std::min(level, 3) - 1], QFont::Bold)); // without the size from Markdown
    static const QRegularExpression step(u"^\\d+\\."_s);
    QTextCharFormat accent;
    accent.setForeground(colours.color(QPalette::Highlight));
    // Colours the number of a step, such as "3."; without one the captured length is 0 and nothing
    // is coloured.
    setLetters(block, 0, int(step.match(block.text()).capturedLength()), accent);
}

// Spacing acts behind the letter that carries it, so `behind` is the index of the letter before
// the gap. A negative width draws the next one closer.
void addGap(const QTextBlock &block, int behind, double width)
{
    QTextCharFormat gap;
    gap.setFontLetterSpacingType(QFont::AbsoluteSpacing);
    gap.setFontLetterSpacing(width);
    setLetters(block, behind, 1, gap);
}

/// Japanese has no blanks. Where a line is stretched, all of its air would go into one that stands before an "Esc".
void removeBlanks(const QTextBlock &block)
{
    static const QRegularExpression blank(u"(?<=[^\\x00-\\x7f]) (?=[!-~])|(?<=[!-~]) (?=[^\\x00-\\x7f])"_s);
    // Searched afresh after each deletion, because the positions behind it have moved. A blank
    // between two Latin words, as in "Page Up", stays.
    for (auto found = blank.match(block.text()); found.hasMatch(); found = blank.match(block.text())) {
        QTextCursor letter(block);
        letter.setPosition(block.position() + int(found.capturedStart()));
        letter.deleteChar();
    }
}

/// A quarter of a letter beside figures and Latin letters; and two signs that are half empty share their empty halves,
/// so that 。［ takes the room of one letter and a half.
void setGaps(const QTextBlock &block, double letter)
{
    static const QRegularExpression change(
        u"[ぁ-んァ-ヶー一-龠々](?=[0-9A-Za-z])|[0-9A-Za-z%](?=[ぁ-んァ-ヶー一-龠々])"_s);
    static const QRegularExpression hollow(u"[。、）］」](?=[［「（。、）］」])"_s);
    // The patterns look ahead without taking the next letter, so each match is just the one letter
    // that carries the gap. With a letter of 16 pixels the gaps are 4 and -8.
    for (const auto &[places, width] : {std::pair(&change, letter / 4), std::pair(&hollow, -letter / 2)})
        for (auto found = places->globalMatch(block.text()); found.hasNext();)
            addGap(block, int(found.next().capturedStart()), width);
}

/// What stands on a menu or button gets its own colour.
void markNames(const QTextBlock &block, const QPalette &colours)
{
    static const QRegularExpression name(u"［[^］]+］"_s);
    QTextCharFormat strong;
    strong.setForeground(colours.color(QPalette::Highlight).darker(125));
    for (auto found = name.globalMatch(block.text()); found.hasNext();) {
        const auto match = found.next();
        setLetters(block, int(match.capturedStart()), int(match.capturedLength()), strong);
    }
}

/// A key gets a cap, with some air on both sides: an invisible letter carries the left one.
void markKeys(const QTextBlock &block, double letter, const QPalette &colours)
{
    QTextCharFormat cap = sized(letter, 0.95);
    cap.setBackground(colours.color(QPalette::Midlight));
    QList<std::pair<int, int>> keys;
    for (auto run = block.begin(); !run.atEnd(); ++run)
        if (run.fragment().charFormat().fontFixedPitch())
            keys.prepend({run.fragment().position() - block.position(), run.fragment().length()});
    for (const auto &[from, length] : std::as_const(keys)) {
        QTextCursor key(block);
        key.setPosition(block.position() + from);
        key.setPosition(block.position() + from + length, QTextCursor::KeepAnchor);
        key.insertText(QChar(0x2060) + key.selectedText(), cap);
        addGap(block, from, letter / 4);
        // The invisible letter has moved the key by one, so its last letter now stands at from +
        // length.
        addGap(block, from + length, letter / 4);
    }
}

void setTable(QTextTable &table, double letter, const QPalette &colours)
{
    QTextTableFormat format = table.format();
    format.setWidth(QTextLength(QTextLength::PercentageLength, 100));
    format.setBorderCollapse(true);
    format.setBorder(1);
    format.setBorderStyle(QTextFrameFormat::BorderStyle_Solid);
    format.setBorderBrush(colours.color(QPalette::Midlight));
    format.setCellPadding(0.45 * letter);
    format.setTopMargin(0.3 * letter);
    format.setBottomMargin(1.1 * letter);
    table.setFormat(format);
    // Only the first row is shaded, as the head of the table.
    for (int column = 0; column < table.columns(); ++column) {
        QTextTableCell head = table.cellAt(0, column);
        QTextCharFormat shaded = head.format();
        shaded.setBackground(colours.color(QPalette::Window));
        head.setFormat(shaded);
    }
}

void setTables(const QTextFrame &frame, double letter, const QPalette &colours)
{
    // Looks at the direct children of the frame only; a table inside another one isn't reached.
    for (QTextFrame *inner : frame.childFrames())
        if (auto *table = qobject_cast<QTextTable *>(inner))
            setTable(*table, letter, colours);
}

/// The caption below a picture is the text that stands for it where it can't be seen.
void addCaptions(QTextDocument &text, double letter, const QPalette &colours)
{
    for (QTextBlock block = text.begin(); block.isValid(); block = block.next()) {
        const QTextImageFormat picture =
            block.begin().atEnd() ? QTextImageFormat() : block.begin().fragment().charFormat().toImageFormat();
        // A length of 2 means one picture and the end of the block. Pictures within a line of text
        // get no caption.
        if (!picture.isValid() || block.length() != 2)
            continue;
        const QString caption = picture.stringProperty(QTextFormat::ImageAltText);
        // With a caption the gap below is small, so that both are seen as belonging together.
        setSpacing(block, letter, {0.4, caption.isEmpty() ? 1.2 : 0.3, 0});
        if (caption.isEmpty())
            continue;
        QTextCharFormat small = sized(letter, 0.92);
        small.setForeground(colours.color(QPalette::Shadow));
        QTextCursor end(block);
        end.movePosition(QTextCursor::EndOfBlock);
        end.insertBlock(block.blockFormat(), small);
        end.insertText(caption, small);
        // Goes on from the new caption, so that the loop continues behind it.
        block = end.block();
        setSpacing(block, letter, {0, 1.4, 0.25});
    }
}

} // namespace

// This letter fills the full width of its font, which makes it the unit for the other measures.
double letterWidth(const QFont &font) { return QFontMetricsF(font).horizontalAdvance(u'あ'); }

void setManual(QTextDocument &text, const QPalette &colours)
{
    const double letter = letterWidth(text.defaultFont());
    new PictureSetter(text, letter);
    text.setIndentWidth(1.7 * letter);
    for (QTextBlock block = text.begin(); block.isValid(); block = block.next()) {
        if (const int level = block.blockFormat().headingLevel()) {
            setHeading(block, level, letter, colours);
            // Headings skip the steps below, among them the justified lines and the removal of
            // blanks.
            continue;
        }
        if (QTextCursor(block).currentTable()) {
            setSpacing(block, letter, {0, 0, 0.15});
        } else {
            // Items of a list stand closer together than paragraphs; the last one gets the full
            // 0.9. At the end of the text next() is invalid and has no list.
            setSpacing(block, letter, {0, block.textList() && block.next().textList() ? 0.5 : 0.9, 0.4});
            QTextBlockFormat even;
            even.setAlignment(Qt::AlignJustify);
            QTextCursor(block).mergeBlockFormat(even);
        }
        removeBlanks(block);
        markNames(block, colours);
        markKeys(block, letter, colours);
        // Must follow markKeys: its invisible letter then separates a key from the Japanese letter
        // before it, which would otherwise get a second gap.
        setGaps(block, letter);
    }
    setTables(*text.rootFrame(), letter, colours);
    // Comes after the loop, which would otherwise give the captions the spacing of ordinary
    // paragraphs.
    addCaptions(text, letter, colours);
}

#include "manuallook.moc"
