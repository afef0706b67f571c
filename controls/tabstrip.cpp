/*
 * Extends QTabBar with gaps, tab states and a menu of sub items, and paints the tabs itself.
 * QTabBar keeps captions, layout and the current index, while m_tabs holds the rest under the same
 * indices, so both must grow and shrink together. A user's choice goes out as TabClick or
 * SubItemClick. Adding, removing, selecting or changing the state of tabs from code runs with
 * signals blocked, so it is not mistaken for a click.
 */
#include "controls/tabstrip.h"

#include <QAbstractButton>
#include <QKeyEvent>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QSignalBlocker>

namespace
{

constexpr int padding = 12;
constexpr int arrowWidth = 14;
constexpr int markWidth = 14;

// Blends linearly per channel: part 0 gives a, 1 gives b, and 0.14 gives 86 % of a with 14 % of b.
QColor mixed(const QColor &a, const QColor &b, double part)
{
    return QColor::fromRgbF(float(a.redF() + (b.redF() - a.redF()) * part),
                            float(a.greenF() + (b.greenF() - a.greenF()) * part),
                            float(a.blueF() + (b.blueF() - a.blueF()) * part));
}

} // namespace

Tab3DKV3::Tab3DKV3(Look look, QWidget *parent) : QTabBar(parent), m_look(look)
{
    setAccessibleName(look == Look::Floors ? tr("フロア") : tr("パレットの分類"));
    setDrawBase(false);
    // Tabs keep the width from tabSizeHint, and a row that is too long scrolls instead of
    // shortening its captions.
    setExpanding(false);
    setUsesScrollButtons(true);
    setElideMode(Qt::ElideNone);
    setSelectionBehaviorOnRemove(QTabBar::SelectLeftTab);
    // Covers only changes of the current tab; mousePressEvent reports a press on the tab that is
    // already current.
    connect(this, &QTabBar::currentChanged, this, &Tab3DKV3::TabClick);
}

int Tab3DKV3::add(const QString &caption, const Tab &tab)
{
    const QSignalBlocker quiet(this);
    // The entry must exist before addTab, because QTabBar may ask tabSizeHint for the new tab at
    // once.
    m_tabs.push_back(tab);
    return addTab(caption);
}

void Tab3DKV3::ClearTabs()
{
    // Removing from the end keeps the remaining indices in step with m_tabs, which is emptied
    // last.
    const QSignalBlocker quiet(this);
    while (count())
        removeTab(count() - 1);
    m_tabs.clear();
}

int Tab3DKV3::AddTab(const QString &caption) { return add(caption, {}); }

int Tab3DKV3::AddGap(int width)
{
    // A gap of 0 marks an ordinary tab, so the width is at least 1.
    const int tab = add({}, {qMax(width, 1), Plain, {}});
    const QSignalBlocker quiet(this);
    // A disabled tab can't be chosen by mouse or keyboard.
    setTabEnabled(tab, false);
    return tab;
}

QString Tab3DKV3::TabCaption(int tab) const { return tabText(tab); }

void Tab3DKV3::SetTabCaption(int tab, const QString &text)
{
    if (has(tab) && !m_tabs[tab].gap)
        setTabText(tab, text);
}

void Tab3DKV3::SetHint(int tab, const QString &text)
{
    if (has(tab))
        setTabToolTip(tab, text);
}

void Tab3DKV3::SelectTab(int tab)
{
    if (!has(tab) || m_tabs[tab].gap)
        return;
    const QSignalBlocker quiet(this);
    setCurrentIndex(tab);
    update();
}

void Tab3DKV3::SetTabState(int tab, int state)
{
    if (!has(tab) || m_tabs[tab].gap || state < 0 || state > 4)
        return;
    // Disabling the current tab can make QTabBar move to another one, which must not look like a
    // click.
    const QSignalBlocker quiet(this);
    m_tabs[tab].state = state;
    setTabEnabled(tab, state != Disabled);
    update();
}

int Tab3DKV3::TabState(int tab) const { return has(tab) ? m_tabs[tab].state : int(Plain); }

void Tab3DKV3::ClearSubItems(int tab)
{
    if (!has(tab))
        return;
    m_tabs[tab].items.clear();
    setTabText(tab, tabText(tab)); // the width changes with the arrow
}

void Tab3DKV3::AddSubItem(int tab, int id, const QString &caption)
{
    if (!has(tab) || m_tabs[tab].gap)
        return;
    m_tabs[tab].items.push_back({id, caption});
    // Setting the same text again makes QTabBar measure the tab anew, as the first sub item adds
    // room for the arrow.
    setTabText(tab, tabText(tab));
}

// Searches all tabs, so ids should be unique across the strip: with duplicates the first one wins.
// An unknown id gives an empty string.
QString Tab3DKV3::SubItemCaption(int id) const
{
    for (const Tab &tab : m_tabs)
        for (const SubItem &item : tab.items)
            if (item.id == id)
                return item.caption;
    return {};
}

// Takes the position within the tab, not the id. No repaint is needed, since the menu is built
// afresh at each opening.
void Tab3DKV3::SetSubItemSelected(int tab, int position, bool on)
{
    if (has(tab) && position >= 0 && position < int(m_tabs[tab].items.size()))
        m_tabs[tab].items[position].selected = on;
}

QSize Tab3DKV3::tabSizeHint(int index) const
{
    const int height = fontMetrics().height() + 10;
    if (!has(index))
        return {0, height};
    const Tab &tab = m_tabs[index];
    if (tab.gap)
        return {tab.gap, height};
    // A caption 40 wide with sub items in the Palette look gives 40 + 24 + 14 + 14 = 92. The
    // mark's room is counted whether or not it shows, so a change of state never shifts the
    // neighbours.
    return {fontMetrics().horizontalAdvance(tabText(index)) + 2 * padding + (tab.items.empty() ? 0 : arrowWidth) +
                (m_look == Look::Palette ? markWidth : 0),
            height};
}

QRect Tab3DKV3::arrowRect(int tab) const
{
    if (!has(tab) || m_tabs[tab].items.empty())
        return {};
    const QRect all = tabRect(tab);
    // QRect::right() is the last pixel inside, hence the + 1: with right() at 99 the area covers
    // 79 to 99. Without sub items the rectangle is empty and contains no point.
    return {all.right() - arrowWidth - padding / 2, all.top(), arrowWidth + padding / 2 + 1, all.height()};
}

void Tab3DKV3::openSubItems(int tab)
{
    if (!has(tab) || m_tabs[tab].items.empty() || !isTabEnabled(tab))
        return;
    QMenu menu(this);
    for (const SubItem &item : m_tabs[tab].items) {
        QAction *action = menu.addAction(item.caption);
        action->setData(item.id);
        // Only selected items are checkable, so the others show no empty box.
        action->setCheckable(item.selected);
        action->setChecked(item.selected);
    }
    // exec waits until the menu closes and returns null if nothing was chosen.
    if (const QAction *chosen = menu.exec(mapToGlobal(tabRect(tab).bottomLeft())))
        emit SubItemClick(chosen->data().toInt());
}

void Tab3DKV3::mousePressEvent(QMouseEvent *event)
{
    const int tab = tabAt(event->pos());
    // Worked out before the selection changes, as selecting a tab may scroll the strip and move
    // the arrow away from the pointer.
    const bool opens = event->button() == Qt::RightButton || arrowRect(tab).contains(event->pos());
    const int before = currentIndex();
    // QTabBar selects with the left button only, so the right one is handled here. A new tab is
    // then reported through currentChanged.
    if (event->button() == Qt::RightButton && has(tab) && isTabEnabled(tab))
        setCurrentIndex(tab);
    else
        QTabBar::mousePressEvent(event);
    if (!has(tab) || !isTabEnabled(tab))
        return;
    // The index did not change, so currentChanged stayed silent and the click is reported by hand.
    if (tab == before && event->button() != Qt::MiddleButton)
        emit TabClick(tab);
    // Comes after TabClick, so receivers already know the tab when its menu opens. openSubItems
    // checks the index again, in case a receiver changed the tabs.
    if (opens)
        openSubItems(tab);
}

void Tab3DKV3::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Down)
        openSubItems(currentIndex());
    else
        QTabBar::keyPressEvent(event);
}

void Tab3DKV3::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // Tabs that reach under the visible scroll buttons are cut off there.
    QRegion room = rect();
    for (const QWidget *scrollButton : findChildren<QAbstractButton *>(Qt::FindDirectChildrenOnly))
        if (scrollButton->isVisible())
            room -= scrollButton->geometry();
    painter.setClipRegion(room);
    for (int tab = 0; tab < count(); ++tab)
        if (!m_tabs[tab].gap)
            paintTab(painter, tab);
}

void Tab3DKV3::paintTab(QPainter &painter, int index) const
{
    const Tab &tab = m_tabs[index];
    const bool selected = index == currentIndex();
    const bool enabled = isEnabled() && isTabEnabled(index);
    const QPalette colours = palette();
    const QColor window = colours.color(QPalette::Window);
    const QColor text = colours.color(QPalette::WindowText);
    const QColor accent = colours.color(QPalette::Highlight);
    const bool lit = tab.state == Lit && m_look == Look::Floors;

    const QRectF all = QRectF(tabRect(index)).adjusted(1.5, 2.5, -1.5, 0);
    QPainterPath shape;
    // The path stays open at the bottom: the fill closes it, but the pen draws no line there, so
    // the tab joins what lies below.
    shape.moveTo(all.bottomLeft());
    shape.lineTo(all.left(), all.top() + 5);
    shape.quadTo(all.topLeft(), {all.left() + 5, all.top()});
    shape.lineTo(all.right() - 5, all.top());
    shape.quadTo(all.topRight(), {all.right(), all.top() + 5});
    shape.lineTo(all.bottomRight());
    painter.setPen(QPen(mixed(window, text, selected ? 0.35 : 0.18), 1));
    painter.setBrush(selected ? colours.color(QPalette::Base)
                     : lit    ? mixed(window, accent, 0.14)
                              : mixed(window, text, 0.04));
    painter.drawPath(shape);
    if (selected && enabled)
        painter.fillRect(QRectF(all.left() + 4, all.top(), all.width() - 8, 2), accent);
    if (selected && hasFocus()) {
        painter.setPen(QPen(accent, 1));
        painter.setBrush(Qt::NoBrush);
        painter.drawRoundedRect(all.adjusted(3, 4, -3, -3), 2, 2);
    }

    // In the Floors look, plain tabs step back behind the selected one and those with another
    // state.
    const bool dim = m_look == Look::Floors && tab.state == Plain && !selected;
    painter.setPen(!enabled ? colours.color(QPalette::Disabled, QPalette::WindowText)
                   : dim    ? mixed(text, window, 0.3)
                            : text);
    // The outline is already inset by 1.5, so the caption starts exactly padding from the tab's
    // edge.
    QRectF room = all.adjusted(padding - 1.5, 0, 1.5 - padding, 0);
    if (m_look == Look::Palette) {
        if (tab.state == Lit) {
            const QPointF at(room.left() - 4, room.center().y());
            // Restoring brings back the text pen, which the caption and the arrow still need.
            painter.save();
            painter.setPen(QPen(accent, 1.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
            painter.drawPolyline(QPolygonF{{at.x(), at.y()}, {at.x() + 3.5, at.y() + 3.5}, {at.x() + 10, at.y() - 4}});
            painter.restore();
        }
        // Unmarked captions move by 7, half of the mark's room on either side; marked ones move by
        // 14 to clear the tick. With room.left() at 20 the tick spans 16 to 26 and the caption
        // starts at 34.
        room.setLeft(room.left() + markWidth / 2.0 + (tab.state == Lit ? markWidth / 2.0 : 0));
    }
    painter.drawText(room, Qt::AlignLeft | Qt::AlignVCenter, tabText(index));
    if (!tab.items.empty()) {
        const QPointF at(room.right() - 8, all.center().y() - 1.5);
        painter.setPen(QPen(painter.pen().color(), 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(QPolygonF{at, {at.x() + 3.5, at.y() + 3.5}, {at.x() + 7, at.y()}});
    }
}
