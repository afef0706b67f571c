/*
 * Records pictures, and the sounds played meanwhile, into a video file through an encoder looked
 * up in a module at run time. Beginning checks the format, opens the encoder and puts a collecting
 * sound player in place of the present one. Frames must then come numbered from 0; one at a time
 * is encoded in the background, so its failure shows in the next call. Ending waits for the last
 * frame, puts the former player back and finishes the file. A handle is known only to the thread
 * that began it.
 */
#include "engine/video.h"

#include "engine/core/state.h"
#include "engine/motion/motions.h"
#include "engine/video/encoder.h"
#include "platform/inifile.h"
#include "platform/modules.h"

#include <QPainter>
#include <future>

using namespace Qt::StringLiterals;
using namespace engine;

namespace
{

constexpr int LargestSide = 8192, MostFrames = 120; // in a second

struct Recording {
    std::unique_ptr<VideoEncoder> encoder;
    QSize size;
    int frames = 0;
    bool failed = false;
    std::vector<std::string> sounds;
    std::function<void(const QString &)> formerPlayer;
    // Declared after the encoder so that it is destroyed first: the future of a running std::async
    // task waits in its destructor, and that task uses the encoder.
    std::future<bool> writing;

    bool waitForFrame()
    {
        // get() must run before the old flag is looked at, since it does the waiting and leaves
        // the future invalid. A failure sticks for the rest of the recording.
        failed = (writing.valid() && !writing.get()) || failed;
        return !failed;
    }
};
thread_local std::map<int, Recording> recordings;
thread_local int lastHandle = 0;

template <class Function> Function *fromModule(const char *name)
{
    return functionOf<Function>(u"videoencoder"_s, name);
}

// Up to a multiple of 4: 1922 gives 1925 / 4 * 4 = 1924, while 1080 stays.
int roundedUp(int pixels) { return (pixels + 3) / 4 * 4; }

bool motionsHaveSound()
{
    for (int part = scene().parts.next(0); part >= 0; part = scene().parts.next(part + 1))
        if (const MotionData *motion = motionOf(part); motion && motion->soundOn)
            if (!std::ranges::all_of(motion->sounds, &QString::isEmpty))
                return true;
    return false;
}

int begin(const QString &file, QSize size, VideoFormat format)
{
    const auto open = fromModule<decltype(openVideoEncoder)>("openVideoEncoder");
    if (!open || size.isEmpty() || std::max(size.width(), size.height()) > LargestSide || format.framesPerSecond < 1 ||
        format.framesPerSecond > MostFrames || format.bitRate < 0)
        return -1;
    format.width = roundedUp(size.width());
    format.height = roundedUp(size.height());
    format.sound = motionsHaveSound();
    std::unique_ptr<VideoEncoder> encoder(open(QFile::encodeName(file), format));
    if (!encoder)
        return -1;
    const int handle = ++lastHandle;
    Recording &recording = recordings[handle];
    recording.encoder = std::move(encoder);
    recording.size = size;
    // The player holds the handle instead of a reference, so a copy called after the end finds no
    // recording and does nothing.
    recording.formerPlayer = std::exchange(state().motion.playSound, [handle](const QString &sound) {
        if (const auto found = recordings.find(handle); found != recordings.end())
            found->second.sounds.push_back(QFile::encodeName(findSceneFile(sound)).toStdString());
    });
    return handle;
}

QImage fitted(const QImage &picture, QSize size)
{
    const QSize whole(roundedUp(size.width()), roundedUp(size.height()));
    if (picture.size() == size && size == whole)
        return picture.convertToFormat(QImage::Format_RGB32);
    QImage frame(whole, QImage::Format_RGB32);
    frame.fill(Qt::black);
    // The picture lies at the upper left; at a width of 1922 two black columns remain on the
    // right.
    QPainter(&frame).drawImage(QRect({}, size), picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    return frame;
}

int end(int handle)
{
    // Taking the node out of the map leaves the Recording at its address, which a frame task still
    // running refers to.
    auto closed = recordings.extract(handle);
    if (!closed)
        return 0;
    Recording &recording = closed.mapped();
    state().motion.playSound = recording.formerPlayer;
    return recording.waitForFrame() && recording.encoder->finish() ? 0 : -1;
}

} // namespace

bool canEncodeVideo(const QString &encoder)
{
    const auto has = fromModule<decltype(hasVideoEncoder)>("hasVideoEncoder");
    return has && has(encoder.toLatin1());
}

int writeVideoFrame(int handle, const QImage &picture, int frame)
{
    const auto found = recordings.find(handle);
    // The wait comes last, so a wrong handle, picture or frame number is refused at once.
    if (found == recordings.end() || picture.isNull() || frame != found->second.frames || !found->second.waitForFrame())
        return -1;
    Recording &recording = found->second;
    ++recording.frames;
    // The sounds are taken out in the calling thread, so the player can fill the emptied list
    // while the task runs.
    recording.writing = // with the next frame where there is no thread
        std::async([&recording, picture, sounds = std::exchange(recording.sounds, {})] {
            for (const std::string &sound : sounds)
                recording.encoder->addSound(sound);
            const QImage whole = fitted(picture, recording.size);
            return !whole.isNull() && recording.encoder->addFrame(whole.constBits(), int(whole.bytesPerLine()));
        });
    return 0;
}

int Qmi_BeginAVIRecording(const QString &file, int width, int height, int fps)
{
    return begin(file, {width, height}, {.container = "avi", .encoder = "mjpeg", .framesPerSecond = fps});
}

int Qmi_BeginWMVRecording(const QString &file, int width, int height, int fps, const QString &profile)
{
    const IniFile settings(profile);
    return begin(file, {width, height},
                 {.container = "asf",
                  .encoder = settings.text(u"Video"_s, u"Encoder"_s, WmvEncoder).toStdString(),
                  .framesPerSecond = fps,
                  .bitRate = settings.number(u"Video"_s, u"BitRate"_s)});
}

int Qmi_EndAVIRecording(int handle) { return end(handle); }

int Qmi_EndWMVRecording(int handle) { return end(handle); }
