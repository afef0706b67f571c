#pragma once
// What the engine asks of the module that writes videos. The module brings more than a hundred libraries along, so it
// is loaded for the first video and not with the program.

#include <cstdint>
#include <string>

struct VideoFormat {
    std::string container, encoder; // by FFmpeg's names
    int width = 0, height = 0;      // multiples of 4
    int framesPerSecond = 0;
    int bitRate = 0; // 0: whatever a fine picture takes
    bool sound = false;
};

/// Used by one thread at a time.
class VideoEncoder
{
public:
    virtual ~VideoEncoder() = default;
    /// A WAV file that begins with the next frame; one that cannot be read stays silent.
    virtual void addSound(const std::string &file) = 0;
    /// Pixels as `QImage::Format_RGB32` has them, in the size of the video. False when the file cannot be written.
    virtual bool addFrame(const std::uint8_t *pixels, int bytesPerLine) = 0;
    virtual bool finish() = 0;
};

extern "C" {
bool hasVideoEncoder(const char *name);
/// Null when the file cannot be opened. The caller owns it.
VideoEncoder *openVideoEncoder(const char *file, const VideoFormat &format);
}
