// The design program, worked at random until the time is up: random-user EMPTY_FOLDER SEED MINUTES [hidden]
// The work goes in rounds. Each begins with an empty design, whose memory is noted, and ends when the user has found
// his way out of all windows and modes. Every action is printed; lines that begin with == are the result.

#include "engine/data/scenedata.h"
#include "engine/files.h"
#include "engine/render/keptpictures.h"
#include "main/commands/document.h"
#include "main/commands/documentfile.h"
#include "main/core/changes.h"
#include "main/core/currentstep.h"
#include "main/core/undocommand.h"
#include "main/foundation/events.h"
#include "main/mainwindow/actiontable.h"
#include "main/tests/atrest.h"
#include "platform/folders.h"
#include "platform/library.h"
#include "platform/usersettings.h"
#include "tests/random/confinement.h"
#include "tests/random/houses.h"
#include "tests/random/sameness.h"
#include "tests/random/whims.h"

#include <QtWidgets>
#include <csignal>
#include <ctime>
#include <malloc.h>
#include <set>
#include <unistd.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

extern "C" {
int __real_main(int argc, char **argv);
__attribute__((weak)) size_t __sanitizer_get_current_allocated_bytes();
__attribute__((weak)) void __sanitizer_print_memory_profile(size_t, size_t);
}

namespace
{

constexpr int ActionsOfRound = 400;
constexpr auto Patience = 180s;    // for the program to take input, and for the way out
constexpr auto TimeToSettle = 30s; // for what ends by itself
constexpr double MostGrowth = 32;  // MiB; caches fill up in the first half of a run
constexpr double LongWait = 3;     // seconds of the processor

struct Order {
    quint32 seed = 0;
    std::chrono::seconds duration{};
    bool hidden = false; // also the commands that this edition hides
} order;
bool isFaulty = false; // the program still ends as usual then, so that the leak check can tell more

void say(const QString &line)
{
    std::puts(qUtf8Printable(line));
    std::fflush(stdout);
}

void complain(const QString &fault)
{
    isFaulty = true;
    say(u"== FAULT: "_s + fault);
}

[[noreturn]] void fail(const QString &fault)
{
    say(u"== FAULT: "_s + fault);
    for (int number = 0; QWidget * window : QApplication::topLevelWidgets())
        if (window->isVisible())
            window->grab().save(QDir::home().filePath(u"window%1.png"_s.arg(++number)));
    std::_Exit(EXIT_FAILURE);
}

double heapMiB()
{
    const struct mallinfo2 heap = __sanitizer_get_current_allocated_bytes ? decltype(heap){} : ::mallinfo2();
    const size_t bytes = __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes()
                                                                 : heap.uordblks + heap.hblkhd;
    return double(bytes) / (1 << 20);
}

/// Of this thread alone, so a busy machine makes no difference.
double processorSeconds()
{
    timespec time{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

/// From the newest step back to the first one that is kept, and ahead again: every design on the way comes again.
void undoAndRedoAll()
{
    while (redoSteps()) {
    }
    std::vector<std::shared_ptr<const SceneData>> states{Qmi_Snapshot()};
    QStringList captions;
    for (QString caption = g_UndoInfo.UndoCaption(); undoSteps(); caption = g_UndoInfo.UndoCaption())
        if (const auto now = Qmi_Snapshot(); !difference(*states.back(), *now).isEmpty()) {
            states.push_back(now);
            captions.push_back(caption);
        }
    for (QString caption = g_UndoInfo.RedoCaption(); redoSteps(); caption = g_UndoInfo.RedoCaption()) {
        const auto now = Qmi_Snapshot();
        if (difference(*states.back(), *now).isEmpty())
            continue;
        states.pop_back();
        if (states.empty() || !difference(*states.back(), *now).isEmpty())
            return complain(u"redoing %1 (%2) gives another design:"_s.arg(caption, captions.join(u", "_s)) +
                            (states.empty() ? u" one more"_s : difference(*states.back(), *now)));
    }
    if (states.size() != 1)
        complain(u"redo doesn't reach the newest design (%1)"_s.arg(captions.join(u", "_s)));
}

void saveAndReopen()
{
    const QString path = QDir::home().filePath(u"保存.q3d"_s);
    if (!Mai_SaveTempRxmFile(path))
        return complain(u"the design can't be saved"_s);
    const std::shared_ptr<const SceneData> before = Qmi_Snapshot();
    if (!CommandForm::OpenFile(path, OpenAs::Document))
        return complain(u"the saved design can't be opened"_s);
    if (const QString lost = lostByReopening(*before, *Qmi_Snapshot()); !lost.isEmpty())
        complain(u"the reopened design is another one: "_s + lost);
    if (isDocumentModified())
        complain(u"the design counts as changed as soon as it is opened"_s);
}

void emptyPictureCaches()
{
    engine::forgetDecodedPictures();
    engine::forgetTexturePictures();
    QPixmapCache::clear();
}

/// The abort makes a sanitizer tell where the program stands.
void abortUnlessCalledAgain()
{
    static const pthread_t mainThread = ::pthread_self();
    std::signal(SIGALRM, [](int) {
        constexpr std::string_view text = "== FAULT: the program takes no input any more\n";
        std::ignore = ::write(STDOUT_FILENO, text.data(), text.size());
        ::pthread_kill(mainThread, SIGABRT);
    });
    ::alarm(Patience.count());
}

/// It may do so for ever, as one step of undo.
bool sunPlays(const MainWindow &window)
{
    const auto *page = window.findChild<QWidget *>(u"SunnyPalette"_s);
    return page && inMode(ModeSunlightCheck) &&
           std::ranges::any_of(page->findChildren<QPushButton *>(),
                               [](auto *button) { return button->isChecked() && button->text() == u"再生"; });
}

/// Something to choose in the file dialogs.
void putFilesIntoHome()
{
    QImage picture(96, 64, QImage::Format_RGB32);
    picture.fill(Qt::darkYellow);
    picture.save(QDir::home().filePath(u"picture.png"_s));
    picture.save(QDir::home().filePath(u"picture.jpg"_s));
    if (QFile drawing(QDir::home().filePath(u"plan.dxf"_s)); drawing.open(QFile::WriteOnly))
        drawing.write(QByteArray("0 SECTION 2 ENTITIES 0 3DFACE 8 0 10 0 20 0 30 0 11 900 21 0 31 0 12 900 22 900 32 "
                                 "500 13 0 23 900 33 500 0 ENDSEC 0 EOF ")
                          .replace(' ', '\n'));
}

class RandomUser : public QObject
{
public:
    explicit RandomUser(MainWindow &window) : QObject(&window), m_window(window), m_whims(window, m_hands, order.seed)
    {
        putFilesIntoHome();
        setSetting("Environment", "AutoSaveInterval", 1);
        window.actions().enable("QuitMenu", false);
        for (const ActionRow &row : actionRows())
            if (order.hidden && row.start == ActionRow::Start::Hidden && row.kind != ActionRow::Kind::Line)
                window.actions().show(row.name, true);
        connect(&window, &MainWindow::ended, this, &RandomUser::report);
        // An auto-save puts into the scene what areas keep beside it.
        connect(&events(), &ProgramEvents::documentSaving, this, [this] { m_beforeLooking.reset(); });
        m_clock.start();
        m_pulse.callOnTimeout(this, &RandomUser::step);
        m_pulse.start(1);
    }

private:
    enum Phase { Working, Leaving, Emptied, Quitting };

    void step();
    bool hasSettled();
    void work();
    void beginRound();
    void quit();
    void note(const QString &action);
    bool isIdle() const { return otherWindows().isEmpty() && m_window.actions()["InitMenu"]->isEnabled(); }
    QString examine();
    void lookForChangesWithoutStep();
    void report();

    MainWindow &m_window;
    Hands m_hands;
    Whims m_whims;
    QTimer m_pulse;
    QElapsedTimer m_clock;
    const QDeadlineTimer m_end{order.duration};
    QDeadlineTimer m_wayOut{Patience};
    std::optional<QDeadlineTimer> m_settling;
    std::shared_ptr<const SceneData> m_beforeLooking, m_atRest;
    std::pair<int, int> m_stepsAtRest;
    double m_processor = 0;
    bool m_examined = true; // in this round
    QString m_lastAction;
    Phase m_phase = Leaving;
    int m_actions = 0, m_endOfRound = 0;
    std::vector<double> m_heap; // at the start of each round
    std::set<QString> m_windows, m_steps;
    std::set<int> m_modes;
};

void RandomUser::step()
{
    if (!m_hands.mayMove())
        return;
    abortUnlessCalledAgain();
    if (const double taken = processorSeconds() - m_processor;
        taken > (__sanitizer_get_current_allocated_bytes ? 3 * LongWait : LongWait))
        say(u"== %1 s without taking input: %2"_s.arg(taken, 0, 'f', 1).arg(m_lastAction));
    const auto keepTime = qScopeGuard([this] { m_processor = processorSeconds(); });
    if (m_hands.move() || !hasSettled())
        return;
    lookForChangesWithoutStep();
    if (const auto before = std::exchange(m_beforeLooking, nullptr); before && !sameDesign(*before, *Qmi_Snapshot()))
        fail(u"looking around has changed"_s + difference(*before, *Qmi_Snapshot()));

    if (m_phase == Working && (m_actions >= m_endOfRound || m_end.hasExpired())) {
        m_phase = Leaving;
        m_wayOut.setRemainingTime(Patience);
    }
    if (m_phase == Working)
        return work();
    if (m_wayOut.hasExpired())
        fail(u"there is no way out of mode %1"_s.arg(g_MainMode));
    if (!isIdle())
        return note(m_whims.wayOut());
    if (m_phase == Leaving && !std::exchange(m_examined, true))
        return note(examine());
    if (m_end.hasExpired() && m_phase != Leaving)
        return quit();
    if (m_phase == Emptied)
        return beginRound();
    note(u"new design"_s);
    m_hands.whenListening(m_window, [this] {
        FileNew();
        m_atRest.reset();
        m_phase = Emptied;
    });
    m_hands.rest(500);
}

/// Every third time he only looks around, which leaves the design as it is, unless his way is being recorded or
/// drawn, or walls are marked for standing in the way.
void RandomUser::work()
{
    if (m_whims.below(80) == 0 && isIdle() && !sunPlays(m_window))
        return note(examine());
    if (m_whims.below(3) > 0 || !otherWindows().isEmpty() || g_UndoInfo.IsRecording() || g_WalkRecording ||
        WallDispMode != WallsShown || m_window.actions()["LeadMenu(0)"]->isChecked() || sunPlays(m_window))
        return note(m_whims.anything());
    m_hands.rest(20); // what a closing dialog was for happens after it
    m_hands.whenListening(m_window, [this] { m_beforeLooking = Qmi_Snapshot(); });
    note(m_whims.look());
}

/// What he may rely on at any time.
QString RandomUser::examine()
{
    const bool reopens = m_whims.below(2) == 0;
    m_hands.whenListening(m_window, [this, reopens] {
        undoAndRedoAll();
        if (reopens)
            saveAndReopen();
        m_atRest.reset();
    });
    return reopens ? u"undo and redo all, save and open again"_s : u"undo and redo all"_s;
}

/// Paths and the design's own blocks are also written for bookkeeping.
void RandomUser::lookForChangesWithoutStep()
{
    if (!otherWindows().isEmpty() || g_UndoInfo.IsRecording())
        return m_atRest.reset();
    const std::pair steps(Qmi_GetLastOperationID(1), Qmi_GetLastOperationID(-1));
    const auto now = Qmi_Snapshot();
    if (m_atRest && steps == m_stepsAtRest && m_atRest->design == now->design) {
        SceneData before = *m_atRest;
        before.leads = now->leads;
        before.parts.set(0, now->parts.ref(0));
        if (const QString what = difference(before, *now); !what.isEmpty())
            say(u"== changed without a step of undo:%1, by %2"_s.arg(what, m_lastAction));
    }
    if (!m_atRest || !m_atRest->isSame(*now))
        if (const QString what = nowhere(*now); !what.isEmpty())
            fail(u"no number is the place or size of "_s + what);
    m_atRest = now;
    m_stepsAtRest = steps;
}

bool RandomUser::hasSettled()
{
    const QString amiss = otherWindows().isEmpty() && !sunPlays(m_window) ? amissAtRest() : QString();
    if (amiss.isEmpty()) {
        m_settling.reset();
    } else if (!m_settling) {
        say(u"waiting, because "_s + amiss);
        m_settling.emplace(TimeToSettle);
        m_hands.point({*m_window.statusBar(), {5, 5}}); // what hangs on the pointer is on trial while over a pane
    } else if (m_settling->hasExpired()) {
        fail(amiss);
    }
    return amiss.isEmpty();
}

void RandomUser::beginRound()
{
    emptyPictureCaches();
    m_heap.push_back(heapMiB());
    say(u"round %1: %2 MiB, %3 widgets, %4 objects"_s.arg(m_heap.size())
            .arg(m_heap.back(), 0, 'f', 1)
            .arg(QApplication::allWidgets().size())
            .arg(m_window.findChildren<QObject *>().size()));
    m_phase = Working;
    m_endOfRound = m_actions + ActionsOfRound;
    const QFileInfoList houses = QDir(samplesFolder()).entryInfoList({u"*.q3d"_s});
    m_examined = false;
    if (const int house = m_whims.below(2 * int(houses.size())); house >= houses.size()) {
        m_hands.whenListening(m_window, [house] { say(u"begin with "_s + beginWithHouse(house)); });
        note(u"another house"_s);
    } else {
        note(u"open "_s + houses[house].fileName());
        m_hands.whenListening(m_window,
                              [path = houses[house].filePath()] { CommandForm::OpenFile(path, OpenAs::Document); });
    }
}

/// The question that follows is answered on the way out, sooner or later with yes.
void RandomUser::quit()
{
    note(u"quit"_s);
    m_phase = Quitting;
    m_hands.close(m_window);
    m_hands.rest(100);
}

void RandomUser::note(const QString &action)
{
    m_modes.insert(g_MainMode);
    m_steps.insert(Mai_GetCurrentNavi());
    for (const QWidget *window : otherWindows())
        if (!qobject_cast<const QMessageBox *>(window))
            m_windows.insert(window->windowTitle());
    m_lastAction = action;
    say(u"%1 %2s mode %3: %4"_s.arg(++m_actions).arg(m_clock.elapsed() / 1000).arg(g_MainMode).arg(action));
}

void RandomUser::report()
{
    m_pulse.stop();
    if (m_phase != Quitting)
        fail(u"the program has ended by itself"_s);
    const auto listed = [](const auto &things) {
        QString text = QString::number(things.size()) + u':';
        for (const auto &thing : things)
            text += u" %1"_s.arg(thing);
        return text;
    };
    say(u"== seed %1: %2 actions in %3 s"_s.arg(order.seed).arg(m_actions).arg(m_clock.elapsed() / 1000));
    say(u"== modes "_s + listed(m_modes));
    say(u"== steps "_s + listed(m_steps));
    say(u"== windows "_s + listed(m_windows));
    say(u"== commands never chosen "_s + listed(m_whims.unusedCommands()));

    constexpr size_t fewestRounds = 8;
    if (m_heap.size() < fewestRounds)
        return;
    // The middle of several rounds, because buffers for drawing follow the size of the panes.
    std::array<double, 4> usual;
    for (size_t quarter = 0; quarter < 4; ++quarter) {
        std::vector<double> rounds(m_heap.begin() + m_heap.size() * quarter / 4,
                                   m_heap.begin() + m_heap.size() * (quarter + 1) / 4);
        std::ranges::sort(rounds);
        usual[quarter] = rounds[rounds.size() / 2];
    }
    say(u"== MiB with an empty design, in %1 rounds, by quarters "_s.arg(m_heap.size()) + listed(usual));
    if (usual[3] <= usual[2] + MostGrowth / 2 || usual[3] <= usual[1] + MostGrowth)
        return;
    complain(u"the memory grows"_s);
    emptyPictureCaches();
    if (__sanitizer_print_memory_profile)
        __sanitizer_print_memory_profile(80, 24); // who holds it
}

const AreaCommands commands([](Actions &, MainWindow &window) {
    QObject::connect(&window, &MainWindow::appeared, &window, [&window] { new RandomUser(window); });
});

} // namespace

extern "C" int __wrap_main(int argc, char **argv)
{
    const QDir home(argc > 3 ? QFile::decodeName(argv[1]) : QString());
    if (argc < 4 || !home.exists() || !home.isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)) {
        qWarning("usage: random-user EMPTY_FOLDER SEED MINUTES [hidden]");
        return EXIT_FAILURE;
    }
    order = {quint32(std::atoll(argv[2])), std::chrono::seconds(int(std::atof(argv[3]) * 60)), argc > 4};
    if (!confineTo(home.absolutePath(), {programFolder() + u"/.."_s, dataFolder(), generatedFolder()})) {
        qWarning("This kernel has no Landlock, and without it nobody should click at random.");
        return EXIT_FAILURE;
    }
    abortUnlessCalledAgain();
    char developer[] = "/dev";
    char *arguments[] = {argv[0], order.hidden ? developer : nullptr, nullptr};
    const int result = __real_main(order.hidden ? 2 : 1, arguments);
    return isFaulty ? EXIT_FAILURE : result;
}
