#include "main/commands/manualtext.h"

#include "main/commands/manuallook.h"
#include "platform/filecontent.h"

#include <QAbstractTextDocumentLayout>
#include <QEvent>
#include <QPointer>
#include <QRegularExpression>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextFrame>

using namespace Qt::StringLiterals;

ManualText::ManualText()
{
    setFrameShape(QFrame::NoFrame);
    setOpenLinks(false);
    setFocusPolicy(Qt::TabFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // lines don't break anew when it comes
    connect(this, &QTextBrowser::anchorClicked, this, &ManualText::follow);
    connect(verticalScrollBar(), &QScrollBar::actionTriggered, this, // by the reader, and not by a new layout
            [this] { noteTop(verticalScrollBar()->sliderPosition()); });
}

void ManualText::noteTop(int top)
{
    QTextBlock block = document()->begin();
    while (block.next().isValid() && topOf(block.next()) <= top)
        block = block.next();
    m_topBlock = block.blockNumber();
    emit scrolled();
}

void ManualText::open(const QString &path, int topBlock)
{
    auto *text = new QTextDocument(this);
    text->setBaseUrl(QUrl::fromLocalFile(path));
    text->setDefaultFont(font());
    text->setMarkdown(QString::fromUtf8(contentOf(path)));
    setManual(*text, palette());
    m_sections.clear();
    for (QTextBlock block = text->begin(); block.isValid(); block = block.next())
        if (block.blockFormat().headingLevel() == 2)
            m_sections.append({block.text(), block.blockNumber()});
    const QPointer<QTextDocument> former = document();
    setDocument(text); // deletes only the one with which Qt begins
    delete former;
    setColumn();
    emit opened();
    scrollTo(topBlock);
}

/// With some air above it, in whole numbers like the scroll bar's.
double ManualText::topOf(const QTextBlock &block) const
{
    const double top = document()->documentLayout()->blockBoundingRect(block).top();
    return std::max(0.0, std::floor(top - 0.7 * letterWidth(font())));
}

void ManualText::scrollTo(int block)
{
    document()->size(); // lays it out to its end, or the scroll bar would stop before
    verticalScrollBar()->setValue(int(topOf(document()->findBlockByNumber(block))));
    m_topBlock = block;
    emit scrolled();
}

void ManualText::follow(const QUrl &link)
{
    const QUrl target = document()->baseUrl().resolved(link);
    if (target.toLocalFile() != path())
        open(target.toLocalFile());
    for (const Section &section : std::as_const(m_sections))
        if (section.heading == target.fragment(QUrl::FullyDecoded))
            scrollTo(section.block);
}

void ManualText::search(const QString &words)
{
    constexpr char16_t toFullWidth = u'！' - u'!';
    QString pattern;
    for (const QChar letter : words.simplified().normalized(QString::NormalizationForm_KC)) {
        const QString same = QRegularExpression::escape(letter);
        pattern += letter == u' '   ? u"[\\s\\x{2060}]*"_s
                   : letter <= u'~' ? u"[%1%2]"_s.arg(same, QChar(letter.unicode() + toFullWidth))
                                    : same;
    }
    const QRegularExpression wanted(pattern, QRegularExpression::CaseInsensitiveOption);
    if (words.isEmpty())
        return;
    if (!find(wanted)) {
        moveCursor(QTextCursor::Start);
        find(wanted);
    }
    noteTop(verticalScrollBar()->value());
}

/// Lines of more than forty letters are tiring to read.
void ManualText::setColumn()
{
    const double letter = letterWidth(font()), edge = 1.3 * letter;
    QTextFrameFormat page = document()->rootFrame()->frameFormat();
    page.setMargin(edge);
    page.setBottomMargin(4 * letter);
    page.setRightMargin(std::max(edge, viewport()->width() - edge - 40 * letter));
    document()->rootFrame()->setFrameFormat(page);
}

void ManualText::resizeEvent(QResizeEvent *event)
{
    QTextBrowser::resizeEvent(event);
    setColumn();
    scrollTo(m_topBlock);
}

/// The first one leads Qt to the place of the text cursor.
void ManualText::showEvent(QShowEvent *event)
{
    QTextBrowser::showEvent(event);
    scrollTo(m_topBlock);
}

void ManualText::changeEvent(QEvent *event)
{
    QTextBrowser::changeEvent(event);
    if (event->type() == QEvent::FontChange && !path().isEmpty())
        open(path(), m_topBlock);
}

/// Only who has marked something to copy needs the keys here.
void ManualText::mouseReleaseEvent(QMouseEvent *event)
{
    QTextBrowser::mouseReleaseEvent(event);
    if (textCursor().hasSelection())
        setFocus();
}
