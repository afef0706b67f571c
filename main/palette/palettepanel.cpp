/*
 * Builds the bottom palette and refits it when another kind of palette becomes current. The tabs
 * and number keys call `Pal_SelectPalette`; the panel's own look changes in `showKind`, which runs
 * when `PaletteEvents::kindShown` arrives, so the heading and pages stay empty until the first
 * such event. Areas put their buttons and check boxes in through `boxOf`, which makes the box of a
 * kind on first use. Whether the palette is open is kept as the hidden state of `m_body`, and
 * `showPlace` brings the switch, the body and the menu's check mark in line.
 */
#include "main/palette/palettepanel.h"

#include "controls/pictures.h"
#include "controls/sidebutton.h"
#include "main/core/naviinfo.h"
#include "main/core/panetool.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/palette/listfiles.h"
#include "main/palette/palettebrowser.h"
#include "main/uistate/uictl.h"
#include "platform/usersettings.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPointer>
#include <QScrollArea>
#include <QToolButton>
#include <span>

using namespace Qt::StringLiterals;
using enum PaletteKind;

namespace
{

constexpr int BoxWidth = 216, SmallBoxWidth = 184, SwitchWidth = 15;

struct KindLook {
    PaletteKind kind;
    QString title, picture;
    // An empty guide hides its label and lets the kind's pages stretch over the tool area instead.
    QString guide = {};
};
/// The first four have a tab, and the keys 1 to 4.
const KindLook looks[] = {
    {Parts, u"パーツ"_s, u"palette/parts"_s},
    {Texture, u"テクスチャ"_s, u"palette/texture"_s},
    {Color, u"色"_s, u"palette/colour"_s},
    {Walk, u"ウォークスルー"_s, u"walk/walk"_s},
    {ExteriorCheck, u"外観の確認"_s, u"display/roof-shown"_s,
     u"パース図をドラッグして、建物をいろいろな方向から眺めてみましょう。\nマウスのホイールで、近づいたり離れたりできます。"_s},
    {InteriorCheck, u"内観の確認"_s, u"display/walls-far"_s,
     u"手前の壁と、間取りから作った屋根を外して、部屋の中を表示しています。\nパース図をドラッグすると向きが、上のタブで階が変わります。"_s},
    {ExteriorPack, u"外装一括変更"_s, u"display/roof-shown"_s},
    {InteriorPack, u"内装一括変更"_s, u"navi/interior"_s},
    {Light, u"光源"_s, u"light/point"_s},
    {InteriorDiagnosis, u"インテリア診断"_s, u"navi/diagnosis"_s},
    {Sunlight, u"日当たりチェック"_s, u"navi/sun"_s},
    {LightPack, u"昼夕夜設定"_s, u"navi/sun"_s},
    {SlantCheck, u"斜線チェック"_s, u"navi/diagnosis"_s,
     u"高さ制限の斜線を、建物に重ねて表示しています。\n斜線の面から出ている部分がないか確かめてください。"_s},
    {Arrange, u"アレンジ"_s, u"file/image"_s},
};
// A view into `looks`, not a copy: `makeKindTabs` subtracts `looks` from an entry's address to get
// its number. The order of the first four entries thus decides the tabs, their object names and
// the keys together.
const std::span<const KindLook> tabbed(looks, 4);

// Returns whether the key was used up. Qt marks digits of the numeric keypad with a modifier, so
// they are turned down here as Ctrl or Shift with a digit is.
bool chooseKindByKey(const QKeyEvent &key)
{
    const int number = key.key() - Qt::Key_1;
    if (number < 0 || number >= int(tabbed.size()) || key.modifiers() != Qt::NoModifier || RX_UICTL::isFrozenByMode())
        return false;
    // Choosing the current kind again does nothing, but the key still counts as used and goes no
    // further.
    if (tabbed[number].kind != paletteType())
        Pal_SelectPalette(tabbed[number].kind);
    return true;
}

/// The keys work in the panes, and wherever else in the window nobody has a use for them.
class KindKeys : public QObject, public PaneTool
{
public:
    // Qt hands a key press that the focused widget ignores on to its parents, so the window's
    // filter sees it last, after each widget on the way had its chance.
    explicit KindKeys(MainWindow &window) { window.installEventFilter(this); }
    bool key(PaneView &, const QKeyEvent &key) override { return chooseKindByKey(key); }
    bool eventFilter(QObject *, QEvent *event) override
    {
        return event->type() == QEvent::KeyPress && chooseKindByKey(*static_cast<QKeyEvent *>(event));
    }
};

template <class Layout> Layout *tight(QWidget *widget = nullptr, int spacing = 0, QMargins margins = {})
{
    auto *layout = new Layout(widget);
    layout->setContentsMargins(margins);
    layout->setSpacing(spacing);
    return layout;
}

// The empty entry between the lists marks where one kind ends. Without it, a folder that moves
// from the end of the colours to the start of the textures would leave the joined list unchanged.
QStringList allRoots()
{
    return paletteRoots(Color) + QStringList{{}} + paletteRoots(Texture) + QStringList{{}} + paletteRoots(Parts);
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    cleanSearchResults();
    settingNumber("Palette", "DefaultPaletteType", 1);
    for (const char *name : {"DefaultPalettePos1", "DefaultPalettePos2", "DefaultPalettePos3", "DefaultPaletteMdlCfg0"})
        settingNumber("Palette", name, 0);

    PalettePanel &panel = palettePanel();
    actions.onCheck("PaletteShowMenu", [&panel](bool shown) { panel.Pal_SetPaletteShown(shown); });
    addPaneTool(window, PaneTool::Camera, std::make_unique<KindKeys>(window));
    QObject::connect(&events(), &ProgramEvents::documentReplaced, &panel, returnToLibraryPalette);
    // The lambda keeps the roots it saw last. `std::exchange` stores the new ones and hands back
    // the old for the comparison, so a settings change that leaves the roots alone does not update
    // the tabs.
    QObject::connect(&events(), &ProgramEvents::settingsChanged, &panel, [roots = allRoots()]() mutable {
        if (const QStringList now = allRoots(); std::exchange(roots, now) != now)
            paletteBrowser().Mai_UpdateTab();
    });
    QObject::connect(&events(), &ProgramEvents::ending, &panel,
                     [] { setSetting("Palette", "DefaultPaletteType", int(paletteType())); });
});

} // namespace

// The `QPointer` turns null when the panel is deleted, and the next call then makes another. It is
// set only after the constructor returns, so nothing that the constructor runs may call this
// function, or it would start a second panel. The main window must exist by then.
PalettePanel &palettePanel()
{
    static QPointer<PalettePanel> panel;
    if (!panel)
        panel = new PalettePanel(*MainWindow::instance());
    return *panel;
}

PaletteBrowser &paletteBrowser() { return palettePanel().browser(); }

PalettePanel::PalettePanel(MainWindow &window)
    : m_window(window), m_browser(new PaletteBrowser), m_body(new QWidget), m_switch(new QToolButton)
{
    setAccessibleName(u"パレット"_s);
    m_switch->setObjectName(u"PaletteDispSwImage"_s);
    m_switch->setAutoRaise(true);
    m_switch->setIconSize({12, 12});
    m_switch->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    m_switch->setFocusPolicy(Qt::TabFocus);
    m_switch->setMinimumSize(SwitchWidth, SwitchWidth);
    connect(m_switch, &QToolButton::clicked, this, [this] { Pal_SetPaletteShown(!GetPalettePlace()); });

    auto *line = tight<QHBoxLayout>(m_body, 0, {0, 2, 0, 0});
    line->addWidget(m_kindTabs = makeKindTabs());
    line->addWidget(m_heading = makeHeading());
    line->addWidget(dividingLine(Qt::Vertical));
    line->addLayout(m_boxLine = tight<QHBoxLayout>());
    line->addWidget(m_browser, 1);
    // The browser and the tool area share this place with equal stretch; `showKind` shows one and
    // hides the other.
    line->addWidget(m_tools = makeToolArea(), 1);
    // The 2 is the top margin of `line`; without it the browser would get less than its minimum
    // height.
    m_body->setFixedHeight(m_browser->minimumHeight() + 2);
    auto *withSwitch = tight<QHBoxLayout>();
    withSwitch->addWidget(m_switch);
    withSwitch->addWidget(m_body, 1);
    auto *column = tight<QVBoxLayout>(this);
    column->addLayout(withSwitch);
    column->addWidget(dividingLine(Qt::Horizontal));

    window.setPanel(PanelPlace::Palette, this);
    // `showPlace` and not `Pal_SetPaletteShown`, which would write the setting back. It touches
    // the tabs, the heading and the switch, so it has to come after they are made.
    showPlace(settingNumber("Environment", "PalettePosition", 1) == 1);
    connect(&paletteEvents(), &PaletteEvents::kindShown, this, &PalettePanel::showKind);
    connect(&events(), &ProgramEvents::modeChanged, this, &PalettePanel::updateEnabled);
    connect(window.actions()["WalkThroughMenu"], &QAction::enabledChanged, this, &PalettePanel::updateEnabled);
}

QWidget *PalettePanel::makeKindTabs()
{
    auto *tabs = new QWidget;
    auto *column = tight<QVBoxLayout>(tabs, 0, {0, 1, 0, 3});
    for (const KindLook &look : tabbed) {
        auto *button = new SideButton(SideButton::Entry, look.title, Pictures::icon(look.picture));
        button->setToolTip(u"%1 (%2)"_s.arg(look.title).arg(&look - looks + 1));
        button->setObjectName(u"TabStrip1(%1)"_s.arg(&look - looks + 1));
        connect(button, &SideButton::clicked, this, [kind = look.kind] { Pal_SelectPalette(kind); });
        // Being in `m_kindButtons` is also what makes `showKind` show the tabs for a kind and not
        // the heading.
        column->addWidget(m_kindButtons[look.kind] = button);
    }
    return tabs;
}

QWidget *PalettePanel::makeHeading()
{
    auto *heading = new QWidget;
    auto *column = tight<QVBoxLayout>(heading, 2, {0, 10, 0, 3});
    column->addWidget(m_picture = new QLabel, 0, Qt::AlignHCenter);
    column->addWidget(m_title = new QLabel, 0, Qt::AlignHCenter);
    column->addStretch();
    auto *back = new SideButton(SideButton::Entry, u"パレットに戻る"_s, Pictures::icon(u"arrow/left"_s));
    back->setFixedHeight(28);
    connect(back, &SideButton::clicked, this, returnToLibraryPalette);
    column->addWidget(back);
    return heading;
}

/// A page that is wider than the window scrolls, and never pushes the window wider.
QWidget *PalettePanel::makeToolArea()
{
    auto *content = new QWidget;
    m_toolLine = tight<QHBoxLayout>(content, 12, {8, 0, 8, 0});
    m_guide = new QLabel;
    m_guide->setWordWrap(true);
    m_guide->setIndent(12);
    m_toolLine->addWidget(m_guide, 1);
    auto *area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setWidget(content);
    return area;
}

// An entry whose `widget` is null has not been built yet. The reference stays valid while other
// boxes are added, as a `std::map` does not move its elements.
PalettePanel::Box &PalettePanel::boxOf(PaletteKind kind)
{
    Box &box = m_boxes[kind];
    if (box.widget)
        return box;
    box = {new QWidget, tight<QHBoxLayout>(nullptr, 2), tight<QVBoxLayout>(nullptr, 2), tight<QHBoxLayout>(nullptr, 6)};
    box.widget->setFixedWidth(g_NaviInfoClass.NaviTypeNo == 1 ? SmallBoxWidth : BoxWidth);
    // The stretch stays the last item of its line and holds the others to the left; `addButton`
    // and `addCheck` insert in front of it.
    box.buttons->addStretch();
    box.checks->addStretch();
    auto *column = tight<QVBoxLayout>(box.widget, 2, {8, 2, 8, 4});
    column->addLayout(box.buttons);
    column->addLayout(box.pages);
    column->addStretch();
    column->addLayout(box.checks);
    m_boxLine->addWidget(box.widget);
    // A box may be made while its kind is already on show, when no further `kindShown` would
    // reveal it.
    box.widget->setVisible(kind == paletteType());
    return box;
}

void PalettePanel::addButton(PaletteKind kind, QWidget *button, ButtonPlace place)
{
    Box &box = boxOf(kind);
    // `places` is sorted and matches the buttons one to one, so an index in it is also the index
    // in the layout. With Edit and Pick there, Find goes to index 1; a second Edit also goes to 1,
    // behind the first, so equal places keep the order of the calls.
    const auto behind = box.places.insert(std::ranges::upper_bound(box.places, place), place);
    box.buttons->insertWidget(int(behind - box.places.begin()), button);
    for (int i = 1; i < int(box.places.size()); ++i) // the Tab key follows the line
        setTabOrder(box.buttons->itemAt(i - 1)->widget(), box.buttons->itemAt(i)->widget());
}

void PalettePanel::addCheck(PaletteKind kind, QWidget *check)
{
    QBoxLayout *line = boxOf(kind).checks;
    line->insertWidget(line->count() - 1, check);
}

void PalettePanel::showKind()
{
    const PaletteKind kind = paletteType();
    // The result is not checked, so a kind that can be shown must have an entry in `looks`.
    const KindLook &look = *std::ranges::find(looks, kind, &KindLook::kind);
    // Taken before anything is hidden, since Qt moves the focus away from a widget that
    // disappears. The `QPointer` covers one that is deleted meanwhile.
    const QPointer<QWidget> focused = isAncestorOf(m_window.focusWidget()) ? m_window.focusWidget() : nullptr;
    for (const auto &[each, button] : m_kindButtons)
        button->setMarked(each == kind);
    m_picture->setPixmap(Pictures::icon(look.picture).pixmap(QSize(40, 40), devicePixelRatioF()));
    m_title->setText(look.title);
    m_kindTabs->setVisible(m_kindButtons.contains(kind));
    m_heading->setVisible(!m_kindButtons.contains(kind));
    m_guide->setText(look.guide);
    m_guide->setVisible(!look.guide.isEmpty());

    // `m_pages` already holds the new pages while the loop runs over the old ones, so a page that
    // both kinds use is not hidden and shown again.
    for (PalettePage *former : std::exchange(m_pages, palettePages(kind)))
        if (!m_pages.contains(former))
            former->hide();
    for (PalettePage *page : m_pages) {
        QBoxLayout *place = isRowKind(kind) ? boxOf(kind).pages : m_toolLine;
        // A page is added once and keeps its place when its kind comes back. The flag serves as
        // the stretch factor: 1 without a guide, 0 beside one, which then takes the spare width.
        if (place->indexOf(page) < 0)
            place->addWidget(page, look.guide.isEmpty());
        page->show();
    }
    for (const auto &[each, box] : m_boxes)
        box.widget->setVisible(each == kind);
    m_browser->setVisible(isRowKind(kind));
    m_tools->setVisible(!isRowKind(kind));
    showPlace(GetPalettePlace());
    updateEnabled();
    if (focused && !focused->isVisibleTo(this)) // else the keys would go to whichever button comes next
        m_window.panes().focusPane();
}

void PalettePanel::updateEnabled()
{
    const bool free = !RX_UICTL::isFrozenByMode() && !g_WalkRecording;
    m_kindTabs->setEnabled(free);
    m_heading->setEnabled(free);
    // The tab for `Walk` has conditions of its own on top of those for the whole column. The
    // button must have been made by `makeKindTabs`, as `[]` would give a null pointer for a
    // missing kind.
    m_kindButtons[Walk]->setEnabled(hasPalette(Walk) && m_window.actions()["WalkThroughMenu"]->isEnabled());
}

// `isHidden` tells only what was set on the body itself. `isVisible` would also be false while the
// window is not on the screen yet, and the palette would pass for closed.
bool PalettePanel::GetPalettePlace() const { return !m_body->isHidden(); }

void PalettePanel::Pal_SetPaletteShown(bool shown)
{
    setSetting("Environment", "PalettePosition", int(shown));
    showPlace(shown);
}

/// On a low screen a switch at the palette's edge puts it away, and stays as a thin bar.
void PalettePanel::showPlace(bool shown)
{
    const bool withSwitch = g_NaviInfoClass.NaviTypeNo == 1;
    // With the palette open, the columns give up just the width that the switch takes, so what
    // stands to their right begins at the same place with or without it.
    for (QWidget *left : {m_kindTabs, m_heading})
        left->setFixedWidth(NaviInfoClass::NaviColumnWidth - 1 - (withSwitch ? SwitchWidth : 0));
    m_switch->setIcon(Pictures::icon(shown ? u"arrow/down"_s : u"arrow/up"_s));
    m_switch->setToolTip(shown ? u"パレットを閉じる"_s : u"パレットを開く"_s);
    // Open, the switch is a narrow strip along the whole height; closed, a flat bar along the
    // whole width.
    m_switch->setMaximumSize(shown ? SwitchWidth : QWIDGETSIZE_MAX, shown ? QWIDGETSIZE_MAX : SwitchWidth);
    m_switch->setVisible(withSwitch);
    m_body->setVisible(shown);
    setVisible(shown || withSwitch);
    m_window.actions().check("PaletteShowMenu", shown);
}
