#pragma once
// What the threads of one computation share.

// Qt's word `emit` is a function's name there.
#pragma push_macro("emit")
#undef emit
#include <tbb/parallel_for.h>
#include <tbb/parallel_invoke.h>
#pragma pop_macro("emit")

#include <atomic>

namespace hle
{

struct Cancelled {
};

struct Work {
    static constexpr int Total = 1000;
    std::atomic<bool> stop = false;
    std::atomic<int> done = 0;

    /// Every loop over the triangles of a mesh calls it.
    void check() const
    {
        if (stop.load(std::memory_order_relaxed))
            throw Cancelled();
    }
};

/// A part of the work that takes the progress from one mark to another in so many steps.
class Stage
{
public:
    Stage(Work &work, int from, int to, size_t steps) : m_work(work), m_from(from), m_to(to), m_steps(steps + 1) {}
    void advance(size_t steps) { m_work.done = m_from + int(size_t(m_to - m_from) * (m_done += steps) / m_steps); }

private:
    Work &m_work;
    const int m_from, m_to;
    const size_t m_steps;
    std::atomic<size_t> m_done = 0;
};

} // namespace hle
