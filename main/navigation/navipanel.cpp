#include "main/navigation/navipanel.h"

#include "controls/pictures.h"
#include "controls/sidebutton.h"
#include "main/core/naviinfo.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/navigation/navigation.h"
#include "main/navigation/steps.h"
#include "main/uistate/uictl.h"

#include <QBoxLayout>
#include <QScrollArea>
#include <QTimer>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace
{

QVBoxLayout *columnIn(QWidget *widget)
{
    auto *column = new QVBoxLayout(widget);
    column->setContentsMargins({});
    column->setSpacing(0);
    return column;
}

} // namespace

NaviPanel::NaviPanel(MainWindow &window)
    : m_window(window), m_column(new QWidget), m_unfold(new QToolButton), m_scroll(new QScrollArea)
{
    setAccessibleName(u"ナビ"_s);
    auto *fold = new SideButton(SideButton::Entry, u"ナビを畳む"_s, Pictures::icon(u"navi/fold"_s));
    fold->setObjectName(u"foldNavigation"_s);
    connect(fold, &SideButton::clicked, this, RX_MAIN::ToggleNaviPanel);
    m_return = new SideButton(SideButton::Entry, u"間取り編集に戻る"_s, Pictures::icon(u"navi/plan"_s));
    connect(m_return, &SideButton::clicked, window.actions()["DiruvaMenu"], &QAction::trigger);
    fold->setFixedHeight(g_NaviInfoClass.SwitchNaviHeight);
    m_return->setFixedHeight(g_NaviInfoClass.ToDiruvaHeight);

    m_scroll->setFrameShape(QFrame::NoFrame);
    m_scroll->setFocusPolicy(Qt::NoFocus);
    m_scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_scroll->setWidgetResizable(true);
    m_scroll->setWidget(makeGroups());
    QVBoxLayout *column = columnIn(m_column);
    column->addWidget(fold);
    column->addWidget(m_return);
    column->addWidget(dividingLine(Qt::Horizontal));
    column->addWidget(m_scroll, 1);
    column->addWidget(dividingLine(Qt::Horizontal));
    auto *line = new QHBoxLayout(this);
    line->setContentsMargins({});
    line->setSpacing(0);
    line->addWidget(m_column, 1);
    line->addWidget(dividingLine(Qt::Vertical), 0, Qt::AlignRight);

    m_unfold->setObjectName(u"unfoldNavigation"_s);
    m_unfold->setAutoRaise(true);
    m_unfold->setFocusPolicy(Qt::TabFocus);
    m_unfold->setIcon(Pictures::icon(u"navi/unfold"_s));
    m_unfold->setText(u"ナビを表示"_s);
    m_unfold->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    connect(m_unfold, &QToolButton::clicked, this, RX_MAIN::ToggleNaviPanel);
    window.setPanel(PanelPlace::Navigation, this);
    window.setPanel(PanelPlace::NavigationSwitch, m_unfold);
    m_unfold->hide();
    setFixedWidth(NaviInfoClass::NaviColumnWidth);
}

QWidget *NaviPanel::makeGroups()
{
    const bool small = g_NaviInfoClass.NaviTypeNo == 1;
    auto *all = new QWidget;
    QVBoxLayout *column = columnIn(all);
    column->addSpacing(3);
    int first = 0;
    for (const NaviGroup &group : naviGroups()) {
        const int index = int(m_groups.size());
        Group &shown = m_groups.emplace_back(
            Group{new SideButton(SideButton::Head, group.caption, Pictures::icon(group.picture)), new QWidget, {}});
        shown.head->setFixedHeight(small ? 26 : 33);
        connect(shown.head, &SideButton::clicked, this, [this, index] { openGroup(index); });
        QVBoxLayout *steps = columnIn(shown.body);
        for (const NaviStep &step : group.steps) {
            auto *button = new SideButton(SideButton::Step, step.caption);
            button->setObjectName(step.code);
            button->setFixedHeight(small ? 26 : 28);
            connect(button, &SideButton::clicked, this, [&step] { Mai_SelectNavi(step.code); });
            steps->addWidget(button);
            shown.steps.emplace_back(&step, button);
            if (step.place == NaviPlaceKind::Floor) // the palette begins with the parts, too
                first = index;
        }
        steps->addSpacing(4);
        column->addWidget(shown.head);
        column->addWidget(shown.body);
    }
    column->addStretch();
    openGroup(first);
    return all;
}

void NaviPanel::openGroup(int group)
{
    for (Group &each : m_groups) {
        each.head->setOpen(&each == &m_groups[group]);
        each.body->setVisible(&each == &m_groups[group]);
    }
    QTimer::singleShot(0, this, [this, group] { // once it is laid out
        m_scroll->widget()->layout()->activate();
        m_scroll->widget()->resize(
            m_scroll->viewport()->size().expandedTo({0, m_scroll->widget()->minimumSizeHint().height()}));
        m_scroll->ensureWidgetVisible(m_groups[group].body, 0, 0);
        m_scroll->ensureWidgetVisible(m_groups[group].head, 0, 0);
    });
}

void NaviPanel::showState()
{
    const bool strip = g_NaviInfoClass.NaviTypeNo == 1;
    setFixedWidth(g_NaviShown ? NaviInfoClass::NaviColumnWidth : g_NaviInfoClass.NaviMinWidth);
    setVisible(g_NaviShown || strip);
    m_column->setVisible(g_NaviShown);
    m_unfold->setVisible(!g_NaviShown);
    m_column->setEnabled(!RX_UICTL::isFrozenByMode());
    m_unfold->setEnabled(m_column->isEnabled());
    m_return->setEnabled(m_window.actions()["DiruvaMenu"]->isEnabled());
    m_return->setToolTip(m_return->isEnabled() ? QString() : whatIsLacking(*findStep(u"DIAG_INTR"_s)));

    const bool another = std::exchange(m_marked, Mai_GetCurrentNavi()) != Mai_GetCurrentNavi();
    for (int index = 0; index < int(m_groups.size()); ++index) {
        Group &group = m_groups[index];
        group.head->setMarked(false);
        for (const auto &[step, button] : group.steps) {
            button->setEnabled(canSelect(*step));
            button->setToolTip(whatIsLacking(*step));
            button->setMarked(step->code == m_marked);
            if (button->isMarked())
                group.head->setMarked(true);
        }
        if (another && group.head->isMarked())
            openGroup(index);
    }
}
