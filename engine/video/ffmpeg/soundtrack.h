#pragma once
// The sounds of a video that are still to be written, mixed into one channel.

#include <deque>
#include <string>

class SoundTrack
{
public:
    static constexpr int Rate = 44100;

    /// Mixes a WAV file in, beginning so many samples behind the next one that is taken.
    void add(const std::string &file, size_t delay);
    /// The next sample, from -1 to 1; silence when all sounds have ended.
    float take();

private:
    std::deque<float> m_samples;
};
