/*
 * Gives each FFmpeg object the release function it needs, so that one deleter serves `Owned` for
 * them all.
 */
#pragma once
// FFmpeg's objects, freed at the end of their scope.

#include <memory>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

struct Free {
    void operator()(AVCodecContext *codec) const { avcodec_free_context(&codec); }
    void operator()(AVFrame *frame) const { av_frame_free(&frame); }
    void operator()(AVPacket *packet) const { av_packet_free(&packet); }
    void operator()(SwsContext *scaler) const { sws_freeContext(scaler); }
    void operator()(SwrContext *resampler) const { swr_free(&resampler); }
    void operator()(AVFormatContext *file) const
    {
        // An opened input closes its own file. An output does not, so its file is closed first,
        // which does nothing if `finish` already did it.
        if (file->iformat)
            return avformat_close_input(&file);
        avio_closep(&file->pb);
        avformat_free_context(file);
    }
};
template <class T> using Owned = std::unique_ptr<T, Free>;
