/*
 * Decodes WAV files to mono floats at one rate and mixes them in a queue. `add` lays a sound over
 * what is waiting, and `take` removes one sample from the front, so delays count from the next
 * sample to be taken.
 */
#include "engine/video/ffmpeg/soundtrack.h"

#include "engine/video/ffmpeg/owners.h"

#include <algorithm>
#include <vector>

namespace
{

// Ten minutes; checked between packets, so a sound may end slightly above it.
constexpr size_t Longest = 600 * SoundTrack::Rate;

std::vector<float> decoded(const std::string &path)
{
    AVFormatContext *opened = nullptr;
    if (avformat_open_input(&opened, ("file:" + path).c_str(), av_find_input_format("wav"), nullptr) < 0)
        return {};
    const Owned<AVFormatContext> file(opened);
    const AVCodec *decoder = nullptr;
    const int stream = av_find_best_stream(opened, AVMEDIA_TYPE_AUDIO, -1, -1, &decoder, 0);
    const Owned<AVCodecContext> codec(avcodec_alloc_context3(decoder));
    if (stream < 0 || avcodec_parameters_to_context(codec.get(), opened->streams[stream]->codecpar) < 0 ||
        avcodec_open2(codec.get(), decoder, nullptr) < 0)
        return {};

    AVChannelLayout mono{};
    av_channel_layout_default(&mono, 1);
    SwrContext *made = nullptr;
    swr_alloc_set_opts2(&made, &mono, AV_SAMPLE_FMT_FLT, SoundTrack::Rate, &codec->ch_layout, codec->sample_fmt,
                        codec->sample_rate, 0, nullptr);
    const Owned<SwrContext> resampler(made);
    if (!made || swr_init(made) < 0)
        return {};

    std::vector<float> samples;
    const Owned<AVPacket> packet(av_packet_alloc());
    const Owned<AVFrame> frame(av_frame_alloc());
    while (samples.size() < Longest && av_read_frame(opened, packet.get()) >= 0) {
        if (packet->stream_index == stream)
            avcodec_send_packet(codec.get(), packet.get());
        av_packet_unref(packet.get());
        while (avcodec_receive_frame(codec.get(), frame.get()) >= 0) {
            const size_t end = samples.size();
            // An upper bound for what the resampler may give; the vector is cut to the real count
            // afterwards, and a failed conversion adds nothing.
            const int room = std::clamp(swr_get_out_samples(made, frame->nb_samples), 0, int(Longest));
            samples.resize(end + size_t(room));
            auto *to = reinterpret_cast<uint8_t *>(samples.data() + end);
            const int count =
                swr_convert(made, &to, room, const_cast<const uint8_t **>(frame->extended_data), frame->nb_samples);
            samples.resize(end + size_t(std::max(count, 0)));
        }
    }
    return samples;
}

} // namespace

void SoundTrack::add(const std::string &file, size_t delay)
{
    const std::vector<float> sound = decoded(file);
    // Grows but never shrinks: with 5 samples waiting, a sound of 4 after a delay of 3 makes 7, of
    // which two are sums.
    m_samples.resize(std::max(m_samples.size(), delay + sound.size()));
    for (size_t i = 0; i < sound.size(); ++i)
        m_samples[delay + i] += sound[i];
}

float SoundTrack::take()
{
    if (m_samples.empty())
        return 0;
    const float sample = m_samples.front();
    m_samples.pop_front();
    // Sums may exceed the range while they wait, and are limited only here, after the last sound
    // was added.
    return std::clamp(sample, -1.0f, 1.0f);
}
