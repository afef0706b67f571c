#pragma once
// A thread that draws the sharp picture of a pane behind the window's back. All functions are for the window's
// thread, and none of them waits for the picture. Without a thread it is drawn from the event loop.

#include "engine/render/perspective.h"

#include <QObject>
#include <condition_variable>
#include <thread>

namespace engine
{

class SharpWorker
{
public:
    /// `ready` is called from the event loop when there is a picture to take.
    explicit SharpWorker(std::function<void()> ready);
    ~SharpWorker();

    /// Drops what was ordered before, and begins after the delay.
    void order(const PictureOrder &order, std::shared_ptr<const LitScene> scene, std::chrono::milliseconds delay);
    void drop();
    /// Exchanges the pictures for those of the last order, once, when they are finished.
    bool take(EyePictures &eyes);

private:
    struct Job {
        PictureOrder order;
        std::shared_ptr<const LitScene> scene;
        std::chrono::steady_clock::time_point start;
        std::stop_token stop;
    };
    void work(std::stop_token end);
    void draw(const Job &job);

    const std::function<void()> m_ready;
    QObject m_inWindowThread;
    std::stop_source m_stop; // of the last order

    std::mutex m_mutex;
    std::condition_variable_any m_ordered;
    std::optional<Job> m_next;
    bool m_finished = false; // m_eyes belong to the window's thread
    EyePictures m_eyes;

    std::jthread m_thread; // none where the account has no more; last: it ends before the rest
};

} // namespace engine
