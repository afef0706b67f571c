/*
 * Edits one sheet of keys at a time, either the rows of a walk path or the motion of one part, and
 * writes each change straight into the scene. Input from menus, fields, the camera or a dragged
 * part alters m_sheet or m_options; changed or changedLive then saves the former content in
 * m_past, and writeSheet stores the new one. Around this lies one undo step of the program, opened
 * by beginStep and kept or dropped by endStep. Switching pages passes through leaveMotion, which
 * puts the part back at rest, and ends in forgetPast, since m_past covers just the page shown.
 * m_camera holds the last known camera, so that moves made by the program do not turn into keys.
 */
#include "main/timeline/editor.h"

#include "controls/maylose.h"
#include "engine/scene.h"
#include "engine/shapes.h"
#include "main/core/placement.h"
#include "main/core/viewgesture.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/parts/partslistform.h"
#include "main/timeline/timeline.h"
#include "main/timeline/trackview.h"
#include "main/uistate/turnaround.h"
#include "main/uistate/uictl.h"
#include "main/views/easyform.h"
#include "main/walk/floors.h"
#include "main/walk/linepath.h"
#include "main/walk/paths.h"
#include "main/walk/playback.h"
#include "main/walk/walking.h"

#include <QCloseEvent>
#include <QComboBox>
#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace Timeline
{

std::vector<ViewName> editablePaths()
{
    std::vector<ViewName> paths = Walk::paths();
    // The match is by name, so a path that bears this name is left out whatever its index.
    std::erase_if(paths, [](const ViewName &path) { return path.name == g_TurnAroundPathName; });
    return paths;
}

Editor::Editor(int lead, int part)
    : ToolWindow({"ScheduleForm", lead == NewPath ? u"軌跡作成"_s
                                  : lead >= 0     ? u"軌跡編集"_s
                                                  : u"軌跡・動作設定"_s}),
      m_lead(lead), m_camera(cameraOf())
{
    // onMotionPage and part read tracks.front() without a check, so a track must be there before
    // any control asks them.
    m_sheet.tracks = {Track{}};
    layOut();
    // m_lead may still be NewPath here, which is not -1 and so opens a path step. Qmi_CreateLead
    // comes later and thus falls inside that step.
    beginStep();
    Qmi_StopAction(0);
    Qmi_SwitchActionView(0, false);
    if (lead == NewPath) {
        m_lead = Qmi_CreateLead();
        // The new path starts with the same view at times 0 and 2, which gives it two keys to work
        // with at once.
        writePath(m_lead, {{Track::Views, -1, {{0, currentView()}, {2, currentView()}}}});
        Walk::setPathName(m_lead, u"新規軌跡"_s);
        // Without this, OK on an untouched new path would not keep the step, because endStep keeps
        // it just when something is modified.
        m_modified = true;
    }
    if (m_lead >= 0)
        loadPath();
    else
        showMotionPage(part);

    m_playTimer.setTimerType(Qt::PreciseTimer);
    m_playTimer.callOnTimeout(this, &Editor::previewStep);
    connect(m_view, &TrackView::aboutToMoveCursor, this, [this] {
        stopPreview();
        checkNumbers(this); // what was typed belongs to the key that is left
        m_liveAt.reset();
        showGuidance();
    });
    connect(m_view, &TrackView::cursorMoved, this, &Editor::cursorMoved);
    connect(m_view, &TrackView::keysMoved, this, &Editor::changed);
    // On the label of an existing part's row add() would ask for another part, so the label opens
    // that row's motion even where canAdd() holds.
    connect(m_view, &TrackView::activated, this, [this] {
        const bool partsLabel = m_sheet.cursor.isLabel() && m_sheet.track();
        m_sheet.canAdd() && !partsLabel ? add() : editUnderCursor();
    });
    connect(&events(), &ProgramEvents::viewChanged, this, &Editor::SetViewParamater);
    connect(&events(), &ProgramEvents::placementChanged, this, &Editor::Prt_SetData);
    connect(&events(), &ProgramEvents::sceneChanged, this, &Editor::followScene);
}

// Also called by writeSheet when recording has ended in the meantime. emplace destroys a former
// record before it makes the new one.
void Editor::beginStep()
{
    if (m_lead == -1)
        m_step.emplace(QME_UNDO_ACTION_VIEW, u"動作設定"_s);
    else
        m_step.emplace(QME_UNDO_REGISTER_VIEW, u"軌跡編集"_s);
}

/// The camera stays where the user has looked last, whatever becomes of the keys.
void Editor::endStep(bool keep)
{
    viewGesture().finish();
    // Taken before the step ends and applied after it, so that dropping the step does not throw
    // the panes back to an older view.
    const PaneViews views = PaneViews::now();
    // Without keep the exchange is not reached, which is why m_modified is cleared once more
    // below. With keep but no modification the step is not kept either.
    if (keep && std::exchange(m_modified, false)) {
        // A path with the name of the round path would be replaced by that.
        if (!m_pathName.isEmpty() && m_pathName != g_TurnAroundPathName)
            Walk::setPathName(m_lead, m_pathName);
        m_step->keep();
    }
    m_step.reset();
    m_modified = false;
    views.apply();
}

void Editor::loadPath()
{
    m_pathName = Walk::pathName(m_lead);
    WalkNameCombo->clear();
    for (const ViewName &path : editablePaths())
        WalkNameCombo->addItem(path.name, path.index);
    // The combo box emits activated for the user's choice alone, so filling and selecting here
    // does not come back into choosePath.
    WalkNameCombo->setCurrentIndex(WalkNameCombo->findData(m_lead));
    showPathPage();
}

void Editor::choosePath(int lead)
{
    // Choosing the item has replaced the text in the box by the stored name. A name typed but not
    // yet written is put back from m_pathName.
    if (lead == m_lead)
        return WalkNameCombo->setEditText(m_pathName);
    stopPreview();
    const auto answer =
        !m_modified ? QMessageBox::No
                    : QMessageBox::question(this, u"保存確認"_s, u"軌跡は変更されています。変更を保存しますか？"_s,
                                            QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
    if (answer == QMessageBox::Cancel) {
        WalkNameCombo->setCurrentIndex(WalkNameCombo->findData(m_lead));
        return WalkNameCombo->setEditText(m_pathName);
    }
    // endStep writes m_pathName to m_lead, so both must still belong to the old path. Only then
    // may m_lead change, and the new step must be open before loadPath shows the next path.
    endStep(answer == QMessageBox::Yes);
    m_lead = lead;
    beginStep();
    loadPath();
}

void Editor::showGuidance()
{
    RX_UICTL::ShowStatusHint(onMotionPage() ? u"時間をクリックしてからパーツを動かすと、そこにキーができます"_s
                                            : u"時間をクリックしてから視点を動かすと、そこにキーができます"_s);
}

/// Its key saves everywhere else, so who meant that learns what the next click does.
void Editor::armShift()
{
    m_view->armShift();
    RX_UICTL::ShowStatusMessage(
        u"次にクリックした時間へ、選んだキーとその後のキーが移ります（データはまだ保存していません）"_s);
}

void Editor::showPathPage()
{
    leaveMotion();
    PRT_ALOC::EndAllocation();
    m_sheet.show(readPath(m_lead));
    forgetPast();
    Qmi_SetProjectionMode(CurrentView, 0, PerspectiveView);
    // Read after the switch of projection, so that SetViewParamater does not take that switch for
    // a move by the user.
    m_camera = cameraOf();
    RX_UICTL::ChangeMode(ModePathEdit);
    showGuidance();
    showSheet();
}

/// A door that has no motion of its own only passes the start on to its leaf.
static int movedBy(int part)
{
    const std::vector<int> leaves = Qmi_GetActionRoute(part);
    return leaves.empty() || Qmi_CheckAction(Qmi_GetPartsModelIndex(part)) ? part : leaves.front();
}

void Editor::showMotionPage(int part)
{
    leaveMotion();
    // m_lastPart keeps the part as it was asked for, while the page works on the leaf that moves.
    // closed() and startInstead need the former.
    part = movedBy(m_lastPart = part);
    m_sheet.show({readMotion(part)});
    m_options = readMotionOptions(part);
    forgetPast();
    // leaveMotion has just put a posed part back, so this reads the offset at rest even if the
    // same part is opened again. Every later pose is worked out from it.
    Qmi_GetPartsOffset(part, m_base);
    m_company = Company(std::vector{SceneObject::Part(part)});
    m_walls.emplace(std::vector{SceneObject::Part(part)});
    RX_UICTL::ChangeMode(ModePartDialog);
    PRT_ALOC::SelectPart(part);
    showGuidance();
    showSheet();
}

void Editor::showMotionOfRow(int part)
{
    // Must be gathered before showMotionPage replaces the sheet. With starts at 1, 3 and 5 and
    // just the second selected, the list becomes {3}; with the cursor elsewhere it stays empty,
    // which startInstead reads as all starts.
    m_shownStarts.clear();
    if (m_sheet.track() && m_sheet.track()->part == part && !m_sheet.cursor.isLabel())
        for (int key = m_sheet.selected().first; key < m_sheet.selected().end; ++key)
            m_shownStarts.push_back(m_sheet.track()->keys[size_t(key)].time);
    showMotionPage(part);
}

/// With what stands on it.
void Editor::pose(const Placement &placement) const
{
    if (Qmi_SetPartsOffset(part(), placement) >= 0)
        m_company.follow();
}

/// The part stands where its motion begins, and not as at the cursor's time.
void Editor::putAtRest() const
{
    // m_walls has a value just while a motion is shown, so it serves as the mark that m_base is
    // valid. A part that no longer exists is left alone.
    if (!m_walls || Qmi_CheckPartsIndex(part()) != 0)
        return;
    pose(m_base);
    WallOpenings(*m_walls).settle(WallOpenings::Exact); // a door that was dragged has taken its opening along
}

// Call this before the sheet is replaced: part() and m_base must still describe the part that is
// to go back. A second call finds m_walls empty and moves nothing.
void Editor::leaveMotion()
{
    stopPreview();
    Qmi_StopAction(0);
    putAtRest();
    m_walls.reset();
}

/// Another window has changed the scene, and may have taken away what is being edited.
void Editor::followScene()
{
    stopPreview();
    const bool partGone = onMotionPage() && Qmi_CheckPartsIndex(part()) != 0;
    m_modified = true; // that change lies in this window's step, and must not go with it unasked
    // With a path, the window closes when the path has no points left; without one, when its part
    // is gone. A part missing while a path exists merely leads back to the path page.
    if (m_lead >= 0 ? Qmi_GetLeadPointNum(m_lead) <= 0 : partGone)
        return accept();
    if (partGone)
        return showPathPage();
    if (onMotionPage())
        m_company = Company(std::vector{SceneObject::Part(part())});
    m_sheet.tracks = onMotionPage() ? std::vector{readMotion(part())} : readPath(m_lead);
    if (m_sheet.cursor.row >= std::ssize(m_sheet.tracks))
        m_sheet.cursor = {};
    // An undo to an older entry would write back the state from before the other window's change,
    // so the entries go.
    forgetPast();
    showSheet();
}

// While a preview runs, Escape ends just the preview; the next Escape reaches the window.
void Editor::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape && m_playTimer.isActive())
        stopPreview();
    else
        ToolWindow::keyPressEvent(event);
}

void Editor::closing(bool accepted)
{
    if (auto *viewForm = shown<Viw_EasyForm>()) {
        // Disconnected first, because the handler of finished would reload the path and show this
        // window again while it is closing.
        viewForm->disconnect(this);
        viewForm->reject();
    }
    // The part must be back at rest before the step ends, or its pose at the cursor's time would
    // be kept as its place in the scene.
    leaveMotion();
    endStep(accepted);
}

void Editor::closed(bool)
{
    Qmi_SwitchActionView(0, !Walk::isWalking());
    std::vector<SceneObject> selected = m_lead < 0 ? PRT_ALOC::Selected() : std::vector<SceneObject>();
    std::ranges::replace(selected, SceneObject::Part(part()), SceneObject::Part(m_lastPart)); // the door, not its leaf
    if (Walk::isWalking())
        Walk::WalkThrough_Click(false);
    else
        RX_UICTL::BackToTool();
    PRT_ALOC::Select(selected);
    Walk::ReplaceCombBox(m_lead >= 0 ? m_lead : Walk::currentPath());
    emit events().sceneChanged();
    RX_MAIN::RedrawAllPanes();
}

MotionKey Editor::shownKey() const
{
    if (!onMotionPage())
        return {};
    const std::vector<Key> &keys = m_sheet.tracks.front().keys;
    // With three keys and the cursor behind the last, first is 3 and is held to 2. This relies on
    // a motion having at least one key.
    return std::get<MotionKey>(keys[std::min(size_t(m_sheet.selected().first), keys.size() - 1)].value);
}

void Editor::changed()
{
    m_liveAt.reset();
    // m_written is still the content from before the edit. An edit that leaves everything equal
    // makes no entry, but the sheet is written all the same.
    if (content() != m_written)
        m_past.push_back(m_written);
    writeSheet();
}

void Editor::changedLive()
{
    // A drag sends many moves. The first one at a cursor time saves the former content and the
    // rest just write, so one undo takes back the whole drag. changed, undo and moving the cursor
    // reset m_liveAt and so start a new entry.
    if (m_liveAt != m_sheet.cursorTime())
        m_past.push_back(m_written);
    m_liveAt = m_sheet.cursorTime();
    writeSheet();
}

void Editor::writeSheet()
{
    if (!g_UndoInfo.IsRecording()) // an undo from elsewhere has ended it
        beginStep();
    m_modified = true;
    // Overwrites the content an undo would return to, so callers push m_written to m_past
    // beforehand.
    m_written = content();
    if (onMotionPage())
        writeMotion(m_sheet.tracks.front(), m_options);
    else
        writePath(m_lead, m_sheet.tracks);
    cursorMoved();
}

void Editor::undo()
{
    m_liveAt.reset();
    // A copy, since pop_back destroys the entry. m_past must not be empty; the menu entry asks
    // canUndo() before it comes here. The content left behind is not stored, so there is no way
    // forward again.
    const Content former = m_past.back();
    m_past.pop_back();
    m_sheet.tracks = former.tracks;
    m_options = former.options;
    if (m_sheet.cursor.row >= std::ssize(m_sheet.tracks))
        m_sheet.cursor = {};
    writeSheet();
}

// Call it after both m_sheet and m_options hold the new page, because their content is taken as
// what the scene has.
void Editor::forgetPast()
{
    m_past.clear();
    m_written = content();
    m_liveAt.reset();
}

void Editor::showSheet()
{
    Qmi_SetCurrentLead(m_routeVisible ? m_lead : -1);
    m_fields.show();
    m_view->refresh();
    RX_MAIN::RedrawAllPanes();
}

void Editor::cursorMoved()
{
    // Remembered so that the menu can open the motion of the row visited last, even after the
    // cursor has gone elsewhere.
    if (m_sheet.track() && m_sheet.track()->kind == Track::Starts)
        m_lastPart = m_sheet.track()->part;
    if (m_sync)
        showMoment();
    showSheet();
}

/// The panes show the cursor's time; on a key, that key, although it may lie later in its cell.
void Editor::showMoment()
{
    if (!m_sheet.cursor.isCell())
        return;
    const Sheet::Span keys = m_sheet.selected();
    const double time = keys.isEmpty() ? m_sheet.cursorTime() : m_sheet.track()->keys[size_t(keys.first)].time;
    if (onMotionPage()) {
        MotionKey key;
        Qmi_GetActionOffsetByTime(Qmi_GetPartsModelIndex(part()), time, key);
        Qmi_StopAction(part());
        // The pose is built from the unchanged m_base each time, so going back and forth adds up
        // no error.
        pose(ToPartsOffset(m_base, key, Qmi_GetParentPartsIndex(part())));
    } else if (Walk::applyPathTime(m_lead, time, true)) {
        // Noted at once, so that this move along the path is not taken for the user's and written
        // back as a key.
        m_camera = cameraOf();
        Walk::Ply_SelectFloorByHeight(m_camera.view.eye.z);
        showViewChange();
    }
    RX_MAIN::RedrawAllPanes();
}

/// The user has moved the camera: it becomes the key under the cursor.
void Editor::SetViewParamater()
{
    // exchange stores the present camera and returns the former one; if they are equal, nothing
    // has moved. In another mode or during a preview the test stops earlier and m_camera stays as
    // it was.
    if (g_MainMode != ModePathEdit || m_playTimer.isActive() || std::exchange(m_camera, cameraOf()) == cameraOf())
        return;
    if (m_sheet.cursor.row != 0 || !m_sheet.cursor.isCell())
        return;
    // changedLive ends in cursorMoved, which with m_sync would call showMoment and set the camera
    // the user is just moving. The old value returns at the end of the scope.
    const QScopedValueRollback shownAlready(m_sync, false);
    m_sheet.put({m_sheet.cursorTime(), currentView()});
    changedLive();
}

/// The user has moved the part: likewise, but for the first key, which is the part at rest.
void Editor::Prt_SetData()
{
    if (!onMotionPage())
        return;
    if (!m_sheet.cursor.isCell() || m_sheet.cursor.column == 0)
        return;
    const QScopedValueRollback shownAlready(m_sync, false);
    // Turns the part's present placement into a key relative to m_base, the counterpart of
    // ToPartsOffset in showMoment.
    m_sheet.put(
        {m_sheet.cursorTime(), keyOf(m_base, SceneObject::Part(part()).placement(), Qmi_GetParentPartsIndex(part()))});
    changedLive();
}

void Editor::add()
{
    const double time = m_sheet.cursorTime();
    if (onMotionPage()) {
        // The new key copies the next key, or the last one, and does not interpolate. A new view,
        // by contrast, is read from the path at that time.
        m_sheet.put({time, shownKey()});
    } else if (View view; m_sheet.cursor.row == 0) {
        Qmi_GetViewByTime(m_lead, time, view);
        m_sheet.put({time, view});
    } else {
        if (!m_sheet.track() || m_sheet.cursor.isLabel()) {
            const int chosen = PartsListForm::selectPartsIndexWithoutRoot(this);
            if (chosen <= 0)
                return;
            m_sheet.goToRowOf(chosen);
        }
        // A label has no time, so there the part gets no start key yet.
        if (m_sheet.cursor.isCell())
            m_sheet.put({time, m_sheet.track()->part});
    }
    changed();
}

void Editor::editUnderCursor()
{
    if (onMotionPage() || !m_sheet.canCopy() || m_sheet.cursor.other >= 0)
        return;
    if (m_sheet.cursor.row > 0)
        return showMotionOfRow(m_sheet.track()->part);
    // Called directly, so the panes show the key even when m_sync is off.
    showMoment();
    hide();
    connect(Viw_EasyForm::ShowForm(m_lead, m_sheet.selected().first), &QDialog::finished, this, [this](int result) {
        m_modified = m_modified || result == Accepted;
        m_camera = cameraOf();
        m_sheet.tracks = readPath(m_lead);
        // The form has changed the path without passing through changed(), so the entry for undo
        // is made here, after the sheet has been read anew.
        if (content() != m_written)
            m_past.push_back(std::exchange(m_written, content()));
        showSheet();
        show();
        activateWindow();
    });
}

void Editor::deleteAll()
{
    const QString question = !onMotionPage() ? u"軌跡を削除して編集作業を終わります。よろしいですか？"_s
                             : m_lead < 0    ? u"動作を削除して編集作業を終わります。よろしいですか？"_s
                                             : u"動作を削除します。よろしいですか？"_s;
    if (!mayLose(this, u"削除確認"_s, question))
        return;
    // Set before accept(), so that endStep keeps the deletion.
    m_modified = true;
    if (onMotionPage())
        Qmi_DeleteAction(Qmi_GetPartsModelIndex(part()));
    else
        Qmi_DeleteLead(m_lead);
    if (onMotionPage() && m_lead >= 0)
        showPathPage();
    else
        accept();
}

void Editor::setRate(int rate)
{
    const bool overlaps = m_sheet.overlapsAt(rate);
    if (overlaps && !mayLose(this, u"削除確認"_s, u"キーが重なって表示されています。重なったキーを削除しますか？"_s))
        return;
    m_sheet.setRate(rate);
    // The content changes just when overlapping keys are dropped. Otherwise a redraw is enough and
    // no undo entry arises.
    overlaps ? changed() : showSheet();
    m_view->centreCursor();
}

void Editor::chooseOtherPart()
{
    const int chosen = PartsListForm::selectPartsIndexWithoutRoot(this);
    if (chosen <= 0)
        return;
    // Has to come first: it needs m_lastPart of the motion still shown, which showMotionPage
    // overwrites.
    if (m_lead >= 0)
        startInstead(chosen);
    showMotionPage(chosen);
}

/// The path starts this part where it started the one whose motion is shown.
void Editor::startInstead(int part)
{
    const int former = std::exchange(m_lastPart, part);
    // A sheet of its own, read from the scene, because m_sheet holds the motion at this moment.
    Sheet path;
    path.show(readPath(m_lead));
    const auto row = std::ranges::find(path.tracks, former, &Track::part);
    // The row of views has part -1, so a negative former would find that row; it is ruled out
    // here.
    if (row == path.tracks.end() || former < 0 || part == former)
        return;
    std::vector<Key> moved;
    // Collects while it erases. With starts at 1, 4 and 7 and m_shownStarts {4}, just the one at 4
    // goes over to the new part; 1 and 7 stay.
    std::erase_if(row->keys, [&](const Key &start) {
        const bool meant = m_shownStarts.empty() || std::ranges::count(m_shownStarts, start.time);
        if (meant)
            moved.push_back({start.time, part});
        return meant;
    });
    if (row->keys.empty())
        path.tracks.erase(row);
    // From here on row must not be used, as the vector of tracks may have changed under it.
    path.goToRowOf(part);
    for (const Key &start : moved)
        path.put(start);
    writePath(m_lead, path.tracks);
    m_modified = true;
}

namespace
{

void openEditor(int lead, int part)
{
    if (!ToolWindow::shown<Editor>()) {
        Viw_LinePath::EndLinePath();
        Walk::Ply_ResetPlayState();
        // A view gesture under way is finished before the constructor opens its undo step.
        viewGesture().finish();
    }
    ToolWindow::open<Editor>(lead, part);
}

const AreaCommands commands([](Actions &actions, MainWindow &) {
    actions.on("ModelActionMenu", ScheduleForm::ActionSet);
    actions.on("LeadMenu(1)", ScheduleForm::createNewPath);
    actions.on("LeadMenu(2)", [] { ScheduleForm::editLinePath(Walk::currentPath()); });
});

} // namespace
} // namespace Timeline

void ScheduleForm::ActionSet()
{
    if (EditSelection.SelectedParts > 0)
        Timeline::openEditor(-1, EditSelection.SelectedParts);
}

void ScheduleForm::createNewPath() { Timeline::openEditor(Timeline::Editor::NewPath, -1); }

void ScheduleForm::editLinePath(int lead)
{
    const std::vector<ViewName> paths = Timeline::editablePaths();
    // A path that is not in the list gives the list's size as position, which editTargetPath turns
    // into the first path.
    editTargetPath(int(std::ranges::find(paths, lead, &ViewName::index) - paths.begin()));
}

void ScheduleForm::editTargetPath(int position)
{
    // With three paths, position 3 is out of range and opens the first; a negative one becomes
    // huge as size_t and does the same. With no paths nothing opens.
    if (const std::vector<ViewName> paths = Timeline::editablePaths(); !paths.empty())
        Timeline::openEditor(paths[size_t(position) < paths.size() ? size_t(position) : 0].index, -1);
}
