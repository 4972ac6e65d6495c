#pragma once

#include <QIODevice>
#include <QImage>
#include <memory>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

// Owners for what the FFmpeg libraries allocate.
template <auto release>
struct AvRelease {
    template <typename T>
    void operator()(T *object) const
    {
        release(&object);
    }
};
using AvCodec = std::unique_ptr<AVCodecContext, AvRelease<avcodec_free_context>>;
using AvFrame = std::unique_ptr<AVFrame, AvRelease<av_frame_free>>;
using AvPacket = std::unique_ptr<AVPacket, AvRelease<av_packet_free>>;

inline constexpr int64_t mostFramePixels = 512 << 20;

// The picture of a format that has no container: `head` and what is left of the file. Null when it is
// damaged.
AvFrame decodedPicture(AVCodecID format, QByteArrayView head, QIODevice &rest);

// The picture of a frame in the colours that it names, scaled to this size; null when that fails.
QImage imageOfFrame(const AVFrame &frame, QSize size);
QImage imageOfFrame(const AVFrame &frame, int longestSide); // never enlarged
