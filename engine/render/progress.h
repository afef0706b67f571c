#pragma once
// How a long drawing tells how far it has come, and learns that it is not wanted any more.

#include <functional>
#include <stop_token>

namespace engine
{

struct Progress {
    std::stop_token stop;
    std::function<void(double done)> tell; // called by the thread that draws; may be empty

    bool isStopped() const { return stop.stop_requested(); }
    void reached(double done) const
    {
        if (tell && !isStopped())
            tell(done);
    }
};

} // namespace engine
