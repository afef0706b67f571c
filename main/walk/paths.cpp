#include "main/walk/paths.h"

#include "engine/motion.h"
#include "main/core/changes.h"
#include "main/core/undoinfo.h"
#include "main/foundation/events.h"
#include "main/foundation/state.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/turnaround.h"
#include "main/uistate/uictl.h"
#include "main/views/smalldialog.h"
#include "main/walk/linepath.h"
#include "main/walk/playback.h"
#include "main/walk/recording.h"
#include "main/walk/walkevents.h"
#include "main/walk/walking.h"

#include <QListWidget>

using namespace Qt::StringLiterals;

namespace Walk
{
namespace
{

int current = -1;

void showLine(int lead)
{
    Qmi_SetCurrentLead(lead);
    RX_MAIN::RedrawPanesNoPers();
}

const AreaCommands commands([](Actions &actions, MainWindow &window) {
    current = -1;
    actions.on("LeadMenu(3)", [&window] { Viw_RemoveForm::RemoveWalk(&window); });
    QObject::connect(&events(), &ProgramEvents::sceneInitialized, &window, [] { current = -1; });
    QObject::connect(&events(), &ProgramEvents::sceneChanged, &window, [] {
        if (g_MainMode == ModeWalkThrough)
            RefreshCombBox();
    });
});

} // namespace

std::vector<ViewName> paths()
{
    std::vector<ViewName> all = Qmi_GetViewNames(ViewPaths);
    std::erase_if(all, [](const ViewName &path) { return path.index == g_RecordLead; });
    return all;
}

QString pathName(int lead)
{
    View first;
    Qmi_GetView(lead, 0, first);
    return first.name;
}

void setPathName(int lead, const QString &name)
{
    if (View first; Qmi_GetView(lead, 0, first) >= 0) {
        first.name = name;
        Qmi_SetView(lead, 0, first);
    }
}

QString newPathName()
{
    const std::vector<ViewName> all = paths();
    int number = 1;
    const auto name = [&number] { return u"軌跡%1"_s.arg(number, 2, 10, QChar(u'0')); };
    while (std::ranges::count(all, name(), &ViewName::name))
        ++number;
    return name();
}

double pathTime(int lead)
{
    double total = 0;
    Qmi_GetPathTime(lead, total);
    return total;
}

int currentPath() { return current; }

void SetPlayWalkIndex(int lead)
{
    Ply_ResetPlayState();
    ReplaceCombBox(lead);
    if (g_MainMode == ModeWalkThrough && !g_WalkRecording) {
        keepStepBackView();
        seekPath(0);
    }
}

void ReplaceCombBox(int lead)
{
    const std::vector<ViewName> all = paths();
    if (!std::ranges::count(all, lead, &ViewName::index))
        lead = all.empty() ? -1 : all.front().index;
    if (std::exchange(current, lead) != lead)
        rewindPath();
    showLine(g_WalkRecording ? g_RecordLead : isWalking() ? current : -1);
    RX_UICTL::UpdateMenus();
    emit walkEvents().pathsChanged();
}

void RefreshCombBox() { ReplaceCombBox(current); }

int renewRoundPath()
{
    const NoChange bookkeeping;
    const bool wasCurrent = current >= 0 && current == RX_UICTL::FindTurnAroundPath();
    RX_UICTL::DeleteTurnAroundPath();
    const int lead = RX_UICTL::BuildTurnAroundPath();
    ReplaceCombBox(wasCurrent ? lead : current);
    return lead;
}

} // namespace Walk

void Viw_RemoveForm::RemoveWalk(QWidget *owner)
{
    Viw_LinePath::EndLinePath();
    std::vector<ViewName> paths = Walk::paths();
    std::erase_if(paths, [](const ViewName &path) { return path.name == g_TurnAroundPathName; });
    auto *list = new QListWidget;
    for (const ViewName &path : paths)
        list->addItem(path.name);
    SmallDialog dialog(owner, u"軌跡削除"_s, {list}, u"削除"_s, u"閉じる"_s);
    dialog.leaveByEnter();
    dialog.resize(300, 340);
    if (const PaneView *pane = MainWindow::instance()->panes().pane(PanePerspective); pane->isVisible())
        dialog.move(pane->mapToGlobal(pane->rect().center()) - dialog.rect().center()); // the plan shows the line
    dialog.ok->setEnabled(!paths.empty());
    QObject::connect(list, &QListWidget::currentRowChanged, &dialog,
                     [&](int row) { Walk::showLine(row >= 0 ? paths[size_t(row)].index : -1); });
    const auto shown = std::ranges::find(paths, Walk::currentPath(), &ViewName::index);
    list->setCurrentRow(shown != paths.end() ? int(shown - paths.begin()) : 0);
    if (dialog.exec() == QDialog::Accepted && list->currentRow() >= 0) {
        const ViewName &path = paths[size_t(list->currentRow())];
        UndoRecord record(QME_UNDO_DELETE, u"軌跡削除"_s);
        Qmi_DeleteLead(path.index);
        record.keep();
        emit events().sceneChanged();
        const QString when = Walk::isWalking() ? u"ウォークスルーを終えると、"_s : QString();
        RX_UICTL::ShowStatusMessage(u"「%1」を削除しました。%2編集の［元に戻す］で戻せます"_s.arg(path.name, when));
    }
    Walk::RefreshCombBox();
}
