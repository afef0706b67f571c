#pragma once
// A walk path as a video file. Each frame is drawn from a snapshot on a worker while the one before is encoded.

#include <QSize>
#include <QString>
#include <optional>

class QWidget;

namespace Walk
{

struct VideoOrder {
    QString file; // its ending tells the kind: ".avi" or ".wmv"
    int lead = -1;
    double start = 0, end = 0; // seconds of the path
    int framesPerSecond = 30;
    QSize size;
    int bitRate = 0; // of a WMV file, in bits a second
};

enum class VideoResult { Written, Cancelled, NotOpened, NotWritten };

/// Shows its progress in a modal window. An existing file is replaced only by a whole video; where there is none,
/// one that was cancelled stays as far as it got.
VideoResult writeVideo(QWidget *owner, const VideoOrder &order);

} // namespace Walk

namespace Etc_File
{
/// Offers `order.lead`, and `order.size` as the size of the pane. Asks before it names an existing file. Nothing when
/// cancelled, or when the design has no path.
std::optional<Walk::VideoOrder> ShowVideoOutputDialog(QWidget *owner, Walk::VideoOrder order);
} // namespace Etc_File
