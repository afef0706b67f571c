/*
 * Keeps one picture job waiting and draws it on a thread of its own, or from the event loop where
 * no thread could be started. A new order first stops the one before it through its stop token. A
 * finished picture is announced through the event loop, and take() swaps it out.
 */
#include "engine/render/sharpworker.h"

#include "engine/render/parallel.h"
#include "platform/threads.h"

#include <QTimer>

namespace engine
{

static constexpr std::chrono::milliseconds Pause{300}; // of the user, before the window's thread draws itself

SharpWorker::SharpWorker(std::function<void()> ready)
    : m_ready(std::move(ready)), m_thread(tryThread([this](std::stop_token end) { work(end); }))
{
}

SharpWorker::~SharpWorker() { drop(); }

void SharpWorker::drop()
{
    m_stop.request_stop();
    const std::scoped_lock lock(m_mutex);
    m_next.reset();
    m_finished = false;
}

void SharpWorker::order(const PictureOrder &order, std::shared_ptr<const LitScene> scene,
                        std::chrono::milliseconds delay)
{
    drop();
    // A stop request cannot be taken back, so without a fresh source the new job would start out
    // stopped.
    m_stop = {};
    const std::scoped_lock lock(m_mutex);
    Job job{order, std::move(scene), std::chrono::steady_clock::now() + delay, m_stop.get_token()};
    if (!m_thread.joinable())
        return QTimer::singleShot(std::max(delay, Pause), &m_inWindowThread, [this, job] { draw(job); });
    m_next = std::move(job);
    m_ordered.notify_one();
}

bool SharpWorker::take(EyePictures &eyes)
{
    const std::scoped_lock lock(m_mutex);
    if (m_finished)
        eyes.swap(m_eyes);
    return std::exchange(m_finished, false);
}

void SharpWorker::work(std::stop_token end)
{
    std::unique_lock lock(m_mutex);
    while (m_ordered.wait(lock, end, [this] { return m_next.has_value(); })) {
        const Job job = *std::exchange(m_next, std::nullopt);
        // The condition never holds, so a notification alone does not cut the delay short: the
        // start time or a stop does.
        m_ordered.wait_until(lock, job.stop, job.start, [] { return false; });
        lock.unlock();
        draw(job);
        lock.lock();
    }
}

void SharpWorker::draw(const Job &job)
{
    if (job.stop.stop_requested())
        return;
    const bool drawn = inBackground([&] { return drawSharp(job.order, *job.scene, m_eyes, {job.stop, {}}); });
    const std::scoped_lock lock(m_mutex);
    // drop() requests the stop before it locks, so either this sees it or drop() clears the flag
    // afterwards.
    m_finished = drawn && !job.stop.stop_requested();
    if (m_finished)
        QMetaObject::invokeMethod(&m_inWindowThread, m_ready, Qt::QueuedConnection);
}

} // namespace engine
