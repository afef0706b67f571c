/*
 * Carries a tool window from its first showing to its end. The constructor registers it and opens
 * its undo record; coming forward enters its mode and places it once. The buttons and the
 * program's closing signal both lead to one ending, which settles the record before the former
 * mode returns.
 */
#include "main/core/toolwindow.h"

#include "main/core/placement.h"
#include "main/core/toolwindowplace.h"
#include "main/foundation/events.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/panearea.h"
#include "main/uistate/uictl.h"

QList<ToolWindow *> &ToolWindow::all()
{
    static QList<ToolWindow *> windows;
    return windows;
}

void ToolWindow::closeEditors() { emit events().closeToolWindows(true); }

ToolWindow::ToolWindow(const Setup &setup) : FieldDialog(MainWindow::instance()), m_mode(setup.mode)
{
    setObjectName(QString::fromLatin1(setup.name));
    setWindowTitle(setup.title);
    setAttribute(Qt::WA_DeleteOnClose);
    if (setup.type != QME_UNDO_NONE)
        m_record.emplace(setup.type, setup.step, setup.step + u':' + objectName());
    all().append(this);
    connect(&events(), &ProgramEvents::closeToolWindows, this, [this](bool editorsOnly) {
        // Goes past mayAccept(): a window that holds work ends as accepted, another as cancelled.
        if (m_mode || !editorsOnly)
            end(holdsWork()); // nobody has been asked
    });
}

ToolWindow::~ToolWindow() { all().removeOne(this); }

void ToolWindow::comeForward()
{
    // Done here and not in the constructor, where an overridden place() would not be reached yet
    // and the content would have no size.
    if (!std::exchange(m_placed, true)) {
        if (m_mode)
            RX_UICTL::ChangeMode(*m_mode);
        if (!testAttribute(Qt::WA_Resized))
            adjustSize();
        // One that grows only when it shows is put by its inside, not by its frame, and wanders.
        resize(size().expandedTo(minimumSizeHint()));
        place();
    }
    show();
    raise();
    activateWindow();
}

void ToolWindow::place() { restorePlace(*this, *parentWidget()); }

void ToolWindow::placeOffSelection()
{
    // Named with its class, so that an override of place() may call this method without calling
    // itself.
    ToolWindow::place();
    const PaneView *plan = MainWindow::instance()->panes().pane(PaneTop);
    const std::vector<SceneObject> selected = PRT_ALOC::Selected();
    if (!plan->isVisible() || selected.empty())
        return;
    const Box3 box = selected[0].viewBox();
    QPointF from, to;
    Qmi_GetPosInWindow(PaneTop, box.min, from.rx(), from.ry());
    Qmi_GetPosInWindow(PaneTop, box.max, to.rx(), to.ry());
    // Screen y grows downwards, so the corners need normalizing: (100, 300) and (200, 250) become
    // 60 to 240 by 210 to 340 with the margin, cut to the visible plan.
    const QRect object = (QRectF(from, to).normalized().adjusted(-40, -40, 40, 40) & plan->rect()).toRect();
    const QWidget &besideManual = *MainWindow::instance()->centralWidget();
    const QRect room(besideManual.mapToGlobal(QPoint()), besideManual.size());
    move(leastCovering({pos(), size()}, object.translated(plan->mapToGlobal(QPoint())), room));
}

bool ToolWindow::mayAccept() { return checkNumbers(this); }

void ToolWindow::closed(bool)
{
    // If another mode has been entered meanwhile, that one stays.
    if (m_mode && g_MainMode == *m_mode)
        RX_UICTL::ChangeMode(m_formerMode);
}

void ToolWindow::done(int result)
{
    // A window that is already ending has left the list, so a second call does nothing.
    if (all().contains(this) && (result != Accepted || mayAccept()))
        end(result == Accepted);
}

void ToolWindow::end(bool accepted)
{
    // Leaving the list first stops repeated endings and tells m_work that there is no more work
    // here. What closing() changes still belongs to the step, so it runs before keep().
    all().removeOne(this);
    events().disconnect(this);
    for (NumberEdit *field : findChildren<NumberEdit *>())
        field->blockSignals(true); // one that loses the focus now must not write behind the end of the step
    keepPlace(*this, *parentWidget());
    closing(accepted);
    if (m_record && accepted)
        m_record->keep();
    m_record.reset();
    QDialog::done(accepted ? Accepted : Rejected);
    RX_UICTL::ShowStatusMessage({});
    closed(accepted);
}
