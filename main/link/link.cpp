/*
 * Links this program with its partners: it queues their commands, sends its own and keeps track of
 * who runs and who is in front. receive() only queues; work(), driven by a timer, takes one
 * arrival at a time, and take() hands it to the conversation that waits in await() or to
 * CmdProcess(). Outgoing messages share one sender: begin() starts a message, blocks may be added,
 * and post() or ask() must send it before the next begin(). takeFront() and giveFront() switch the
 * window and the flags that isFree() reads.
 */
#include "main/link/link.h"

#include "engine/session.h"
#include "main/commands/recentfiles.h"
#include "main/core/commandform.h"
#include "main/foundation/events.h"
#include "main/foundation/settings.h"
#include "main/foundation/startlog.h"
#include "main/link/dispatcher.h"
#include "main/link/linkmenus.h"
#include "main/link/waitform.h"
#include "main/link/windowstate.h"
#include "main/mainwindow/mainwindow.h"
#include "main/mainwindow/windowplace.h"
#include "main/uistate/layers.h"
#include "platform/folders.h"
#include "platform/log.h"
#include "platform/messages.h"

#include <QApplication>
#include <QMessageBox>
#include <QScreen>

using namespace Qt::StringLiterals;

namespace
{
// Set by the constructor and cleared by the destructor, so instance() gives null outside that
// time.
Link *theLink = nullptr;

/// The show states of a window's place.
enum { ShowNormal = 1, ShowMaximized = 3 };

QString hasEnded(int partner)
{
    return (partner == LinkMenu ? u"作業メニュー"_s : u"間取り編集プログラム"_s) + u"が終了しました。"_s;
}
} // namespace

// One conversation in progress. It lives on the stack of await(), and m_wait points to it only
// while its form waits. An empty `answer` with neither `fault` nor `gone` means that time ran out,
// the window ended or another command interrupted.
struct Link::Wait {
    int partner;
    WaitForm form;
    std::optional<Arrival> answer;
    QString fault;
    bool gone = false;
};

// Keeps isFree() false, so no other command or task starts meanwhile, and sets the message that
// ErrorProc() passes on.
Link::Operation::Operation(Link &link, const QString &failure)
    : m_busy(link.m_busy, true), m_failure(link.m_ErrMessage, failure)
{
}

Link *Link::instance() { return theLink; }

// With Start::Direct no partners are looked for. With Start::Hidden the window counts as behind
// from the beginning.
Link::Link(MainWindow &window, const ProgramEnds &ends, Start start)
    : QObject(&window), window(window), ends(ends), m_direct(start == Start::Direct),
      m_ComSender([this](const QString &fault) { m_sendFault = fault; })
{
    theLink = this;
    g_WizardOrWorkMenuActive = m_behind = start == Start::Hidden;
    m_tryAgain.setSingleShot(true);
    m_tryAgain.callOnTimeout(this, &Link::work);
    m_lookAgain.callOnTimeout(this, &Link::followPartners);
    connect(&m_ComRecive, &DataReceiver::OnDataArrived, this, [this](int, const QByteArray &s) { receive(s); });
    // Ending the form lets a waiting await() return instead of holding up the end of the program.
    connect(&window, &MainWindow::ended, this, [this] {
        m_ComRecive.Terminate();
        if (m_wait)
            m_wait->form.end();
    });
    connectLinkMenus(*this);

    if (Settings::Logging.value())
        m_ComRecive.BeginLogging(userDataFolder() + u"/ReceiveLog.txt"_s, 0);
    const QString name = suiteProperty(LinkDesigner);
    // A failure is only logged; the program goes on without being reachable.
    if (!m_ComRecive.Initialize(name, SuiteTitle.toString(), {{name, 1}}))
        qWarning("The suite's programs cannot reach this one");
    if (!m_direct) {
        m_comings.addPath(runtimeFolder());
        connect(&m_comings, &QFileSystemWatcher::directoryChanged, this, &Link::followPartners);
        followPartners();
    }
}

Link::~Link()
{
    theLink = nullptr;
    forgetPartners();
}

// --- Who runs

int Link::runningPartners() const
{
    // A set of bits, one for each partner. A published identity alone does not count: its line
    // must also be open, as a crashed program may have left its file behind.
    int running = 0;
    if (!m_direct)
        for (const ReceiverIdentity &program : ReceiverIdentity::published())
            for (const int partner : {LinkMenu, LinkFloorPlan})
                if (program.properties.value(suiteProperty(partner)) == 1 && MessageLine(program.socketName()).isOpen())
                    running |= partner;
    return running;
}

void Link::followPartners()
{
    if (window.hasEnded())
        return;
    // Say both bits were set, 11, and now only 01 is: `gone` is 11 & 10 = 10, the partner that has
    // just ended.
    const int former = std::exchange(m_partners, runningPartners()), gone = former & ~m_partners;
    if (m_partners == 0)
        m_lookAgain.stop();
    else if (!m_lookAgain.isActive())
        m_lookAgain.start(500); // one that crashes leaves its file behind
    if (m_partners != former)
        showPartners(*this, m_partners);
    if (m_partners == 0)
        m_state.setActive(false);
    // A program that has ended sends no late verdicts. With the count left standing, the first
    // verdict of its successor would be thrown away.
    if (gone & LinkFloorPlan)
        m_staleVerdicts = 0;
    // Put off until the link is free, so the state is checked anew then. Nothing happens if this
    // window is in front or the program that holds the front still runs; when none is noted, any
    // running partner will do.
    if (gone)
        later([this, gone] {
            if (!m_behind || (m_front ? runs(m_front) : runningPartners() != 0))
                return;
            takeFront();
            QMessageBox::warning(&window, u"エラー"_s,
                                 hasEnded(gone) + u"\n作業中のデータは、そのまま残っています。"_s);
        });
}

// --- Taking commands

void Link::receive(const QByteArray &stream)
{
    // Nothing is carried out here, as this may be called from within a dialog or a wait. The
    // arrival is queued and the timer calls work().
    DataAnalyzer blocks;
    blocks.SetData(stream);
    const std::optional<BlockHeader> header = blocks.FindFirstHeader();
    if (!header || header->type != BlockCommand) {
        const QString fault = u"ComRecive_OnDataArrived 無効なコマンドを受信しました。結果：%1 受信タイプ：%2"_s;
        const QString text = fault.arg(header ? 1 : 0).arg(header ? header->type : 0);
        // The first bad block is reported to the user, later ones go only to the log.
        if (std::exchange(m_toldBadBlock, true)) // whoever sends one may send many
            RX_MAIN::WriteLog(text);
        else
            later([this, text] { ErrorProc(text); });
    } else if (const std::optional<DataCommand> head = blocks.FindNextDataCommand()) {
        m_arrived.emplace_back(*head, blocks);
        m_tryAgain.start(0);
    }
}

// Tasks run from work() when the link is free and no command is queued.
void Link::later(std::function<void()> task)
{
    m_tasks.push_back(std::move(task));
    m_tryAgain.start(0);
}

bool Link::isFree() const
{
    if (window.isVisible() && QGuiApplication::mouseButtons() != Qt::NoButton) // whatever is being dragged
        return false;
    // Behind, the wizard flag is ignored, because giveFront() sets it itself and commands could
    // otherwise never be taken there.
    return !m_busy && !g_LinkBusy && !QApplication::activeModalWidget() && !QApplication::activePopupWidget() &&
           (m_behind || !g_WizardOrWorkMenuActive);
}

// Commands go before tasks. While a conversation waits, arrivals are taken only until its form is
// over, so what follows the answer stays queued.
void Link::work()
{
    while (!window.hasEnded() && !(m_arrived.empty() && m_tasks.empty())) {
        const bool arrived = !m_arrived.empty();
        // The end does not wait for a dialog, only for a file that is being written.
        const bool mayTake = arrived && (m_wait ? !m_wait->form.isOver()
                                                : isFree() || (m_arrived.front().command == ZVCC_QUIT && !g_LinkBusy));
        // Started before anything is taken, because take() and the task may wait in an event loop
        // of their own, which needs this timer. It is also what tries again after the return
        // below.
        m_tryAgain.start(50); // also for what comes while this one waits
        if (mayTake) {
            Arrival arrival = std::move(m_arrived.front());
            m_arrived.pop_front();
            take(std::move(arrival));
        } else if (!arrived && isFree()) {
            // Moved out and removed before it runs, since it may itself change the queue.
            const std::function<void()> task = std::move(m_tasks.front());
            m_tasks.pop_front();
            const Operation operation(*this, {});
            task();
        } else {
            return;
        }
    }
}

QString Link::refusal(int command) const
{
    return u"ComRecive_OnDataArrived 予定外のコマンドを受信しました。待ちコマンド：%1 コマンド：%2"_s
        .arg(m_state.awaited())
        .arg(command);
}

void Link::take(Arrival arrival)
{
    // If one question about the interior has timed out, the count is 1: the next verdict is
    // treated as late and lowers it to 0, and the one after that is judged normally.
    const bool stale = arrival.command == ZVCC_TELLINTERIOR && m_staleVerdicts > 0;
    m_staleVerdicts -= stale;
    const LinkState::Verdict verdict = stale ? LinkState::Late : m_state.judge(arrival.command);
    if (verdict == LinkState::Late) {
        // The sender of a late command still gets an answer, so that it does not wait.
        // ZVCC_FINISHED gets none, or the programs would go on answering each other.
        if (arrival.command != ZVCC_FINISHED)
            finish(arrival.sender);
    } else if (m_wait) {
        // Each of the three cases ends the wait. An interrupting command goes back to the head of
        // the queue and is carried out once the conversation is over.
        if (verdict == LinkState::Answer)
            m_wait->answer = std::move(arrival);
        else if (verdict == LinkState::Interrupt)
            m_arrived.push_front(std::move(arrival));
        else
            m_wait->fault = refusal(arrival.command);
        m_wait->form.end();
    } else {
        const Operation operation(*this, {});
        if (verdict == LinkState::Refuse)
            return ErrorProc(refusal(arrival.command));
        RX_MAIN::WriteLog(u"CmdProcess 開始"_s);
        followPartners();
        CommandForm::CmdProcess(*this, arrival);
        RX_MAIN::WriteLog(u"CmdProcess 終了"_s);
    }
}

// --- Asking

CommandSender &Link::begin(int command, int result)
{
    // Whatever was prepared and not sent is dropped. The code is kept for post() and
    // askFinished().
    m_ComSender.stream().ClearSendData();
    m_ComSender.MakeCommand(m_outgoing = command, result);
    return m_ComSender;
}

// On false, an empty m_sendFault means that the partner is not running, otherwise the fault has
// been reported; ask() relies on this difference. The sender's callback fills it in during
// PostCommand().
bool Link::post(int target)
{
    m_sendFault.clear();
    if (!runs(target))
        return false;
    if (m_ComSender.PostCommand(target, m_outgoing))
        return true;
    QThread::msleep(100); // one that is just ending still seems to listen
    if (runs(target))
        ErrorProc(m_sendFault);
    else
        m_sendFault.clear();
    return false;
}

// The window comes back first, if nobody else holds the front, because ErrorProc() only logs while
// it is hidden.
void Link::tellEnded(int partner)
{
    if (m_behind && (m_front == partner || !runs(m_front)))
        takeFront();
    ErrorProc(hasEnded(partner));
}

// Uses the shared sender, so it must not come between begin() and post() of another message.
void Link::finish(int target, int result)
{
    begin(ZVCC_FINISHED, result);
    post(target);
}

std::optional<Arrival> Link::ask(int target, int wait, int milliseconds)
{
    if (post(target))
        return await(target, wait, milliseconds);
    if (m_sendFault.isEmpty())
        tellEnded(target);
    return {};
}

std::optional<Arrival> Link::await(int target, int waitFor, int milliseconds)
{
    Wait wait{target, WaitForm(window), {}, {}};
    QTimer look;
    // Looks every 100 ms whether the partner still runs. If not, what it sent before its end is
    // delivered and worked off first; only when that brings no end to the wait does it count as
    // gone.
    look.callOnTimeout([this, &wait] {
        if (runs(wait.partner))
            return;
        QCoreApplication::sendPostedEvents(&m_ComRecive, QEvent::MetaCall); // its last words count
        work();
        wait.gone |= !wait.form.isOver();
        wait.form.end();
    });
    look.start(100);
    m_state.await(waitFor);
    m_tryAgain.start(0);
    {
        // Both are restored before the errors below are reported, and an outer conversation gets
        // its own Wait back.
        const QScopedValueRollback busy(g_LinkBusy, true);
        const QScopedValueRollback waiting(m_wait, &wait);
        // The verdict may still come after the time is up. It is counted so that take() does not
        // mistake it for the answer to a later question.
        if (!wait.form.WaitForEvent(milliseconds) && waitFor == ZVCC_TELLINTERIOR)
            ++m_staleVerdicts;
    }
    look.stop();
    m_state.SetIdle();
    if (wait.gone)
        tellEnded(target);
    else if (!wait.fault.isEmpty())
        ErrorProc(wait.fault);
    return std::move(wait.answer);
}

std::optional<Arrival> Link::askFinished(int target)
{
    // Copied because answering a late command during the wait overwrites m_outgoing.
    const int command = m_outgoing;
    std::optional<Arrival> answer = ask(target, ZVCC_FINISHED);
    // Other results than 0 are reported below and give nothing, so callers need only check for an
    // empty answer.
    if (!answer || answer->result == 0)
        return answer;
    ErrorProc(u"FinishedProcess コマンド%1が失敗で返されました。"_s.arg(command));
    return {};
}

void Link::ErrorProc(const QString &detail)
{
    RX_MAIN::WriteLog(detail);
    if (window.isVisible())
        CommandForm::ErrorProc(m_ErrMessage, detail);
    else
        DBG_UTIL::PutLog(u"ErrorProc:"_s + detail);
}

// --- Who is in front

WinParam Link::GetWinPlace(bool active) const
{
    // For a maximized window this is the size it returns to.
    const QRect place = window.normalGeometry().isValid() ? window.normalGeometry() : window.geometry();
    return {
        window.isMaximized() ? ShowMaximized : ShowNormal, place.x(), place.y(), place.width(), place.height(), active};
}

// Without a place, or with cmdShow -1, neither the geometry nor the front changes.
void Link::SetWndPlace(const std::optional<WinParam> &place, int partner)
{
    if (!place || place->cmdShow == -1)
        return;
    // Keeps the sums inside QRect from overflowing: a width of 2000000000 becomes 1048576. An
    // empty or negative size fails isValid(), which skips the geometry but still settles the
    // front.
    static constexpr int farthest = 1 << 20;
    const auto sane = [](int pixels) { return std::clamp(pixels, -farthest, farthest); };
    if (const QRect wanted(sane(place->x), sane(place->y), sane(place->width), sane(place->height)); wanted.isValid()) {
        const QScreen *screen = QGuiApplication::screenAt(wanted.center());
        // The window leaves the maximized state before it gets its geometry, so that this becomes
        // its normal size; only then is it maximized.
        window.setWindowState(Qt::WindowNoState);
        window.setGeometry(keptOnScreen(wanted, (screen ? screen : window.screen())->availableGeometry()));
        if (place->cmdShow == ShowMaximized)
            window.setWindowState(Qt::WindowMaximized);
    }
    if (place->active == 1)
        takeFront();
    else
        giveFront(partner);
}

void Link::takeFront()
{
    m_state.setActive(runningPartners() != 0); // a suite that starts anew begins with any command
    g_WizardOrWorkMenuActive = m_behind = false;
    Qmi_SetMessageSwitch(2);
    RX_MAIN::LoadRecentFiles(); // the partner may have added to them; other settings are read when they are used
    // Clears only the minimized bit, so a maximized window stays maximized.
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    window.activateWindow();
    RX_MAIN::RedrawAllPanes();
}

// Edits and pending messages are ended before the window hides. Nothing is sent to the partner
// here; it is only noted, so that followPartners() and tellEnded() can bring this window back when
// it ends.
void Link::giveFront(int partner)
{
    Mai_ForceEditCancel();
    window.DelayDispMessageClear();
    window.hide();
    m_state.setActive(false);
    g_WizardOrWorkMenuActive = m_behind = true;
    m_front = partner;
    if (EditSelection.CurrentParts != 0)
        Mai_DispSelectLevel(0);
    Qmi_SetMessageSwitch(0);
}
