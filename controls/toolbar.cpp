#include "controls/toolbar.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QHelpEvent>
#include <QMenu>
#include <QToolButton>
#include <QToolTip>

namespace
{

constexpr int gap = 4;

QToolButton *arrowButton(Qt::ArrowType arrow, const QString &name, QWidget *parent)
{
    auto *button = new QToolButton(parent);
    button->setArrowType(arrow);
    button->setAutoRaise(true);
    button->setAutoRepeat(true);
    button->setAccessibleName(name);
    button->setFixedSize(18, 13);
    return button;
}

} // namespace

Bar3DKV3::Bar3DKV3(const QString &title, QWidget *parent) : QToolBar(title, parent)
{
    setAccessibleName(title);
    setMovable(false);
    setIconSize({24, 24});
    setContextMenuPolicy(Qt::PreventContextMenu);
}

int Bar3DKV3::add(const Item &item)
{
    m_items.push_back(item);
    return ItemCount() - 1;
}

int Bar3DKV3::AddButton(QAction *action, const QString &tip)
{
    addAction(action);
    QWidget *button = widgetForAction(action);
    button->installEventFilter(this);
    button->setFocusPolicy(Qt::TabFocus);
    if (!tip.isEmpty())
        button->setAccessibleName(tip);
    return add({action, button, tip});
}

int Bar3DKV3::AddSpace()
{
    auto *space = new QWidget(this);
    space->setFixedSize(gap, gap);
    addWidget(space);
    return add({});
}

int Bar3DKV3::AddSeparator()
{
    addSeparator();
    return add({});
}

int Bar3DKV3::AddDropArrow(int button, const QList<QAction *> &entries, const QString &tip)
{
    auto *owner = button >= 0 && button < ItemCount() ? qobject_cast<QToolButton *>(m_items[button].widget) : nullptr;
    if (!owner)
        return add({});
    auto *menu = new QMenu(owner);
    menu->addActions(entries);
    owner->setMenu(menu);
    owner->setPopupMode(QToolButton::MenuButtonPopup);
    menu->menuAction()->setToolTip(tip);
    return add({menu->menuAction(), nullptr, tip});
}

int Bar3DKV3::addWidgetItem(QWidget *widget, const QString &tip)
{
    widget->setToolTip(tip);
    widget->setAccessibleName(tip);
    return add({addWidget(widget), widget, tip});
}

int Bar3DKV3::AddListBox(const QString &tip, int width)
{
    auto *box = new QComboBox(this);
    box->setMinimumWidth(width);
    box->setMaxVisibleItems(20);
    box->setFocusPolicy(Qt::TabFocus); // as with the buttons: after a click the keys still go to the panes
    const int item = addWidgetItem(box, tip);
    connect(box, &QComboBox::activated, this, [this, box, item](int entry) {
        box->setAttribute(Qt::WA_UnderMouse, false); // the pointer has left it through the open list
        emit ListChange(item, entry);
    });
    return item;
}

int Bar3DKV3::AddSpinButton(int list, const QString &tip)
{
    auto *pair = new QWidget(this);
    auto *column = new QVBoxLayout(pair);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    const struct {
        Qt::ArrowType arrow;
        QString name;
        int step;
    } halves[] = {{Qt::UpArrow, tr("前へ"), -1}, {Qt::DownArrow, tr("次へ"), 1}};
    for (const auto &half : halves) {
        QToolButton *button = arrowButton(half.arrow, half.name, pair);
        column->addWidget(button);
        connect(button, &QToolButton::clicked, this, [this, list, step = half.step] {
            const int entry = GetListIndex(list) + step;
            if (entry < 0 || entry >= GetListCount(list))
                return;
            SetListIndex(list, entry);
            emit ListChange(list, entry);
        });
    }
    return addWidgetItem(pair, tip);
}

QAction *Bar3DKV3::ItemAction(int item) const
{
    return item >= 0 && item < ItemCount() ? m_items[item].action : nullptr;
}

QComboBox *Bar3DKV3::list(int item) const
{
    return item >= 0 && item < ItemCount() ? qobject_cast<QComboBox *>(m_items[item].widget) : nullptr;
}

void Bar3DKV3::AddListItem(int item, const QString &text)
{
    if (QComboBox *box = list(item))
        box->addItem(text);
}

void Bar3DKV3::SetListIndex(int item, int entry)
{
    QComboBox *box = list(item);
    if (box && entry >= -1 && entry < box->count())
        box->setCurrentIndex(entry);
}

int Bar3DKV3::GetListIndex(int item) const
{
    const QComboBox *box = list(item);
    return box ? box->currentIndex() : -1;
}

int Bar3DKV3::GetListCount(int item) const
{
    const QComboBox *box = list(item);
    return box ? box->count() : 0;
}

void Bar3DKV3::ClearList(int item)
{
    if (QComboBox *box = list(item))
        box->clear();
}

/// One action may stand in several bars with a different tip in each, so the tip belongs to the item.
bool Bar3DKV3::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::ToolTip) {
        for (const Item &item : m_items) {
            if (item.widget == watched && !item.tip.isEmpty()) {
                QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), item.tip, item.widget);
                return true;
            }
        }
    }
    return QToolBar::eventFilter(watched, event);
}
