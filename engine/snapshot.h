#pragma once
// Sharp pictures of any size for files, prints and videos, drawn on any thread while the user goes on.
//
//   const PictureSnapshot snapshot(3, {3200, 2400});          // on the engine's thread; draws nothing yet
//   std::jthread worker([snapshot](std::stop_token stop) {
//       const QImage picture = snapshot.render(stop, [](double done) { … });
//   });

#include "engine/views.h"

#include <functional>
#include <stop_token>

class PictureSnapshot
{
public:
    /// What a pane of the current engine would show at this size now: scene, poses of the motions, camera, lights
    /// and display modes. Whatever happens to the engine afterwards, even its end, makes no difference. It takes less
    /// time with the former picture of the same film, whose light it uses again.
    PictureSnapshot(int pane, const QSize &size, const PictureOptions &options = {},
                    const PictureSnapshot *former = nullptr);

    /// Both give the same picture.
    bool operator==(const PictureSnapshot &other) const;

    /// The picture as Qmi_RenderPicture gives it. It takes all processor cores, but leaves them to the windows first.
    /// `progress` is called on the calling thread with a share that grows up to 1. Null within a moment when `stop`
    /// is requested; null too when there is no such pane, or not enough memory.
    QImage render(std::stop_token stop = {}, const std::function<void(double done)> &progress = {}) const;

private:
    struct Content;
    std::shared_ptr<const Content> m_content; // copies share it
};
