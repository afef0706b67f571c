#include "engine/render/sharpworker.h"

#include "engine/render/parallel.h"

namespace engine
{

SharpWorker::SharpWorker(std::function<void()> ready)
    : m_ready(std::move(ready)), m_thread([this](std::stop_token end) { work(end); })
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
    m_stop = {};
    const std::scoped_lock lock(m_mutex);
    m_next = Job{order, std::move(scene), std::chrono::steady_clock::now() + delay, m_stop.get_token()};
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
        m_ordered.wait_until(lock, job.stop, job.start, [] { return false; });
        if (job.stop.stop_requested())
            continue;
        lock.unlock();
        const bool drawn = inBackground([&] { return drawSharp(job.order, *job.scene, m_eyes, {job.stop, {}}); });
        lock.lock();
        m_finished = drawn && !job.stop.stop_requested();
        if (m_finished)
            QMetaObject::invokeMethod(&m_inWindowThread, m_ready, Qt::QueuedConnection);
    }
}

} // namespace engine
