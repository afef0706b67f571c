#pragma once
// The line to the suite's menu program and floor-plan program: who runs, who is in front, and whose turn it is.
// A conversation reads from top to bottom:
//
//     const Link::Operation operation(link, u"間取りに戻れませんでした。"_s);
//     link.begin(ZVCC_FILEDIRUVA).MakeCommon(north);
//     if (link.askFinished(LinkFloorPlan))
//         link.giveFront(LinkFloorPlan);

#include "exchange/datareceiver.h"
#include "main/link/arrival.h"
#include "main/link/commandsender.h"
#include "main/link/linkstate.h"

#include <QFileSystemWatcher>
#include <QScopedValueRollback>
#include <deque>

class MainWindow;

/// How the link may end the program.
struct ProgramEnds {
    bool (*saveFirst)();                          ///< false when the program has to go on
    void (*quit)(const QStringList &commandLine); ///< which is started afterwards
    void (*quitKeepingWork)();
};

class Link : public QObject
{
public:
    enum class Start { Shown, Hidden, Direct };
    /// Lives as long as the window.
    Link(MainWindow &window, const ProgramEnds &ends, Start start);
    ~Link() override;
    /// Null without a window.
    static Link *instance();

    MainWindow &window;
    const ProgramEnds ends;

    /// While it lives, commands that it does not wait for stay in the queue.
    class Operation
    {
    public:
        /// `failure` is the first line of its error messages.
        Operation(Link &link, const QString &failure);

    private:
        QScopedValueRollback<bool> m_busy;
        QScopedValueRollback<QString> m_failure;
    };
    bool isBusy() const { return m_busy; }
    /// Runs the task when no operation, dialog or drag is under way.
    void later(std::function<void()> task);

    bool runs(int target) const { return runningPartners() & target; }

    /// Starts a stream; the sender takes its further blocks.
    CommandSender &begin(int command, int result = 0);
    /// False when the partner does not have it; nothing is said about one that does not run.
    bool post(int target);
    void finish(int target, int result = 0);
    /// Posts and waits. Nothing comes back, and the user has been told why, when the partner ends or speaks out of
    /// turn. With a time limit the wait is never shown, and silence is no fault.
    std::optional<Arrival> ask(int target, int wait, int milliseconds = 0);
    std::optional<Arrival> await(int target, int wait, int milliseconds = 0);
    /// Waits for "finished"; a result other than 0 is told as a failure.
    std::optional<Arrival> askFinished(int target);
    void ErrorProc(const QString &detail);

    WinParam GetWinPlace(bool active) const;
    /// Follows what the partner has said about the window's place and who is in front.
    void SetWndPlace(const std::optional<WinParam> &place, int partner);
    void takeFront();
    void giveFront(int partner);
    /// The partner for which the window is hidden; 0 none.
    int frontPartner() const { return m_behind ? m_front : 0; }

private:
    struct Wait;
    int runningPartners() const;
    void followPartners();
    void tellEnded(int partner);
    void receive(const QByteArray &stream);
    void work();
    bool isFree() const;
    void take(Arrival arrival);
    QString refusal(int command) const;

    const bool m_direct;
    LinkState m_state;
    DataReceiver m_ComRecive;
    CommandSender m_ComSender;
    int m_outgoing = 0;
    QString m_ErrMessage, m_sendFault;

    std::deque<Arrival> m_arrived;
    std::deque<std::function<void()>> m_tasks;
    Wait *m_wait = nullptr;
    bool m_busy = false, m_behind = false, m_toldBadBlock = false;
    int m_partners = 0, m_front = 0;
    int m_staleVerdicts = 0; // of interior checks that the user has called off
    QTimer m_tryAgain, m_lookAgain;
    QFileSystemWatcher m_comings;
};
