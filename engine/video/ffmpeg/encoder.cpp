/*
 * Writes a video file with FFmpeg, one picture at a time, with a mixed mono sound track beside it.
 * `open` sets up the codecs and streams and writes the header; each `addFrame` then encodes a
 * picture and as many whole blocks of sound as the pictures so far have time for; `finish` drains
 * the encoders and completes the file. Pictures and sound keep their own counts of what was
 * written, and these counts serve as time stamps. A sound has to be added before the frame it
 * begins with.
 */
#include "engine/video/encoder.h"

#include "engine/video/ffmpeg/owners.h"
#include "engine/video/ffmpeg/soundtrack.h"

namespace
{

constexpr int FineQuality = 3; // on the scale from 1, the finest, to 31

class Encoder : public VideoEncoder
{
public:
    bool open(const std::string &path, const VideoFormat &format)
    {
        AVFormatContext *file = nullptr;
        if (avformat_alloc_output_context2(&file, nullptr, format.container.c_str(), nullptr) < 0)
            return false;
        // Owned from here on, so a failure in a later step frees it.
        m_file.reset(file);
        // The header describes the streams, so they must exist and their codecs be open before it
        // is written. The `file:` prefix keeps a colon in the path, as after a drive letter, from
        // being read as the end of a protocol name.
        return openPictures(format) && (!format.sound || openSound(format)) &&
               avio_open(&file->pb, ("file:" + path).c_str(), AVIO_FLAG_WRITE) >= 0 &&
               avformat_write_header(file, nullptr) >= 0;
    }

    void addSound(const std::string &file) override
    {
        // The mix begins at the first sample not yet written, which may lie before the next frame,
        // as only whole blocks go out. With 14700 samples due and 14 blocks of 1024 written, the
        // sound waits 14700 - 14336 = 364 samples.
        if (m_sound.codec)
            m_mix.add(file, size_t(samplesDue() - m_sound.written));
    }

    bool addFrame(const std::uint8_t *pixels, int bytesPerLine) override
    {
        AVFrame *frame = m_pictures.frame.get();
        // The encoder may still refer to the picture before; writing into a shared buffer would
        // change it.
        if (av_frame_make_writable(frame) < 0)
            return false;
        sws_scale(m_scaler.get(), &pixels, &bytesPerLine, 0, frame->height, frame->data, frame->linesize);
        frame->pts = m_pictures.written++;
        return write(m_pictures, frame) && writeSound();
    }

    bool finish() override
    {
        // Both encoders must give up what they hold back before the trailer is written. Closing
        // comes last and is checked too, since buffered bytes may fail only then.
        return write(m_pictures, nullptr) && (!m_sound.codec || write(m_sound, nullptr)) &&
               av_write_trailer(m_file.get()) >= 0 && avio_closep(&m_file->pb) >= 0;
    }

private:
    struct Track {
        Owned<AVCodecContext> codec;
        AVStream *stream = nullptr;
        Owned<AVFrame> frame{av_frame_alloc()};
        int64_t written = 0; // frames or samples
    };

    bool openPictures(const VideoFormat &format)
    {
        const AVCodec *encoder = avcodec_find_encoder_by_name(format.encoder.c_str());
        if (!encoder || encoder->type != AVMEDIA_TYPE_VIDEO)
            return false;
        m_pictures.codec.reset(avcodec_alloc_context3(encoder));
        AVCodecContext &codec = *m_pictures.codec;
        AVFrame &frame = *m_pictures.frame;
        frame.width = codec.width = format.width;
        frame.height = codec.height = format.height;
        frame.format = codec.pix_fmt = encoder->id == AV_CODEC_ID_MJPEG ? AV_PIX_FMT_YUVJ420P : AV_PIX_FMT_YUV420P;
        codec.framerate = {format.framesPerSecond, 1};
        codec.time_base = av_inv_q(codec.framerate);
        codec.gop_size = 2 * format.framesPerSecond;
        codec.bit_rate = format.bitRate;
        // Without a bit rate the quality is fixed and the size of the file varies with the
        // pictures.
        if (format.bitRate == 0) {
            codec.flags |= AV_CODEC_FLAG_QSCALE;
            frame.quality = codec.global_quality = FineQuality * FF_QP2LAMBDA;
        } else {
            codec.bit_rate_tolerance = format.bitRate;
        }
        m_scaler.reset(sws_getContext(codec.width, codec.height, AV_PIX_FMT_RGB32, codec.width, codec.height,
                                      codec.pix_fmt, SWS_BILINEAR | SWS_ACCURATE_RND, nullptr, nullptr, nullptr));
        // `addStream` opens the codec, so the settings above have to be complete by now.
        if (!m_scaler || !addStream(m_pictures))
            return false;
        m_pictures.stream->avg_frame_rate = codec.framerate;
        return av_frame_get_buffer(&frame, 0) >= 0;
    }

    bool openSound(const VideoFormat &format)
    {
        const bool plain = format.container == "avi";
        const AVCodec *encoder = avcodec_find_encoder(plain ? AV_CODEC_ID_PCM_S16LE : AV_CODEC_ID_WMAV2);
        // `m_sound.codec` stays null, and the other methods take that to mean there is no sound.
        if (!encoder)
            return true; // the video stays silent
        m_sound.codec.reset(avcodec_alloc_context3(encoder));
        AVCodecContext &codec = *m_sound.codec;
        AVFrame &frame = *m_sound.frame;
        frame.format = codec.sample_fmt = plain ? AV_SAMPLE_FMT_S16 : AV_SAMPLE_FMT_FLTP;
        frame.sample_rate = codec.sample_rate = SoundTrack::Rate;
        av_channel_layout_default(&codec.ch_layout, 1);
        av_channel_layout_default(&frame.ch_layout, 1);
        codec.time_base = {1, SoundTrack::Rate};
        codec.bit_rate = 96000;
        if (!addStream(m_sound))
            return false;
        // The block size is known only once the codec is open. PCM prescribes none and gives 0, so
        // 1024 is used.
        frame.nb_samples = codec.frame_size > 0 ? codec.frame_size : 1024;
        return av_frame_get_buffer(&frame, 0) >= 0;
    }

    bool addStream(Track &track)
    {
        // Must be set before the codec is opened, or its headers would not be kept apart for
        // containers that want them in the file's header.
        if (m_file->oformat->flags & AVFMT_GLOBALHEADER)
            track.codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        track.stream = avformat_new_stream(m_file.get(), nullptr);
        if (!track.stream || avcodec_open2(track.codec.get(), nullptr, nullptr) < 0)
            return false;
        track.stream->time_base = track.codec->time_base;
        return avcodec_parameters_from_context(track.stream->codecpar, track.codec.get()) >= 0;
    }

    // Computed from the total and multiplied before dividing, so that rounding does not add up
    // from frame to frame.
    int64_t samplesDue() const { return m_pictures.written * SoundTrack::Rate / m_pictures.codec->framerate.num; }

    bool writeSound()
    {
        AVFrame *frame = m_sound.frame.get();
        while (m_sound.codec && m_sound.written + frame->nb_samples <= samplesDue()) {
            if (av_frame_make_writable(frame) < 0)
                return false;
            for (int i = 0; i < frame->nb_samples; ++i)
                if (frame->format == AV_SAMPLE_FMT_S16)
                    reinterpret_cast<int16_t *>(frame->data[0])[i] = int16_t(m_mix.take() * INT16_MAX);
                else
                    reinterpret_cast<float *>(frame->data[0])[i] = m_mix.take();
            frame->pts = m_sound.written;
            m_sound.written += frame->nb_samples;
            if (!write(m_sound, frame))
                return false;
        }
        return true;
    }

    /// Without a frame, the encoder gives what it has held back.
    bool write(Track &track, const AVFrame *frame)
    {
        int result = avcodec_send_frame(track.codec.get(), frame);
        // One frame may yield no packet or several. The loop ends with EAGAIN when the encoder
        // wants more input and with EOF once it is drained; line by line these are the two good
        // endings, and other errors count as failure.
        while (result >= 0 && (result = avcodec_receive_packet(track.codec.get(), m_packet.get())) >= 0) {
            if (&track == &m_pictures)
                m_packet->duration = 1;
            else // sound that an encoder dates before the start would push the pictures back
                m_packet->dts = m_packet->pts += track.codec->initial_padding;
            // Writing the header may have changed the stream's time base, so the codec's stamps
            // are converted for each packet.
            av_packet_rescale_ts(m_packet.get(), track.codec->time_base, track.stream->time_base);
            m_packet->stream_index = track.stream->index;
            if (av_interleaved_write_frame(m_file.get(), m_packet.get()) < 0)
                return false;
        }
        return result == AVERROR(EAGAIN) || result == AVERROR_EOF;
    }

    Owned<AVFormatContext> m_file;
    Track m_pictures, m_sound;
    Owned<SwsContext> m_scaler;
    Owned<AVPacket> m_packet{av_packet_alloc()};
    SoundTrack m_mix;
};

} // namespace

// The header declares both functions with C linkage, which holds here too, so the loaded module
// can be searched for their plain names.
bool hasVideoEncoder(const char *name) { return avcodec_find_encoder_by_name(name) != nullptr; }

// When opening fails, the half-built encoder is destroyed here with what it owns; otherwise
// ownership passes to the caller.
VideoEncoder *openVideoEncoder(const char *file, const VideoFormat &format)
{
    av_log_set_level(AV_LOG_ERROR);
    auto encoder = std::make_unique<Encoder>();
    return encoder->open(file, format) ? encoder.release() : nullptr;
}
