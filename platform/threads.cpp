#include "platform/threads.h"

#include <QSemaphore>
#include <QThreadPool>
#include <chrono>
#include <latch>

#undef emit // a function's name there
#include <tbb/global_control.h>
#include <tbb/parallel_for.h>

using namespace std::chrono_literals;

namespace
{
constexpr int Readers = 4, Others = 4; // panes, sounds, downloads

/// How many can be had at once, up to those wanted.
int countThreads(int wanted)
{
    std::latch end(1);
    std::vector<std::jthread> trial;
    try {
        while (int(trial.size()) < wanted)
            trial.emplace_back([&end] { end.wait(); });
    } catch (const std::system_error &) {
    }
    end.count_down();
    return int(trial.size());
}

/// A pool starts a thread for each work while all others are busy.
void hold(QThreadPool &pool, int count)
{
    pool.setMaxThreadCount(count);
    pool.setExpiryTimeout(-1);
    const auto start = std::make_shared<QSemaphore>();
    for (int i = 0; i < count; ++i)
        pool.start([start] { start->acquire(); });
    start->release(count);
}

/// Each turn of the loop waits until all have a thread.
void holdLoopThreads(int count)
{
    static auto &limit = // loops may outlast main()
        *new tbb::global_control(tbb::global_control::max_allowed_parallelism, size_t(count));
    Q_UNUSED(limit);
    std::atomic<int> busy = 0;
    const auto patience = std::chrono::steady_clock::now() + 1s;
    const auto wait = [&](const auto &) {
        for (++busy; busy < count && std::chrono::steady_clock::now() < patience;)
            std::this_thread::sleep_for(20us);
    };
    tbb::parallel_for(tbb::blocked_range<int>(0, count), wait, tbb::simple_partitioner());
}
} // namespace

bool holdThreads()
{
    const int cores = QThread::idealThreadCount(), wanted = 2 * cores + Readers + Others;
    const int found = countThreads(wanted), each = found == wanted ? cores : std::max(found / 4, 1);
    if (found == 0)
        return false;
    qputenv("QT_NO_GUI_THREADPOOL", "1"); // newer versions of Qt paint with threads that can't be held
    hold(*QThreadPool::globalInstance(), each);
    hold(slowReading(), found == wanted ? Readers : 1);
    holdLoopThreads(each);
    return true;
}

QThreadPool &slowReading()
{
    static auto &pool = *new QThreadPool; // never destroyed: a disk that doesn't answer must not hold up the end
    return pool;
}

bool canStartThreads(int count) { return countThreads(count) == count; }

std::jthread tryThread(const ThreadWork &work)
{
    try {
        return std::jthread(work);
    } catch (const std::system_error &) {
        return {};
    }
}

std::jthread startThread(const ThreadWork &work)
{
    std::jthread thread = tryThread(work);
    if (!thread.joinable())
        work({});
    return thread;
}
