// Menus, fields and buttons of the timeline. What each shows and allows follows from the sheet at every showing.
#include "engine/shapes.h"
#include "main/timeline/editor.h"
#include "main/timeline/trackview.h"
#include "main/walk/soundform.h"

#include <QtWidgets>

using namespace Qt::StringLiterals;

namespace Timeline
{

QMenuBar *Editor::makeMenus()
{
    using Ask = std::function<bool()>;
    const auto entry = [this](QWidget *menu, const char *name, const QString &caption, const QKeySequence &keys,
                              std::function<void()> command, Ask enabled = {}, Ask checked = {}, Ask visible = {}) {
        QAction *action = menu->addAction(caption, keys, this, [=, this] {
            stopPreview();
            // Asked again and not just at showing, since stopping the preview and taking over
            // typed numbers can change the sheet. If a number is refused, the command does not
            // run.
            if (checkNumbers(this) && (!enabled || enabled()))
                command();
            m_fields.show();
        });
        action->setObjectName(QString::fromLatin1(name));
        action->setCheckable(bool(checked));
        // Evaluated at every showing, so no command has to update the menu itself. A condition
        // left out counts as enabled, unchecked and visible.
        m_fields.onShow([=] {
            action->setEnabled(!enabled || enabled());
            action->setChecked(checked && checked());
            action->setVisible(!visible || visible());
        });
        return action;
    };
    const Ask motion = [this] { return onMotionPage(); }, path = [this] { return !onMotionPage(); };
    const Ask removable = [this] { return m_sheet.canRemove(); };
    const auto remove = [this] {
        m_sheet.remove();
        changed();
    };
    auto *bar = new QMenuBar;

    QMenu *edit = bar->addMenu(u"編集(&E)"_s);
    entry(
        edit, "TakeBackMenu", u"元に戻す"_s, u"Ctrl+Z"_s, [this] { undo(); }, [this] { return canUndo(); })
        ->setShortcutContext(Qt::ApplicationShortcut); // the camera is moved in the main window
    edit->addSeparator();
    const Ask editable = [this] { return m_sheet.canCopy() && m_sheet.cursor.other < 0; };
    entry(edit, "ViewEditMenu", u"編集"_s, u"Ctrl+E"_s, [this] { editUnderCursor(); }, editable, {}, path);
    entry(edit, "AddMenu", u"追加"_s, u"Ctrl+A"_s, [this] { add(); }, [this] { return m_sheet.canAdd(); });
    edit->addSeparator();
    const auto copy = [this] { m_sheet.copy(m_clipboard); };
    const auto paste = [this] {
        m_sheet.paste(m_clipboard);
        changed();
    };
    // Copy comes first, because remove takes the keys out of the sheet.
    entry(edit, "CutMenu", u"切り取り"_s, u"Ctrl+X"_s, [=] { copy(), remove(); }, removable);
    entry(edit, "CopyMenu", u"ｺﾋﾟｰ"_s, u"Ctrl+C"_s, copy, [this] { return m_sheet.canCopy(); });
    entry(edit, "PasteMenu", u"貼り付け"_s, u"Ctrl+V"_s, paste, [this] { return m_sheet.canPaste(m_clipboard); });
    entry(edit, "DeleteMenu", u"削除"_s, u"Del"_s, remove, removable);
    entry(edit, "ShiftMenu", u"ｼﾌﾄ"_s, u"Ctrl+S"_s, [this] { armShift(); }, [this] { return m_sheet.canMove(); });
    edit->addSeparator();
    // Gets its caption at each showing, as it deletes the motion on one page and the path on the
    // other.
    QAction *all = entry(edit, "DeleteAll", {}, {}, [this] { deleteAll(); });
    m_fields.onShow([=, this] { all->setText(onMotionPage() ? u"動作削除"_s : u"軌跡削除"_s); });
    entry(edit, "ClosePanel", u"設定終了"_s, {}, [this] { close(); });

    QMenu *options = bar->addMenu(u"設定(&S)"_s), *rates = options->addMenu(u"ﾌﾚｰﾑ"_s);
    for (const auto &[name, rate] : {std::pair("FPSMenu(0)", 4), {"FPSMenu(1)", 10}, {"FPSMenu(2)", 20}})
        entry(
            rates, name, u"%1ﾌﾚｰﾑ/秒"_s.arg(rate), {}, [this, rate = rate] { setRate(rate); }, {},
            [this, rate = rate] { return m_sheet.rate == rate; });
    // The stored functions keep a reference to the flag, so pass members of the editor here; a
    // local variable would be gone by the time the menu is used.
    const auto option = [&](const char *name, const QString &caption, bool &on, void (Editor::*then)(), Ask visible) {
        const auto toggle = [&on, then, this] {
            on = !on;
            (this->*then)();
        };
        entry(options, name, caption, {}, toggle, {}, [&on] { return on; }, visible);
    };
    // The last steps differ on purpose. The route needs just a redraw, switching m_sync on has to
    // catch up with the cursor's time, and the sound flag belongs to the content, so it goes
    // through changed() and can be undone.
    option("RouteDisplayMenu", u"軌跡表示"_s, m_routeVisible, &Editor::showSheet, path);
    option("SyncMenu", u"編集中に画面を更新"_s, m_sync, &Editor::cursorMoved, {});
    // Of use just while m_sync is off; otherwise the panes follow the cursor by themselves.
    entry(options, "UpdatePers", u"画面を更新"_s, {}, [this] { showMoment(); }, [this] { return !m_sync; });
    option("SoundMenu", u"効果音あり"_s, m_options.sound, &Editor::changed, motion);
    const auto chooseSounds = [this] {
        if (SoundForm::SoundSet(this, Qmi_GetPartsModelIndex(part()), int(m_sheet.tracks.front().keys.size())))
            changed();
    };
    entry(
        options, "SoundSetMenu", u"効果音設定..."_s, {}, chooseSounds, [this] { return m_options.sound; }, {}, motion);

    // Row 0 of a path holds the views, so more than one track means that it starts at least one
    // part whose motion can be shown.
    const Ask twoPages = [this] { return m_lead >= 0 && (onMotionPage() || m_sheet.tracks.size() > 1); };
    const auto showMotion = [this] {
        // The test for 0 or more keeps out the row of views, whose part is -1. If the path starts
        // parts 12 and 15 and m_lastPart is 40, the motion of 15 is opened.
        const bool listed = std::ranges::count(m_sheet.tracks, m_lastPart, &Track::part) > 0 && m_lastPart >= 0;
        showMotionOfRow(listed ? m_lastPart : m_sheet.tracks.back().part);
    };
    entry(bar, "SetTrace", u"軌跡設定(&T)!"_s, {}, [this] { showPathPage(); }, motion, {}, twoPages);
    entry(bar, "SetMove", u"動作設定(&M)!"_s, {}, showMotion, path, {}, twoPages);
    return bar;
}

QWidget *Editor::makePathRow()
{
    WalkNameCombo = new QComboBox;
    WalkNameCombo->setObjectName(u"WalkNameCombo"_s);
    WalkNameCombo->setEditable(true);
    // Typed text is the new name of the current path, not a new entry. Without a completer it is
    // not filled up to the name of another path either.
    WalkNameCombo->setInsertPolicy(QComboBox::NoInsert);
    WalkNameCombo->setCompleter(nullptr);
    WalkNameCombo->setDuplicatesEnabled(true); // or Enter behind another path's name would go to that one
    WalkNameCombo->setMinimumWidth(260);
    // The item's data is the path's index as stored by loadPath, which need not equal its position
    // in the list.
    connect(WalkNameCombo, &QComboBox::activated, this, [this] { choosePath(WalkNameCombo->currentData().toInt()); });
    // textEdited comes from typing and not from setEditText, so loading a path does not mark it as
    // modified. The name is merely noted here; endStep writes it.
    connect(WalkNameCombo->lineEdit(), &QLineEdit::textEdited, this, [this](const QString &name) {
        m_pathName = name;
        m_modified = true;
    });
    auto *row = new QWidget;
    auto *form = new QFormLayout(row);
    form->setContentsMargins({});
    form->setFieldGrowthPolicy(QFormLayout::FieldsStayAtSizeHint);
    form->addRow(u"軌跡"_s, WalkNameCombo);
    m_fields.onShow([=, this] { row->setVisible(!onMotionPage()); });
    return row;
}

QWidget *Editor::makeMotionFields()
{
    auto *page = new QWidget;
    auto *row = new QHBoxLayout(page);
    row->setContentsMargins({});
    m_fields.onShow([=, this] { page->setVisible(onMotionPage()); });

    // Builds three fields for one vector of the key. The member pointer says which vector, and the
    // type Edit says how its numbers are entered.
    const auto addVector = [&]<class Edit>(const QString &title, Vec3 MotionKey::*vector, const QStringList &captions) {
        QGridLayout *grid = fieldGrid();
        for (int axis = 0; axis < 3; ++axis) {
            // Entering 30 in the third rotation field copies the shown key, replaces that one
            // number and puts the copy at the cursor's time. The other eight numbers stay as they
            // were.
            const auto take = [=, this](double value) {
                MotionKey key = shownKey();
                (key.*vector)[axis] = value;
                m_sheet.put({m_sheet.cursorTime(), key});
                changed();
            };
            NumberEdit *edit = m_fields.number(new Edit, [=, this] { return (shownKey().*vector)[axis]; }, take);
            // The lower limit keeps zero and negative numbers out of the scale; position and
            // rotation may be negative.
            edit->setRange(vector == &MotionKey::scale ? 0.01 : -1e10, 1e10);
            if (vector != &MotionKey::position)
                edit->setDecimals(2);
            m_fields.onShow(
                [=, this] { edit->setEnabled(onMotionPage() && m_sheet.cursor.isCell() && m_sheet.canMove()); });
            addRow(grid, captions[axis], edit);
        }
        row->addWidget(framed(title, grid));
    };
    addVector.operator()<LengthEdit>(u"移動"_s, &MotionKey::position, {u"Ｘ"_s, u"Ｙ"_s, u"Ｚ"_s});
    addVector.operator()<AngleEdit>(u"回転"_s, &MotionKey::rotation, {u"ＲＸ"_s, u"ＲＹ"_s, u"ＲＺ"_s});
    addVector.operator()<NumberEdit>(u"倍率"_s, &MotionKey::scale, {u"幅"_s, u"奥行"_s, u"高さ"_s});

    // A motion that stays at its end runs once, so any other count is forced to 1. Otherwise 0
    // means going on until the next click, and 2 or more is a count. These fields do not pass
    // through the menu's entry, so the preview is stopped here.
    const auto repeat = [this](int times) {
        stopPreview();
        m_options.repetitions = m_options.end == MotionEnd::Stay ? 1 : times;
        changed();
    };
    // The list counts from 0 and MotionEnd from 1, so the order of the captions must match the
    // values of the enumeration.
    QComboBox *type = m_fields.list(
        {u"動作終了後、元に戻る"_s, u"往復動作"_s, u"動作終了後、停止"_s}, [this] { return int(m_options.end) - 1; },
        [=, this](int index) {
            m_options.end = MotionEnd(index + 1);
            // Runs after the new end is set, so that repeat judges by it: changing to Stay with 5
            // repetitions leaves 1.
            repeat(m_options.repetitions);
        });
    // Repetitions of 1, 5 and 0 show the entries 0, 1 and 2. The other way, entry 1 starts with a
    // count of 2, the smallest that is not once.
    QComboBox *loop = m_fields.list(
        {u"１回"_s, u"回数指定"_s, u"再ｸﾘｯｸまで動作続行"_s},
        [this] { return m_options.repetitions == 0 ? 2 : m_options.repetitions > 1; },
        [=](int index) { repeat(std::array{1, 2, 0}[size_t(index)]); });
    // For a single or endless run the field shows 2 as a placeholder and is disabled below.
    NumberEdit *times = m_fields.number(
        new NumberEdit, [this] { return std::max(2, m_options.repetitions); },
        [=](double count) { repeat(int(count)); });
    times->setRange(2, 32767);
    // The order matters, since each field builds on the state just given to the one before. A
    // motion with one key goes nowhere, so all three are disabled then.
    m_fields.onShow([=, this] {
        type->setEnabled(m_sheet.tracks.front().keys.size() > 1);
        loop->setEnabled(type->isEnabled() && m_options.end != MotionEnd::Stay);
        times->setEnabled(loop->isEnabled() && m_options.repetitions > 1);
    });
    QGridLayout *grid = fieldGrid();
    addRow(grid, {}, type);
    addRow(grid, {}, loop);
    addRow(grid, u"繰返し回数"_s, times);
    row->addWidget(framed(u"動き方"_s, grid));
    row->addStretch();
    return page;
}

void Editor::layOut()
{
    m_view = new TrackView(m_sheet);
    auto *buttons = new QVBoxLayout;
    const auto button = [&](const QString &caption, std::function<void()> command) {
        auto *made = new QPushButton(caption);
        made->setAutoDefault(false); // Enter only takes a number or a name
        connect(made, &QPushButton::clicked, this, command);
        buttons->addWidget(made);
        return made;
    };
    auto *page = new QGridLayout(this);
    page->setMenuBar(makeMenus());
    page->addWidget(makePathRow(), 0, 0);
    page->addWidget(m_view, 1, 0);
    page->addWidget(makeMotionFields(), 2, 0);
    page->addLayout(buttons, 0, 1, 3, 1);
    page->setRowStretch(1, 1);
    page->setColumnStretch(0, 1);

    // One button starts and stops; its caption is set at each showing from the state of the timer.
    QPushButton *preview = button({}, [this] { m_playTimer.isActive() ? stopPreview() : startPreview(); });
    QPushButton *other = button(u"パーツ..."_s, [this] { chooseOtherPart(); });
    buttons->addStretch();
    button(u"OK"_s, [this] { accept(); });
    button(u"キャンセル"_s, [this] { reject(); });
    m_fields.onShow([=, this] {
        preview->setText(m_playTimer.isActive() ? u"ストップ"_s : u"プレビュー(&P)"_s);
        // Looks at the first track, which holds the views on a path page and the motion's keys on
        // the other. With a single key there is nothing to play.
        preview->setEnabled(m_sheet.tracks.front().keys.size() > 1);
        other->setVisible(onMotionPage());
    });
    m_view->setFocus();
    resize(900, 270);
}

} // namespace Timeline
