#include "platform/threads.h"

#include <QSemaphore>
#include <QThreadPool>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#undef emit
#include <tbb/parallel_for.h>

/// Ends the process with 0 when all work was done, and by the alarm when something waits for a thread.
[[noreturn]] static void workWithoutNewThreads()
{
    constexpr int Many = 64, Nobody = 65534;
    ::alarm(60);
    const bool held = holdThreads();
    if (::getuid() == 0 && ::setuid(Nobody) != 0) // root has no limit
        ::_exit(2);
    const rlimit none{};
    ::setrlimit(RLIMIT_NPROC, &none);

    QSemaphore done;
    for (QThreadPool *pool : {QThreadPool::globalInstance(), &slowReading()})
        for (int i = 0; i < Many; ++i)
            pool->start([&] { done.release(); });
    done.acquire(2 * Many);
    std::atomic<int> turns = 0;
    tbb::parallel_for(0, Many, [&](int) { ++turns; });
    bool here = false;
    startThread([&, caller = ::gettid()](std::stop_token) { here = ::gettid() == caller; });
    ::_exit(held && !canStartThreads(1) && turns == Many && here ? 0 : 1);
}

TEST(ThreadsDeathTest, AllWorkGoesOnWhenTheAccountHasNoneLeft)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(workWithoutNewThreads(), testing::ExitedWithCode(0), "");
}
