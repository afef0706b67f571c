/*
 * Draws and runs a window's own caption bar and borders with a child widget that covers the whole
 * window but is masked down to its margins. The window's events come in through an event filter: a
 * change of size or state recomputes margins, geometry and mask, while a new title, icon or
 * activation only repaints. Painting and mouse handling share placeOf, so what is drawn and what
 * can be clicked agree. Callers hold integer handles, which stand for slots in the list of frames;
 * the window owns its frame, so a slot empties itself when the window is destroyed.
 */
#include "HostUtil/windowframe.h"

#include <QtWidgets>

namespace
{
constexpr int FirstHandle = 0x10000, Border = 4, CaptionHeight = 28, IconSize = 16;

// A colour can be absent, or present but invalid. An invalid one still counts as set, which stops
// the fallback to another look and makes paintTitle draw nothing.
struct Look {
    std::optional<QColor> colour;
    int image = -1;
    unsigned flags = 0;
    bool isSet() const { return colour || image >= 0; }
};

/// Lies over the margins of a window that has no frame of the desktop.
class KVZWindowFrame : public QWidget
{
public:
    // A window that already has a frame shows that frame's margins and flag, so the values from
    // before are taken over from the older frame. Otherwise the frame's margins would be saved as
    // the window's own.
    KVZWindowFrame(QWidget *window, unsigned flags, const KVZWindowFrame *older)
        : QWidget(window), m_flags(flags), m_margins(older ? older->m_margins : window->contentsMargins()),
          m_wasFrameless(older ? older->m_wasFrameless : window->windowFlags().testFlag(Qt::FramelessWindowHint))
    {
        if (!(flags & FrameLayoutOnly))
            setDefaultLook();
        setMouseTracking(true);
        setFrameless(true);
        window->installEventFilter(this);
        Refresh();
        show();
    }

    void giveWindowBack()
    {
        // The filter goes first: setFrameless shows a visible window again, and the Show event
        // would make Refresh put the frame's margins back.
        parentWidget()->removeEventFilter(this);
        parentWidget()->setContentsMargins(m_margins);
        setFrameless(m_wasFrameless);
    }

    Look looks[FrameElements][FrameStates];
    QList<QPixmap> images;

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        using enum QEvent::Type;
        const QEvent::Type type = event->type();
        if (type == Resize || type == WindowStateChange || type == Show)
            Refresh();
        else if (type == ActivationChange || type == WindowTitleChange || type == WindowIconChange)
            update();
        return false;
    }

    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        for (const int element : {FrameCaption, FrameIcon, FrameClose, FrameMaximise, FrameMinimise, FrameLeft,
                                  FrameRight, FrameTop, FrameBottom})
            paintElement(painter, element);
        paintTitle(painter, FrameTitleShadow);
        paintTitle(painter, FrameTitle);
    }

    void mousePressEvent(QMouseEvent *event) override
    {
        if (event->button() != Qt::LeftButton)
            return;
        m_pressed = m_hot = buttonAt(event->pos());
        update();
        if (const Qt::Edges edges = edgesAt(event->pos()))
            window()->windowHandle()->startSystemResize(edges);
        else if (m_pressed < 0)
            m_captionPressed = true;
    }

    void mouseMoveEvent(QMouseEvent *event) override
    {
        // The desktop takes the mouse only when it moves, or there would be no double clicks.
        if (std::exchange(m_captionPressed, false) && event->buttons() & Qt::LeftButton)
            window()->windowHandle()->startSystemMove();
        m_hot = buttonAt(event->pos());
        setCursor(cursorFor(edgesAt(event->pos())));
        update();
    }

    void mouseReleaseEvent(QMouseEvent *event) override
    {
        if (event->button() != Qt::LeftButton)
            return;
        m_captionPressed = false;
        update();
        const int button = std::exchange(m_pressed, -1);
        // A button acts only when the mouse is released over the one it was pressed on; sliding
        // off it cancels the click.
        if (button != buttonAt(event->pos()))
            return;
        // Closing waits until this handler has returned, as it may bring about the end of the
        // window and of this frame with it.
        if (button == FrameClose)
            QTimer::singleShot(0, window(), &QWidget::close);
        else if (button == FrameMinimise)
            window()->showMinimized();
        else if (button == FrameMaximise)
            toggleMaximised();
    }

    void mouseDoubleClickEvent(QMouseEvent *event) override
    {
        // Qt sends the second press of a double click here and not to mousePressEvent. Passing it
        // on for buttons and borders keeps quick repeated clicks working, since the release needs
        // m_pressed to be set.
        if (event->button() == Qt::LeftButton && buttonAt(event->pos()) < 0 && !edgesAt(event->pos()))
            toggleMaximised();
        else
            mousePressEvent(event);
    }

    void leaveEvent(QEvent *) override
    {
        m_hot = -1;
        update();
    }

private:
    // A maximised window has no borders, so edgesAt finds nothing to size there.
    int border() const { return window()->isMaximized() ? 0 : Border; }
    void toggleMaximised() { window()->setWindowState(window()->windowState() ^ Qt::WindowMaximized); }

    void setFrameless(bool frameless)
    {
        const bool shown = window()->isVisible();
        window()->setWindowFlag(Qt::FramelessWindowHint, frameless); // which hides it
        if (shown)
            window()->show();
    }

    void setDefaultLook()
    {
        const QPalette colours = palette();
        looks[FrameDefaults][FrameActive].colour = colours.color(QPalette::Button);
        for (const int element : {FrameCaption, FrameIcon, FrameLeft, FrameTop, FrameRight, FrameBottom}) {
            looks[element][FrameActive].colour = colours.color(QPalette::Highlight);
            looks[element][FrameInactive].colour = colours.color(QPalette::Mid);
        }
        // Buttons get no active look: at rest they fall back to FrameDefaults. FrameRestore needs
        // its own entries, because the button of a maximised window takes its look from there.
        for (const int button : {FrameClose, FrameMinimise, FrameMaximise, FrameRestore}) {
            looks[button][FrameHot].colour = colours.color(QPalette::Midlight);
            looks[button][FramePressed].colour = colours.color(QPalette::Mid);
        }
        looks[FrameTitle][FrameActive] = {colours.color(QPalette::HighlightedText), -1, FrameTextMiddle};
        looks[FrameTitle][FrameInactive] = {colours.color(QPalette::WindowText), -1, FrameTextMiddle};
        looks[FrameTitleShadow][FrameActive] = {colours.color(QPalette::Highlight).darker(), -1, FrameTextMiddle};
        // Invalid and not absent: an absent colour would fall back to the active shadow, and
        // inactive titles would get one too.
        looks[FrameTitleShadow][FrameInactive].colour = QColor();
    }

    void Refresh()
    {
        // Added to the saved margins, so that repeated calls don't pile up. The frame takes 4, 32,
        // 4 and 4 pixels at the left, top, right and bottom, or 0, 28, 0 and 0 when maximised.
        const QMargins frame(border(), border() + CaptionHeight, border(), border());
        window()->setContentsMargins(m_margins + frame);
        setGeometry(window()->rect());
        // The middle is cut out, so that the frame neither paints over the contents nor takes
        // their mouse events. In a window of 400 by 300, the hole is 392 by 264 and starts at (4,
        // 32).
        setMask(QRegion(rect()) - (rect() - frame));
        raise();
        update();
    }

    // Lays the buttons out from the right edge. At a width of 400, not maximised, the wide buttons
    // start at 362 for close, 328 for maximise and 296 for minimise; the title runs from 30 to
    // 292, 4 pixels short of minimise. Square buttons are 24 wide and start at 370, 344 and 318.
    QRect placeOf(int element) const
    {
        const int b = border(), side = CaptionHeight - 4;
        const bool square = m_flags & FrameSquareButtons;
        const int wide = square ? side : 32;
        const QRect close(width() - b - wide - 2, b + 2, wide, side), maximise = close.translated(-wide - 2, 0);
        const QRect minimise = maximise.translated(square ? -wide - 2 : -wide, 0);
        const QRect title(b + IconSize + 10, b, minimise.left() - b - IconSize - 14, CaptionHeight);
        const std::map<int, QRect> places{{FrameCaption, {b, b, width() - 2 * b, CaptionHeight}},
                                          {FrameTitle, title},
                                          {FrameTitleShadow, title.translated(1, 1)},
                                          {FrameIcon, {b + 4, b + (CaptionHeight - IconSize) / 2, IconSize, IconSize}},
                                          {FrameLeft, {0, b, b, height() - 2 * b}},
                                          {FrameTop, {0, 0, width(), b}},
                                          {FrameRight, {width() - b, b, b, height() - 2 * b}},
                                          {FrameBottom, {0, height() - b, width(), b}},
                                          {FrameClose, close},
                                          {FrameMinimise, minimise},
                                          {FrameMaximise, maximise}};
        return places.at(element);
    }

    int buttonAt(QPoint point) const
    {
        for (const int button : {FrameMinimise, FrameMaximise, FrameClose})
            if (placeOf(button).contains(point))
                return button;
        return -1;
    }

    /// Near a corner, a border sizes in both directions.
    Qt::Edges edgesAt(QPoint point) const
    {
        if (rect().adjusted(border(), border(), -border(), -border()).contains(point) || !rect().contains(point))
            return {};
        // Corners reach 28 pixels along each border. At 400 by 300, (2, 150) gives left only,
        // while (2, 10) and (10, 2) both give left and top.
        return Qt::Edges()
            .setFlag(Qt::LeftEdge, point.x() < CaptionHeight)
            .setFlag(Qt::RightEdge, point.x() >= width() - CaptionHeight)
            .setFlag(Qt::TopEdge, point.y() < CaptionHeight)
            .setFlag(Qt::BottomEdge, point.y() >= height() - CaptionHeight);
    }

    static Qt::CursorShape cursorFor(Qt::Edges edges)
    {
        const bool across = edges & (Qt::LeftEdge | Qt::RightEdge), upright = edges & (Qt::TopEdge | Qt::BottomEdge);
        if (across && upright)
            return edges.testFlag(Qt::LeftEdge) == edges.testFlag(Qt::TopEdge) ? Qt::SizeFDiagCursor
                                                                               : Qt::SizeBDiagCursor;
        return across ? Qt::SizeHorCursor : upright ? Qt::SizeVerCursor : Qt::ArrowCursor;
    }

    const Look &lookOf(int element, int state) const
    {
        // A look is taken whole and not mixed: a state that has only an image gets no colour from
        // the active look. The last resort is the active look of FrameDefaults.
        for (const Look *look : {&looks[element][state], &looks[element][FrameActive]})
            if (look->isSet())
                return *look;
        return looks[FrameDefaults][FrameActive];
    }

    int stateOf(int element) const
    {
        // While a button is held down, no other turns hot, and the held one looks pressed only
        // with the mouse over it.
        if (element == m_hot && (m_pressed < 0 || m_pressed == element))
            return m_pressed == element ? FramePressed : FrameHot;
        return isEnabled() && isActiveWindow() ? FrameActive : FrameInactive;
    }

    void paintElement(QPainter &painter, int element) const
    {
        const QRect place = placeOf(element);
        // In a maximised window the button changes its look and symbol, but place and state are
        // still asked for FrameMaximise: placeOf would throw for FrameRestore, and m_hot and
        // m_pressed don't hold it.
        const int shown = element == FrameMaximise && window()->isMaximized() ? FrameRestore : element;
        const Look &look = lookOf(shown, stateOf(element));
        // The icon is left unfilled unless the frame is layout only, so that the caption's colour
        // shows behind it.
        if (look.colour && look.colour->isValid() && (element != FrameIcon || m_flags & FrameLayoutOnly))
            painter.fillRect(place, *look.colour);
        // KVZFrameSetImage doesn't check the number, so one that names no image is caught here.
        if (look.image >= 0 && look.image < images.size())
            painter.drawPixmap(place, images[look.image]);
        else if (!(m_flags & FrameLayoutOnly))
            paintSymbol(painter, shown, place);
    }

    void paintSymbol(QPainter &painter, int element, const QRect &place) const
    {
        const QRectF box(place.center() - QPointF(3.5, 3.5), QSizeF(9, 9));
        painter.setPen(palette().color(QPalette::ButtonText));
        if (element == FrameIcon) {
            window()->windowIcon().paint(&painter, place);
        } else if (element == FrameClose) {
            painter.drawLine(box.topLeft(), box.bottomRight());
            painter.drawLine(box.topRight(), box.bottomLeft());
        } else if (element == FrameMinimise) {
            painter.drawLine(box.bottomLeft(), box.bottomRight());
        } else if (element == FrameMaximise) {
            painter.drawRect(box);
        } else if (element == FrameRestore) {
            painter.drawRect(box.adjusted(0, 2, -2, 0));
            painter.drawPolyline(
                QPolygonF{box.topLeft() + QPointF(2, 0), box.topRight(), box.bottomRight() - QPointF(0, 2)});
        }
    }

    void paintTitle(QPainter &painter, int element) const
    {
        const Look &look = lookOf(element, stateOf(element));
        const QColor colour = look.colour.value_or(Qt::black);
        if (!colour.isValid())
            return;
        // Centred outranks right and middle outranks bottom when both bits are set; without any,
        // the text goes to the upper left.
        const unsigned flags = look.flags;
        const int across = flags & FrameTextCentred ? Qt::AlignHCenter
                           : flags & FrameTextRight ? Qt::AlignRight
                                                    : Qt::AlignLeft;
        const int upright = flags & FrameTextMiddle   ? Qt::AlignVCenter
                            : flags & FrameTextBottom ? Qt::AlignBottom
                                                      : Qt::AlignTop;
        const QRect place = placeOf(element);
        painter.setPen(colour);
        painter.drawText(place, across | upright | int(Qt::TextSingleLine),
                         fontMetrics().elidedText(window()->windowTitle(), Qt::ElideRight, place.width()));
    }

    const unsigned m_flags;
    const QMargins m_margins; // the window's own
    const bool m_wasFrameless;
    int m_pressed = -1, m_hot = -1;
    bool m_captionPressed = false;
};

// A destroyed frame leaves a null entry, whose slot the next creation may take. A handle is
// therefore good only as long as its frame lives; later the same number can name another.
QList<QPointer<KVZWindowFrame>> frames;

KVZWindowFrame *frameOf(int handle)
{
    return handle < FirstHandle ? nullptr : frames.value(handle - FirstHandle).data();
}

KVZWindowFrame *frameOn(const QWidget *window)
{
    for (KVZWindowFrame *frame : std::as_const(frames))
        if (frame && frame->parentWidget() == window)
            return frame;
    return nullptr;
}

int changeLook(int handle, int element, int state, const std::function<void(Look &)> &change)
{
    KVZWindowFrame *frame = frameOf(handle);
    if (!frame || element < 0 || element >= FrameElements || state < 0 || state >= FrameStates)
        return -1;
    change(frame->looks[element][state]);
    return KVZFrameDraw(handle);
}
} // namespace

int KVZFrameCreate(QWidget *window) { return KVZFrameCreateEx(window, 0); }

int KVZFrameCreateEx(QWidget *window, unsigned flags)
{
    if (!window || !window->isWindow())
        return 0;
    if (!frames.contains(nullptr))
        frames.emplaceBack();
    const int slot = int(frames.indexOf(nullptr));
    frames[slot] = new KVZWindowFrame(window, flags, frameOn(window));
    return FirstHandle + slot;
}

int KVZFrameDelete(int handle)
{
    const std::unique_ptr<KVZWindowFrame> frame(frameOf(handle));
    if (!frame)
        return -1;
    // Emptied before the search, or frameOn would find this very frame. Only the last frame on a
    // window gives it back, with the values that were handed on.
    frames[handle - FirstHandle] = nullptr;
    if (!frameOn(frame->parentWidget()))
        frame->giveWindowBack();
    return 0;
}

int KVZFrameDraw(int handle)
{
    KVZWindowFrame *frame = frameOf(handle);
    if (frame)
        frame->update();
    return frame ? 0 : -1;
}

int KVZFrameSetColor(int handle, int element, int state, const QColor &colour)
{
    return changeLook(handle, element, state, [&](Look &look) { look.colour = colour; });
}

int KVZFrameLoadImage(int handle, const QString &path)
{
    KVZWindowFrame *frame = frameOf(handle);
    const QImage image(path);
    if (!frame || image.isNull())
        return -1;
    // Images are only added, so a number stays good for the frame's life. Each frame counts its
    // own from 0.
    frame->images += QPixmap::fromImage(image);
    return int(frame->images.size()) - 1;
}

int KVZFrameSetImage(int handle, int element, int state, int image, unsigned flags)
{
    return changeLook(handle, element, state, [&](Look &look) {
        // A negative number leaves the look and its flags alone, and the call still gives 0.
        if (image < 0)
            return;
        look.image = image;
        look.flags |= flags;
        if (flags & FrameWithoutColour)
            look.colour.reset();
    });
}

int KVZFrameProc(int handle, QEvent *event)
{
    KVZWindowFrame *frame = frameOf(handle);
    // The event stays the caller's: sendEvent delivers it at once and doesn't delete it. The frame
    // starts at the window's corner, so positions need no conversion.
    if (frame && event)
        QCoreApplication::sendEvent(frame, event);
    return frame ? 0 : -1;
}
