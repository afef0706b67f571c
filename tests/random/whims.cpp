#include "tests/random/whims.h"

#include "controls/tabstrip.h"
#include "engine/views.h"
#include "main/core/house.h"
#include "main/core/placement.h"
#include "main/mainwindow/actiontable.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/navigation/navigation.h"
#include "main/navigation/steps.h"
#include "main/palette/palettebrowser.h"
#include "main/palette/paletterow.h"
#include "main/tests/atrest.h"
#include "platform/library.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace
{

const QStringList Keys =
    u"Esc Esc Return Return Tab Tab Shift+Tab Space Del Backspace Up Down Left Right Up Down Left "
    "Right Shift+Up Shift+Left Ctrl+Down Ctrl+Right PgUp PgDown Home End Ctrl+End Ctrl+Z Ctrl+Z "
    "Ctrl+Z Ctrl+Y Ctrl+C Ctrl+V Ctrl+X Ctrl+A Ctrl+S Ctrl+T Ctrl+@ F2 Ins 1 2 5 8 A W + -"_s.split(u' ');
const QStringList Numbers =
    u"0 1 2 3 5 10 12 45 90 100 180 360 500 910 2400 -1 -90 -1000 0.5 0.001 99999 1e9 １２ x"_s.split(u' ');
const QStringList Texts = {u""_s,
                           u" "_s,
                           u"a"_s,
                           u"居間"_s,
                           u"1階"_s,
                           u"椅子"_s,
                           u"*"_s,
                           u"a/b"_s,
                           u".."_s,
                           u"%1&<b>"_s,
                           u"12"_s,
                           u"家.q3d"_s,
                           u"𠮷"_s,
                           u"picture.png"_s,
                           u"plan.dxf"_s,
                           u"picture.jpg"_s,
                           QString(300, u'長')};

QString captionOf(const QWidget &widget)
{
    const auto *button = qobject_cast<const QAbstractButton *>(&widget);
    const QString text = button && !button->text().isEmpty() ? button->text() : widget.toolTip().left(20);
    return QString::fromLatin1(widget.metaObject()->className()) + u' ' + widget.objectName() + text.simplified();
}

QString titleOf(const QWidget &window)
{
    return qobject_cast<const QMainWindow *>(&window) ? u"main"_s : window.windowTitle();
}

bool isControl(const QWidget &widget)
{
    if (qobject_cast<const QComboBox *>(&widget) || qobject_cast<const QLineEdit *>(&widget) ||
        qobject_cast<const QTabBar *>(&widget))
        return true;
    const bool bare = widget.children().isEmpty() || !widget.findChild<QWidget *>();
    const bool dumb = qobject_cast<const QLabel *>(&widget) || qobject_cast<const QMenuBar *>(&widget) ||
                      widget.inherits("QToolBarSeparator");
    return (bare && !dumb) || widget.objectName() == u"qt_scrollarea_viewport";
}

bool endsDialog(const QWidget &widget)
{
    const auto *button = qobject_cast<const QPushButton *>(&widget);
    static const QRegularExpression ending(u"^(OK|ＯＫ|キャンセル|閉じる)"_s);
    return button && button->text().contains(ending);
}

bool isUsable(const QWidget &widget)
{
    return widget.isVisible() && widget.isEnabled() && !widget.visibleRegion().isEmpty();
}

/// Without those of hidden menus.
QStringList commandNames(const Actions &actions)
{
    using enum ActionRow::Kind;
    QStringList names;
    std::vector<bool> shown{true};
    for (const ActionRow &row : actionRows()) {
        if (row.kind == Sub)
            shown.push_back(shown.back() && (!*row.name || actions[row.name]->isVisible()));
        else if (row.kind == End)
            shown.pop_back();
        else if (row.kind != Line && row.kind != List && shown.back())
            names += QString::fromLatin1(row.name);
    }
    return names;
}

} // namespace

int Whims::leastUsed(const QStringList &names)
{
    int best = below(int(names.size()));
    for (int rival = below(int(names.size())); rival > 0; --rival)
        if (const int other = below(int(names.size())); m_used.value(names[other]) < m_used.value(names[best]))
            best = other;
    ++m_used[names[best]];
    return best;
}

Qt::KeyboardModifiers Whims::heldKeys()
{
    return percent(80) ? Qt::NoModifier : percent(50) ? Qt::ShiftModifier : Qt::ControlModifier;
}

Spot Whims::somewhereIn(const QWidget &widget)
{
    QRect area = widget.visibleRegion().boundingRect();
    if (qobject_cast<const QCheckBox *>(&widget) || qobject_cast<const QRadioButton *>(&widget))
        area.setWidth(14);
    if (const auto *view = qobject_cast<const QAbstractItemView *>(widget.parentWidget()))
        for (int tries = 0; tries < 8; ++tries)
            if (const QPoint at = area.topLeft() + QPoint{below(area.width()), below(area.height())};
                view->indexAt(at).isValid())
                return {widget, at};
    return {widget, area.topLeft() + QPoint{below(area.width()), below(area.height())}};
}

/// Blind clicks meet the same few large things.
std::optional<QPoint> Whims::somethingIn(int pane)
{
    const QWidget &view = *m_window.panes().pane(pane);
    const std::vector<WholeWall> walls = percent(40) ? wallsWithin(0) : std::vector<WholeWall>();
    for (int tries = 0; tries < 8; ++tries) {
        SceneObject object;
        if (!walls.empty()) {
            const WholeWall &wall = oneOf(walls);
            object = SceneObject::Shape(wall.model, oneOf(wall.pieces));
        } else {
            object = SceneObject::Part(1 + below(Qmi_GetLastPartsIndex()));
        }
        if (!object.exists())
            continue;
        const Box3 box = object.viewBox();
        double x = 0, y = 0;
        if (Qmi_GetPosInWindow(pane, (box.min + box.max) / 2.0, x, y) && view.rect().contains(QPointF(x, y).toPoint()))
            return QPointF(x, y).toPoint();
    }
    return {};
}

/// More often on something, or in the middle, where the house is.
Spot Whims::somewhereInPanes()
{
    const PaneArea &panes = m_window.panes();
    int pane = below(4);
    for (int i = 0; i < 4 && !panes.isShown(pane); ++i)
        pane = (pane + 1) % 4;
    const QWidget &view = *m_window.panes().pane(pane);
    if (percent(50))
        if (const auto something = somethingIn(pane))
            return {view, *something};
    const auto across = [this](int length) { return (below(length) + below(length) + below(length)) / 3; };
    return percent(15) ? somewhereIn(view) : Spot(view, {across(view.width()), across(view.height())});
}

/// Now and then something else happens before the button is let go.
void Whims::dragOn(const std::function<Spot()> &next)
{
    for (int moves = 1 + below(3); moves > 0; --moves) {
        const QPoint to = next().onScreen + (percent(4) ? QPoint{below(1200) - 600, below(800) - 400} : QPoint());
        m_hands.dragTo(to - QPoint(3, 2));
        m_hands.dragTo(to);
        if (percent(6))
            m_hands.key(QKeySequence(oneOf(Keys))[0]);
        else if (percent(2))
            m_hands.turnWheel(next(), 1, {});
        else if (percent(10))
            m_hands.rest(below(200));
    }
    m_hands.release();
}

QString Whims::mouse(const std::function<Spot()> &next)
{
    const Spot spot = next();
    const Qt::KeyboardModifiers keys = heldKeys();
    const Qt::MouseButton button = percent(80) ? Qt::LeftButton : percent(75) ? Qt::RightButton : Qt::MiddleButton;
    const QString where =
        u" %1,%2 button %3 keys %4"_s.arg(spot.onScreen.x()).arg(spot.onScreen.y()).arg(button).arg(keys.toInt() >> 25);
    const int kind = below(100);
    if (kind < 10) {
        m_hands.point(spot);
        m_hands.turnWheel(spot, below(7) - 3, keys);
        return u"wheel"_s + where;
    }
    if (kind < 50) {
        m_hands.press(spot, button, keys);
        dragOn(next);
        return u"drag"_s + where;
    }
    m_hands.click(spot, button, keys);
    if (kind < 90)
        return u"click"_s + where;
    m_hands.click(spot, button, keys);
    return u"double click"_s + where;
}

QString Whims::key(QWidget &window)
{
    const QString name = oneOf(Keys);
    m_hands.key(QKeySequence(name)[0], percent(10) ? below(300) : 0);
    return u"key %1 in %2"_s.arg(name, titleOf(window));
}

QString Whims::control(QWidget &window)
{
    QWidgetList controls;
    QStringList names;
    int place = 0;
    for (QWidget *widget : window.findChildren<QWidget *>()) {
        if (widget->window() != &window || !isUsable(*widget) || !isControl(*widget) || endsDialog(*widget))
            continue;
        const QString caption = captionOf(*widget);
        controls += widget;
        names +=
            u"%1: %2"_s.arg(titleOf(window), caption.endsWith(u' ') ? caption + QString::number(++place) : caption);
    }
    if (controls.isEmpty())
        return key(window);
    const int chosen = leastUsed(names);
    const QWidget &widget = *controls[chosen];

    if (qobject_cast<const QLineEdit *>(&widget)) {
        QString text = widget.inherits("NumberEdit") || percent(15) ? oneOf(Numbers) : oneOf(Texts);
        if (text.contains(u'.') && text.back().isLetter() && percent(50))
            text = QDir::home().filePath(text);
        m_hands.click(somewhereIn(widget));
        m_hands.key(Qt::CTRL | Qt::Key_A);
        m_hands.key(Qt::Key_Backspace);
        m_hands.type(text);
        if (percent(75))
            m_hands.key(percent(85) ? Qt::Key_Tab : Qt::Key_Return);
        return u"type \"%1\" into %2"_s.arg(text.left(40), names[chosen]);
    }
    if (qobject_cast<const QAbstractButton *>(&widget) || qobject_cast<const QComboBox *>(&widget)) {
        m_hands.press(somewhereIn(widget), Qt::LeftButton);
        m_hands.rest(percent(5) ? below(500) : 0);
        m_hands.release();
        return u"push "_s + names[chosen];
    }
    QString what;
    for (int times = widget.height() > 100 ? 1 + below(4) : 1; times > 0;
         --times) // lists and canvases have more to offer
        what += mouse([&] { return somewhereIn(widget); }) + u", "_s;
    return what + u"on "_s + names[chosen];
}

QString Whims::run(const QString &command)
{
    m_hands.whenListening(m_window, [action = m_window.actions()[command]] {
        if (action->isEnabled())
            action->trigger();
    });
    return u"command "_s + command;
}

QString Whims::command()
{
    QStringList usable = commandNames(m_window.actions());
    usable.removeIf([this](const QString &name) { return !m_window.actions()[name]->isEnabled(); });
    // Of a long row of like entries one is as good as another.
    QStringList families;
    for (const QString &name : usable)
        families += m_window.actions()[name]->actionGroup() && !name.startsWith(u"ModelCreate")
                        ? name.section(u'(', 0, 0)
                        : name;
    QStringList distinct = families;
    distinct.removeDuplicates();
    const QString family = distinct[leastUsed(distinct)];
    int chosen = below(int(usable.size()));
    while (families[chosen] != family)
        chosen = below(int(usable.size()));
    m_used[usable[chosen]] += usable[chosen] != family;
    return run(usable[chosen]);
}

QStringList Whims::unusedCommands() const
{
    QStringList names = commandNames(m_window.actions());
    names.removeIf([this](const QString &name) {
        return m_used.contains(name) || !m_window.actions()[name]->isVisible() || !m_window.actions().isConnected(name);
    });
    return names;
}

QString Whims::selectAt(const Spot &spot)
{
    if (!m_window.actions()["EditModeMenu"]->isChecked())
        run(u"EditModeMenu"_s);
    m_hands.click(spot);
    return u"select at %1,%2"_s.arg(spot.onScreen.x()).arg(spot.onScreen.y());
}

/// Chance alone seldom gets as far as the dialogs of a new shape.
QString Whims::drawShape()
{
    constexpr int Kinds = 11;
    const QString what = run(ActionName("ModelCreate", below(Kinds)).text);
    const Spot from = somewhereInPanes();
    const QPoint to = from.onScreen + QPoint{20 + below(80), 20 + below(60)};
    m_hands.press(from, Qt::LeftButton);
    m_hands.dragTo((from.onScreen + to) / 2);
    m_hands.dragTo(to);
    m_hands.release();
    run(u"EditModeMenu"_s);
    Spot middle = from;
    middle.onScreen = (from.onScreen + to) / 2;
    m_hands.click(middle);
    return what + u", drag, select, "_s + run(ActionName("EditAttributeSubMenu", std::max(0, below(6) - 3)).text);
}

/// What needs several actions that chance seldom brings together.
QString Whims::workOnHouse()
{
    const Spot spot = somewhereInPanes();
    const auto keys = [this](const char *names) {
        for (const QString &name : QString::fromLatin1(names).split(u' '))
            m_hands.key(QKeySequence(name)[0]);
        return u", keys "_s + QString::fromLatin1(names);
    };
    static constexpr const char *Editing[] = {
        "Ctrl+C Ctrl+V", "Ctrl+C Ctrl+V Ctrl+V", "Ctrl+X Ctrl+V", "Ctrl+T",
        "Del",           "Del Ctrl+Z",           "Up Up Right",   "Ctrl+Z Ctrl+Z Ctrl+Y"};
    switch (below(6)) {
    case 0:
    case 1:
        return selectAt(spot) + keys(oneOf(Editing));
    case 2: {
        const QString selected = selectAt(spot);
        m_hands.press(spot, Qt::LeftButton);
        dragOn([this] { return somewhereInPanes(); });
        return selected + u", drag"_s;
    }
    case 3: {
        const QString code = oneOf(oneOf(naviGroups()).steps).code;
        m_hands.whenListening(m_window, [code] { Mai_SelectNavi(code); });
        return u"step %1, "_s.arg(code) + carryItem();
    }
    case 4:
        return changeHeight();
    default:
        const QString selected = selectAt(spot);
        const QWidget &row = *paletteBrowser().row().viewport();
        if (isUsable(row))
            m_hands.click(somewhereIn(row), Qt::RightButton); // for exchanging it
        return selected + u", menu of an item"_s;
    }
}

/// Of a storey, if there is one.
QString Whims::changeHeight()
{
    std::vector<int> layers;
    for (int part = Qmi_GetNextPartsIndex(0); part >= 0; part = Qmi_GetNextPartsIndex(part))
        if (Qmi_GetPartsLayerDispSW(part))
            layers.push_back(part);
    if (layers.empty())
        return selectAt(somewhereInPanes()) + u", "_s + run(u"EditAttributeSubMenu(0)"_s);
    const int layer = oneOf(layers), height = 100 * below(70);
    m_hands.whenListening(m_window, [layer] { PRT_ALOC::SelectPart(layer); });
    run(u"EditAttributeSubMenu(0)"_s);
    m_hands.whenListening(m_window, [this] {
        if (auto *field = m_window.findChild<QLineEdit *>(u"LocateText(2)"_s)) {
            field->setFocus();
            field->selectAll();
        }
    });
    m_hands.type(QString::number(height));
    m_hands.key(Qt::Key_Return);
    return u"height %1 for storey %2"_s.arg(height).arg(layer);
}

QString Whims::carry()
{
    if (const Tab3DKV3 &tabs = paletteBrowser().tabStrip(); percent(50) && tabs.TabCount() > 0 && isUsable(tabs))
        m_hands.click({tabs, tabs.tabRect(below(tabs.TabCount())).center()});
    return carryItem();
}

QString Whims::carryItem()
{
    const QWidget &row = *paletteBrowser().row().viewport();
    if (!isUsable(row))
        return control(m_window);
    if (percent(65)) {
        m_hands.press(somewhereIn(row), Qt::LeftButton, heldKeys());
        dragOn([this] { return somewhereInPanes(); });
        return u"drag from the palette"_s;
    }
    m_hands.click(somewhereIn(row), Qt::LeftButton, heldKeys());
    m_hands.point(somewhereInPanes());
    m_hands.click(somewhereInPanes());
    return u"click in the palette, then in a pane"_s;
}

QString Whims::look()
{
    static constexpr const char *Commands[] = {
        "AllViewMenu(0)",         "AllViewMenu(1)",   "AllViewMenu(2)",         "FixedViewMenu(2)",
        "FixedViewMenu(3)",       "FixedViewMenu(7)", "SplitAMenu(0)",          "SplitAMenu(1)",
        "SplitAMenu(2)",          "SplitAMenu(3)",    "PartsDispModeSelect(0)", "PartsDispModeSelect(1)",
        "PartsDispModeSelect(2)", "ShadingModeMenu",
    };
    QString what;
    const Spot spot = somewhereInPanes();
    if (percent(20)) {
        what = run(QString::fromLatin1(oneOf(Commands)));
    } else if (percent(60)) {
        const int notches = below(7) - 3;
        m_hands.point(spot);
        m_hands.turnWheel(spot, notches, {});
        if (percent(40)) // and back again
            m_hands.turnWheel(spot, -notches, {});
        what = u"wheel"_s;
    } else {
        m_hands.press(spot, percent(50) ? Qt::RightButton : Qt::MiddleButton);
        m_hands.dragTo(somewhereInPanes().onScreen);
        m_hands.release();
        what = u"drag"_s;
    }
    m_hands.rest(percent(40) ? 500 : 0); // long enough for the gesture to end
    return u"look around: "_s + what;
}

QString Whims::inMainWindow()
{
    m_hands.activate(m_window);
    const int kind = below(100);
    if (kind < 28)
        return command();
    if (kind < 40)
        return control(m_window);
    if (kind < 43 && m_window.actions()["ModelCreate(0)"]->isEnabled())
        return drawShape();
    if (kind < 63)
        return workOnHouse();
    if (kind < 73)
        return mouse([this] { return somewhereInPanes(); }) + u" in the panes"_s;
    if (kind < 77)
        return selectAt(somewhereInPanes());
    if (kind < 88)
        return carry();
    if (kind < 91) { // with the lists of files, views and levels
        const QMenuBar &bar = *m_window.menuBar();
        m_hands.click({bar, bar.actionGeometry(oneOf(bar.actions())).center()});
        return u"open a menu"_s;
    }
    return key(m_window);
}

QString Whims::inPopup(QWidget &popup)
{
    if (percent(10))
        return key(popup);
    m_hands.rest(20);
    if (const auto *menu = qobject_cast<QMenu *>(&popup)) {
        QList<QAction *> entries = menu->actions();
        entries.removeIf([](const QAction *entry) { return !entry->isEnabled() || entry->isSeparator(); });
        if (!entries.isEmpty()) {
            QAction *entry = oneOf(entries);
            const Spot spot(*menu, menu->actionGeometry(entry).center());
            m_hands.point(spot);
            m_hands.click(spot);
            return u"entry "_s + entry->text();
        }
    }
    m_hands.click(somewhereIn(popup));
    if (percent(30))
        m_hands.key(Qt::Key_Escape);
    return u"click in "_s + captionOf(popup);
}

QString Whims::leave(QWidget &window, bool accept)
{
    m_hands.activate(window);
    QList<QPushButton *> buttons = window.findChildren<QPushButton *>();
    buttons.removeIf([&](const QPushButton *button) { return button->window() != &window || !isUsable(*button); });
    if (accept && !buttons.isEmpty()) {
        const auto usual = std::ranges::find_if(buttons, &QPushButton::isDefault);
        const QPushButton &button =
            usual == buttons.end() || qobject_cast<QMessageBox *>(&window) ? *oneOf(buttons) : **usual;
        m_hands.click({button, button.rect().center()});
        const auto *box = qobject_cast<QMessageBox *>(&window);
        return u"answer %1 to %2 %3"_s.arg(button.text(), titleOf(window), box ? box->text().simplified() : QString());
    }
    percent(50) ? m_hands.key(Qt::Key_Escape) : m_hands.close(window);
    return u"cancel "_s + titleOf(window);
}

QString Whims::inWindow(QWidget &window)
{
    const int leaving = qobject_cast<QMessageBox *>(&window) ? 100 : qobject_cast<QFileDialog *>(&window) ? 30 : 12;
    if (percent(leaving))
        return leave(window, percent(70));
    m_hands.activate(window);
    return percent(10) ? key(window) : percent(4) ? mouse([&] { return somewhereIn(window); }) : control(window);
}

QString Whims::anything()
{
    if (below(300) == 0) {
        QMetaObject::invokeMethod(m_window.findChild<QTimer *>(u"MainTimer"_s), "timeout", Qt::QueuedConnection);
        return u"a minute passes"_s;
    }
    if (percent(2)) {
        m_hands.rest(below(600));
        return u"rest"_s;
    }
    if (QWidget *popup = QApplication::activePopupWidget())
        return inPopup(*popup);
    if (QWidget *modal = QApplication::activeModalWidget())
        return inWindow(*modal);
    if (const QWidgetList others = otherWindows(); !others.isEmpty() && percent(60))
        return inWindow(*oneOf(others));
    return inMainWindow();
}

QString Whims::wayOut()
{
    m_hands.rest(50);
    if (QApplication::activePopupWidget()) {
        m_hands.activate(QApplication::activeModalWidget() ? *QApplication::activeModalWidget() : m_window);
        m_hands.key(Qt::Key_Escape);
        return u"leave the menu"_s;
    }
    if (QWidget *modal = QApplication::activeModalWidget())
        return leave(*modal, percent(qobject_cast<QMessageBox *>(modal) ? 70 : 10));
    if (const QWidgetList others = otherWindows(); !others.isEmpty())
        return leave(*oneOf(others), false);
    m_hands.activate(m_window);
    for (const QString &stop : {u"StopRegister"_s, u"ExitPlay"_s, u"StopWalkThrough"_s})
        if (m_window.actions()[stop]->isEnabled())
            return run(stop);
    m_hands.key(Qt::Key_Escape);
    return u"key Esc"_s;
}
