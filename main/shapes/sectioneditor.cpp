/*
 * Builds the modal window around a SectionCanvas and keeps the caller's section in step with the
 * SectionModel that the canvas edits. Menu entries, toolbar buttons and side fields change the
 * model, the canvas or the options; m_fields.show() then brings the widgets up to date and writes
 * the points into the caller's section. The toolbar looks up the menus' actions by name, so the
 * menus have to be built first. OK checks the points and stores the options, while cancelling puts
 * the opening section back.
 */
#include "main/shapes/sectioneditor.h"

#include "controls/commandbutton.h"
#include "controls/fielddialog.h"
#include "controls/lengths.h"
#include "controls/maylose.h"
#include "controls/pictures.h"
#include "controls/slider.h"
#include "controls/toolbar.h"
#include "main/shapes/creationsettings.h"
#include "platform/usersettings.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QMenuBar>
#include <QMessageBox>
#include <QPushButton>

using namespace Qt::StringLiterals;
using Mode = SectionCanvas::Mode;

namespace
{

constexpr char Key[] = "Environment";
constexpr int MostDivisions = 128;
// Pairs each stored name with the member it fills. loadOptions and saveOptions both walk this
// table, so a switch added here is read and written alike.
constexpr struct {
    const char *name;
    bool SectionOptions::*option;
} storedSwitches[] = {
    {"ShpOperationCenter", &SectionOptions::arcByCentre}, {"ShpClockwise", &SectionOptions::anticlockwise},
    {"ShpMouseAddPoint", &SectionOptions::addMode},       {"ShpSnapGrid", &SectionOptions::snap},
    {"ShpSeparate", &SectionOptions::divideEvenly},
};

SectionOptions loadOptions()
{
    SectionOptions options;
    // Only a stored 1 switches an option on; any other number switches it off.
    for (const auto &[name, option] : storedSwitches)
        options.*option = settingNumber(Key, name, 1) == 1;
    const auto number = [](const char *name, double usual) {
        return MDL_MAIN::StringToFloat(settingText(Key, name, QString::number(usual)), usual);
    };
    options.radius = number("ShpRadius", options.radius);
    // Limited while still a double, so that an outsize stored number can't overflow the int. 500
    // becomes 128 and 0 becomes 1.
    options.divisions = int(qBound(1.0, number("ShpSeparateCount", options.divisions), double(MostDivisions)));
    return options;
}

void saveOptions(const SectionOptions &options)
{
    const SettingsTogether together;
    for (const auto &[name, option] : storedSwitches)
        setSetting(Key, name, int(options.*option));
    setSetting(Key, "ShpRadius", QString::number(options.radius));
    setSetting(Key, "ShpSeparateCount", QString::number(options.divisions));
}

/// Asks for the grid's interval or for an angle; 0 is no answer.
class Mdl_GridForm : public FieldDialog
{
public:
    // The question decides the title, the kind of edit, its range and decimals, and the check in
    // done().
    enum Question { Interval, Angle };

    Mdl_GridForm(Question question, double proposal, QWidget *parent)
        : FieldDialog(parent), value(proposal), m_question(question)
    {
        setObjectName(u"Mdl_GridForm"_s);
        setWindowTitle(question == Angle ? u"角度入力"_s : u"グリッド間隔"_s);
        // The edit reads and writes `value` through these two functions, so the caller finds the
        // answer there after Execute().
        m_edit = m_fields.number(
            question == Angle ? new AngleEdit : new NumberEdit, [this] { return value; },
            [this](double typed) { value = typed; });
        m_edit->setRange(question == Angle ? 0 : 0.0001, question == Angle ? 360 : 100000);
        m_edit->setDecimals(question == Angle ? 2 : 4);
        QGridLayout *grid = fieldGrid();
        addRow(grid, question == Angle ? u"角度"_s : u"間隔"_s, m_edit);
        auto *content = new QVBoxLayout;
        content->addLayout(grid);
        setContent(content, true);
        // With the proposal selected, typing replaces it at once.
        m_edit->selectAll();
    }
    void done(int result) override
    {
        // Judges the typed text itself, not `value`. Accepting an angle of 400 brings the warning
        // and the form stays open; accepting 0 leaves it open without a word. Cancelling always
        // gets through, whatever the text says.
        const double typed = checkedNumber(m_edit->text(), 0, -1e10, 1e10).value;
        if (result == Accepted && m_question == Angle && (typed < 0 || typed > 360))
            QMessageBox::warning(this, windowTitle(), u"角度は０～３６０で指定してください。"_s);
        else if (result != Accepted || typed != 0)
            FieldDialog::done(result);
    }

    double value;

private:
    Question m_question;
    NumberEdit *m_edit;
};

} // namespace

// The canvas keeps references to m_model and m_options, so both must be declared before m_canvas
// and stay at their place for as long as it lives. The model is a working copy; the caller's
// section is written only by the onShow function below and by done().
Mdl_EditForm::Mdl_EditForm(Section &section, const Vec2 &one, std::function<void()> preview, QWidget *parent)
    : QDialog(parent), m_section(section), m_atOpening(section), m_one(one), m_preview(std::move(preview)),
      m_model(section), m_options(loadOptions()), m_canvas(new SectionCanvas(m_model, m_options)), m_status(new QLabel)
{
    setObjectName(u"Mdl_EditForm"_s);
    setWindowTitle(u"断面編集"_s);
    setAttribute(Qt::WA_DeleteOnClose);
    setModal(true);
    // A long message must not widen the window, so the label's own width is ignored.
    m_status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);

    auto *body = new QGridLayout;
    body->setContentsMargins(11, 8, 11, 11);
    body->setHorizontalSpacing(12);
    body->setVerticalSpacing(8);
    body->addWidget(m_canvas, 0, 0);
    body->addLayout(sidePanel(), 0, 1);
    body->addWidget(m_status, 1, 0, 1, 2);
    body->addWidget(buttons(), 2, 0, 1, 2);
    body->setColumnStretch(0, 1);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    // Before toolBar(), which finds the actions made here with findChild; without them it would
    // work on null pointers.
    layout->setMenuBar(menuBar());
    layout->addWidget(toolBar());
    layout->addLayout(body);

    // Runs at each refresh. While all points lie on one spot, the caller's section keeps the last
    // shape that had distinct points.
    m_fields.onShow([this] {
        m_canvas->viewport()->update();
        if (m_model.HasDistinctPoints())
            m_section = m_model.section();
    });
    connect(m_canvas, &SectionCanvas::changed, this, [this] { m_fields.show(); });
    connect(m_canvas, &SectionCanvas::message, m_status, &QLabel::setText);
    m_fields.show();
    // The keys go to the drawing from the start, not to the first field.
    m_canvas->setFocus();
}

QAction *Mdl_EditForm::addEntry(QMenu *menu, const Entry &entry, std::function<void()> command,
                                std::function<bool()> enabled)
{
    QAction *action = menu->addAction(QString::fromUtf8(entry.caption));
    action->setObjectName(QString::fromLatin1(entry.name));
    if (entry.picture)
        action->setIcon(Pictures::icon(QString::fromLatin1(entry.picture), action->text()));
    // The common frame of all entries: a number that fails its check stops the command, and the
    // fields are shown afresh. Otherwise the command runs and the refresh after it carries its
    // result into the widgets and the caller's section.
    connect(action, &QAction::triggered, this, [=, this] {
        if (!checkNumbers(this))
            return m_fields.show();
        // Asked when the entry is chosen, not when it is made, because addSwitch makes the action
        // checkable only after addEntry has returned. The mode and the status line are reset
        // before the command, so that a command can set its own.
        if (!action->isCheckable()) { // the switches may change while an arc is being chosen
            m_canvas->setMode(Mode::Edit);
            m_status->clear();
        }
        m_canvas->setFocus();
        command();
        m_fields.show();
    });
    // Asked again at each refresh; an entry without this function stays enabled.
    if (enabled)
        m_fields.onShow([=] { action->setEnabled(enabled()); });
    return action;
}

/// A command that can be undone.
void Mdl_EditForm::addEdit(QMenu *menu, const Entry &entry, std::function<void()> edit, std::function<bool()> enabled)
{
    // The copy comes first, so that undo returns to the points as they were before the edit.
    const auto command = [=, this] {
        m_model.SaveUndoCopy();
        edit();
    };
    addEntry(menu, entry, command, enabled);
}

/// Checked while the option has this meaning; choosing it always flips the option.
QAction *Mdl_EditForm::addSwitch(QMenu *menu, const Entry &entry, bool &option, bool meaning)
{
    // Two entries with opposite meanings share one option and act as a pair. With addMode on,
    // choosing either entry turns it off, and the refresh moves the check mark to the other,
    // overriding the toggle Qt made itself. The option is held by reference and has to outlive the
    // action.
    QAction *action = addEntry(menu, entry, [&] { option = !option; });
    action->setCheckable(true);
    m_fields.onShow([=, &option] { action->setChecked(option == meaning); });
    return action;
}

bool Mdl_EditForm::hasChord() const
{
    const auto chord = m_model.chord();
    // A closed section with its first and last point selected has a chord without length, which
    // gives no direction to reflect or arrange along. In an open section a chord is enough here;
    // ReflectSelection still looks for a null one itself.
    return chord && (m_model.isOpen() || !chord->isNull());
}

void Mdl_EditForm::addEditMenu(QMenu *menu)
{
    // One step only: RestoreUndoCopy empties the copy as it takes it back.
    addEntry(
        menu, {"undoMenu", "元に戻す", "edit/undo"}, [this] { m_model.RestoreUndoCopy(); },
        [this] { return m_model.canUndo(); })
        ->setShortcut(QKeySequence::Undo);
    menu->addSeparator();
    addSwitch(menu, {"AddModeMenu", "追加モード", "section/add"}, m_options.addMode);
    addSwitch(menu, {"SelModeMenu", "選択モード", "edit/select"}, m_options.addMode, false);
    menu->addSeparator();
    addEntry(menu, {"SelectAllMenu", "全て選択", "section/select-all"}, [this] { m_model.selectAll(true); });
    addEntry(menu, {"UnSelectAllMenu", "全て選択解除", "section/select-none"}, [this] { m_model.selectAll(false); });
    menu->addSeparator();
    // Mirroring gives false only when the doubled line would have too many points, so one message
    // is enough.
    const auto mirrorCopy = [this] {
        if (!m_model.mirrorCopy())
            QMessageBox::warning(this, windowTitle(), u"点の数が多すぎるため、鏡面コピーできません。"_s);
    };
    addEdit(menu, {"MirrorCopyMenu", "鏡面コピー", "section/mirror"}, mirrorCopy, [this] { return m_model.isOpen(); });

    // Two selected points are enough even if they coincide, as a rotation needs only the middle of
    // the chord, not its direction.
    const auto canRotate = [this] { return m_model.chord().has_value(); };
    QMenu *rotate = menu->addMenu(u"回転"_s);
    m_fields.onShow([=] { rotate->setEnabled(canRotate()); });
    addEdit(rotate, {"rotate45Menu", "45度"}, [this] { m_model.Shp_Rotate(45); });
    addEdit(rotate, {"rotate90Menu", "90度"}, [this] { m_model.Shp_Rotate(90); });
    addEdit(rotate, {"rotate180Menu", "180度"}, [this] { m_model.Shp_Rotate(180); });
    // Not an addEdit: the undo copy is made only after an angle was accepted, so cancelling the
    // form leaves the earlier copy alone.
    addEntry(rotate, {"RotateInputMenu", "角度指定"}, [this] {
        if (Mdl_GridForm angle(Mdl_GridForm::Angle, 180, this); angle.Execute()) {
            m_model.SaveUndoCopy();
            m_model.Shp_Rotate(angle.value);
        }
    });
    rotate->addSeparator();
    addEntry(rotate, {"Rotate", "任意", "section/rotate"}, [this] { m_canvas->beginFreeRotation(); }, canRotate);

    addEdit(
        menu, {"ReverseMenu", "反転", "section/reflect"}, [this] { m_model.ReflectSelection(); },
        [this] { return hasChord(); });
    addEntry(menu, {"DeleteMenu", "削除", "edit/delete"}, [this] { m_canvas->deletePoints(true); });
    menu->addSeparator();
    addEdit(menu, {"smoothMenu", "スムーズ設定", "section/smooth"}, [this] { m_model.setSmooth(true); });
    addEntry(menu, {"unSmoothMenu", "スムーズ解除", "section/sharp"}, [this] { m_model.setSmooth(false); });
    menu->addSeparator();
    QAction *snap = addSwitch(menu, {"snapGridMenu", "グリッドに合わせる", "view/grid-snap"}, m_options.snap);
    // Connected after the handler in addEntry and so called after it: the option has already been
    // flipped when the text is chosen.
    connect(snap, &QAction::triggered, this, [this] {
        m_status->setText(m_options.snap ? u"移動した点はグリッドに吸着します"_s
                                         : u"移動した点はグリッドに吸着しません"_s);
    });
}

void Mdl_EditForm::addViewMenu(QMenu *menu)
{
    addEntry(menu, {"big", "拡大", "view/zoom-in"}, [this] {
        // Must be set here, since addEntry has just put the canvas back to Edit and cleared the
        // status line. The same holds for the reducing entry below.
        m_canvas->setMode(Mode::Magnify);
        m_status->setText(u"拡大:ﾋﾟｯｸした点を中心に拡大／ﾄﾞﾗｯｸﾞした矩形内を表示。右ｸﾘｯｸでｷｬﾝｾﾙ"_s);
    });
    addEntry(menu, {"smoll", "縮小", "view/zoom-out"}, [this] {
        m_canvas->setMode(Mode::Reduce);
        m_status->setText(u"縮小:ﾋﾟｯｸした点を中心に縮小。右ｸﾘｯｸでｷｬﾝｾﾙ"_s);
    });
    menu->addSeparator();
    addEntry(menu, {"DispAllMenu", "全体表示", "view/fit"}, [this] {
        m_canvas->ShowWholeProfile();
        m_status->setText(u"全体が表示されるように表示しました。"_s);
    });
}

void Mdl_EditForm::addArrangeMenu(QMenu *menu)
{
    const auto canArrange = [this] { return hasChord(); };
    const auto onLine = [this] {
        // wantedDivisions() is 0 when even division is off; the model then adds no points and only
        // spreads the selected ones.
        m_model.ArrangeOnLine(m_options.wantedDivisions());
        m_status->setText(u"選択された点を直線化しました。"_s);
    };
    addEdit(menu, {"ArrangeLineMenu", "直線に並べる", "section/line"}, onLine, canArrange);
    // Only starts the choice of a centre, hence no undo copy at this moment.
    addEntry(
        menu, {"ArrangeArcMenu", "円弧に並べる", "section/arc"}, [this] { m_canvas->BeginArcArrangement(); },
        canArrange);
    menu->addSeparator();
    addSwitch(menu, {"SepareteMenu", "等間隔に分割"}, m_options.divideEvenly);
    menu->addSeparator();
    QMenu *arc = menu->addMenu(u"円弧設定"_s);
    addSwitch(arc, {"ArcSentorMenu", "中心点で指定"}, m_options.arcByCentre);
    addSwitch(arc, {"ArcRadiusMenu", "半径で指定"}, m_options.arcByCentre, false);
    arc->addSeparator();
    addSwitch(arc, {"R_RoundMenu", "時計周り"}, m_options.anticlockwise, false);
    addSwitch(arc, {"L_RoundMenu", "反時計周り"}, m_options.anticlockwise);
}

QMenuBar *Mdl_EditForm::menuBar()
{
    auto *bar = new QMenuBar(this);
    addEditMenu(bar->addMenu(u"編集(&E)"_s));
    addViewMenu(bar->addMenu(u"表示(&V)"_s));
    addArrangeMenu(bar->addMenu(u"整列(&M)"_s));
    addEntry(bar->addMenu(u"ｵﾌﾟｼｮﾝ(&O)"_s), {"GridIntervalMenu", "グリッド間隔"}, [this] {
        // The present step is proposed, so accepting it unchanged keeps the grid's interval.
        if (Mdl_GridForm interval(Mdl_GridForm::Interval, m_canvas->gridStep(), this); interval.Execute())
            m_canvas->Shp_SetGridSize(interval.value);
    });
    return bar;
}

QWidget *Mdl_EditForm::toolBar()
{
    // The object names given in the menus, in groups that a separator divides. A name without an
    // action would give a null pointer below, so renaming an entry means renaming it here too.
    const QList<QList<const char *>> groups = {
        {"undoMenu"},
        {"AddModeMenu", "SelModeMenu"},
        {"SelectAllMenu", "UnSelectAllMenu"},
        {"MirrorCopyMenu", "Rotate", "ReverseMenu", "DeleteMenu"},
        {"smoothMenu", "unSmoothMenu", "snapGridMenu"},
        {"big", "smoll", "DispAllMenu"},
        {"ArrangeLineMenu", "ArrangeArcMenu"},
    };
    // Shorter tips for these two; the others show their menu caption.
    const QHash<QString, QString> tips = {{u"undoMenu"_s, u"戻す"_s}, {u"Rotate"_s, u"回転"_s}};
    auto *bar = new Bar3DKV3(windowTitle());
    for (const auto &group : groups) {
        if (bar->ItemCount() > 0)
            bar->AddSeparator();
        for (const char *name : group) {
            auto *action = findChild<QAction *>(QString::fromLatin1(name));
            bar->AddButton(action, tips.value(action->objectName(), action->text()));
        }
    }
    return bar;
}

QGridLayout *Mdl_EditForm::pointFields()
{
    QGridLayout *grid = fieldGrid();
    // The user counts from 1 and the model from 0: typing 3 makes index 2 the current point.
    NumberEdit *number = m_fields.number(
        new NumberEdit, [this] { return m_model.current() + 1; },
        [this](double typed) { m_model.setCurrent(int(typed) - 1); });
    // The count changes with inserting, deleting and undoing, so the limit and the total are set
    // at each refresh.
    m_fields.onShow([=, this] {
        number->setRange(1, m_model.count());
        number->setUnitText(u"/ %1"_s.arg(m_model.count()));
    });
    addRow(grid, u"点"_s, number);
    for (const bool isX : {true, false}) {
        const auto shown = [=, this] { return isX ? m_canvas->shownPlace().x() : m_canvas->shownPlace().y(); };
        NumberEdit *edit = m_fields.number(new NumberEdit, shown, [=, this](double typed) {
            // Leaves the arc mode first. While a centre is being chosen, shownPlace() is that
            // centre, and the point would take its other coordinate from there. After this, only
            // the typed coordinate differs from the current point's.
            m_canvas->setMode(Mode::Edit);
            QPointF place = m_canvas->shownPlace();
            (isX ? place.rx() : place.ry()) = typed;
            m_model.SaveUndoCopy();
            m_model.moveCurrent(place);
        });
        edit->setDecimals(2);
        edit->setStep(0.05);
        edit->setRange(-1e10, 1e6);
        addRow(grid, isX ? u"Ｘ"_s : u"Ｙ"_s, edit);
    }
    auto *lengths = new QLabel;
    lengths->setAlignment(Qt::AlignRight);
    lengths->setToolTip(u"1.00 は、形のサイズの半分です"_s);
    // A place is in shares of m_one: with an m_one.x of 200, an x of 0.5 is shown as the length
    // 100, in whatever unit lengthText writes.
    m_fields.onShow([=, this] {
        const QPointF place = m_canvas->shownPlace();
        lengths->setText(
            u"＝ %1, %2 %3"_s.arg(lengthText(place.x() * m_one.x), lengthText(place.y() * m_one.y), unitName()));
    });
    grid->addWidget(lengths, grid->rowCount(), 0, 1, 2);
    return grid;
}

QLayout *Mdl_EditForm::sidePanel()
{
    QGridLayout *arrange = fieldGrid();
    // The second choice, the radius, counts as true, so the option is negated both ways.
    addRow(arrange, u"円弧"_s,
           m_fields.either(
               u"中心"_s, u"半径"_s, [this] { return !m_options.arcByCentre; },
               [this](bool byRadius) { m_options.arcByCentre = !byRadius; }));
    NumberEdit *radius = m_fields.number(
        new NumberEdit, [this] { return m_options.radius; }, [this](double typed) { m_options.radius = typed; });
    radius->setDecimals(2);
    radius->setStep(0.05);
    radius->setRange(0, 1e6);
    addRow(arrange, u"半径"_s, radius);
    addRow(arrange, {}, m_fields.check(u"等間隔に分割"_s, m_options.divideEvenly));
    // The same limits as in loadOptions, so a stored count always fits the field.
    NumberEdit *divisions = m_fields.count(m_options.divisions, 1, MostDivisions);
    addRow(arrange, u"分割数"_s, divisions);

    auto *step = new QLabel;
    auto *slider = new SliderControl;
    slider->setAccessibleName(u"グリッド間隔"_s);
    // Whole hundredths of the grid step: 1 to 50 stand for 0.01 to 0.50.
    slider->setRange(1, 50);
    slider->setPageStep(1);
    connect(slider, &SliderControl::Scroll, this, [=, this] { m_canvas->Shp_SetGridSize(slider->value() / 100.0); });
    auto *zoom = new QHBoxLayout;
    // The factor applies to the width of the view, so 0.5 enlarges the drawing and 2 reduces it.
    zoom->addWidget(commandButton(u"拡大"_s, [this] { m_canvas->zoom(m_canvas->shownPlace(), 0.5); }));
    zoom->addWidget(commandButton(u"縮小"_s, [this] { m_canvas->zoom(m_canvas->shownPlace(), 2); }));
    auto *view = new QVBoxLayout;
    view->setSpacing(6);
    view->addWidget(step);
    view->addWidget(slider);
    view->addLayout(zoom);
    // Each option has more than one control, and zooming changes the grid step as well, so
    // everything is read back here. The slider gets the rounded step, 0.123 as 12, while the label
    // shows four decimals.
    m_fields.onShow([=, this] {
        radius->setEnabled(!m_options.arcByCentre);
        divisions->setEnabled(m_options.divideEvenly);
        step->setText(u"グリッド間隔　"_s + numberText(m_canvas->gridStep(), 4));
        slider->setValue(qRound(m_canvas->gridStep() * 100));
    });

    QGridLayout *point = pointFields();
    // The same width for the captions in both groups, so that their fields stand in one line.
    for (QGridLayout *grid : {point, arrange})
        grid->setColumnMinimumWidth(0, fontMetrics().horizontalAdvance(u"分割数"_s) + 2);
    auto *panel = new QVBoxLayout;
    panel->setSpacing(6);
    panel->addWidget(framed(u"頂点"_s, point));
    panel->addWidget(framed(u"整列"_s, arrange));
    panel->addWidget(framed(u"表示"_s, view));
    panel->addStretch();
    return panel;
}

QWidget *Mdl_EditForm::buttons()
{
    // The section needs no copying here, as the refresh has already written it; takeSection() only
    // decides whether it can be shown.
    const auto preview = [this] {
        if (takeSection())
            m_preview();
    };
    const auto restore = [this] {
        // Assigned in place, because the canvas holds a reference to this very object. Ending the
        // mode afterwards drops a rotation or arc that was begun on the old points. The options
        // stay as they are.
        m_model = SectionModel(m_atOpening);
        m_canvas->setMode(Mode::Edit);
        m_canvas->ShowWholeProfile();
        m_fields.show(true);
    };
    auto *box = new QDialogButtonBox;
    box->addButton(commandButton(u"ﾌﾟﾚﾋﾞｭｰ"_s, preview), QDialogButtonBox::ResetRole);
    box->addButton(commandButton(u"元に戻す"_s, restore), QDialogButtonBox::ResetRole);
    box->addButton(commandButton(u"OK"_s, [this] { accept(); }), QDialogButtonBox::AcceptRole);
    box->addButton(commandButton(u"ｷｬﾝｾﾙ"_s, [this] { reject(); }), QDialogButtonBox::RejectRole);
    return box;
}

// Copies nothing, despite its name: it checks the fields and the points, and tells the user when
// all points coincide. With false, done() leaves the window open.
bool Mdl_EditForm::takeSection()
{
    if (!checkNumbers(this))
        return false;
    if (!m_model.HasDistinctPoints())
        QMessageBox::warning(this, windowTitle(), u"すべての頂点が重なっているため、形状作成できません。"_s);
    return m_model.HasDistinctPoints();
}

void Mdl_EditForm::done(int result)
{
    // The section has to be settled before QDialog::done, since the window deletes itself on
    // closing. Options are stored only on OK; a cancelled window leaves the stored ones untouched.
    if (result == Accepted) {
        if (!takeSection())
            return;
        saveOptions(m_options);
    } else {
        m_section = m_atOpening;
    }
    QDialog::done(result);
}

void Mdl_EditForm::closeEvent(QCloseEvent *event)
{
    // Nothing to ask when the window is already hidden or the section equals the first one.
    if (!isVisible() || m_section == m_atOpening)
        return QDialog::closeEvent(event);
    closeAfterQuestion(*this);
    // The answer shows in the window itself: if it is still visible, the user chose to stay and
    // the closing is refused.
    event->setAccepted(!isVisible());
}

/// Enter and Esc belong to the drawing: a slip must not close the window.
void Mdl_EditForm::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        m_canvas->setMode(Mode::Edit);
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        m_canvas->confirm();
    else
        QDialog::keyPressEvent(event);
}

void Mdl_EditForm::mousePressEvent(QMouseEvent *)
{
    // A press that reaches the window beside the drawing calls off a zoom, but a rotation or arc
    // keeps waiting.
    if (m_canvas->mode() == Mode::Magnify || m_canvas->mode() == Mode::Reduce)
        m_canvas->setMode(Mode::Edit);
}
