#pragma once

#include "platform/ffmpeg/ffmpegcalls.h"

#include <QIODevice>
#include <QImage>
#include <limits>
#include <memory>

const FfmpegCalls &ffmpeg();

// Smart pointers for objects of the FFmpeg libraries.
template <auto release>
struct AvRelease {
    template <typename T>
    void operator()(T *object) const
    {
        (ffmpeg().*release)(&object);
    }
};
using AvCodec = std::unique_ptr<AVCodecContext, AvRelease<&FfmpegCalls::avcodec_free_context>>;
using AvFrame = std::unique_ptr<AVFrame, AvRelease<&FfmpegCalls::av_frame_free>>;
using AvPacket = std::unique_ptr<AVPacket, AvRelease<&FfmpegCalls::av_packet_free>>;

inline constexpr int64_t mostFramePixels = 512 << 20;
inline constexpr int64_t mostPacketBytes = std::numeric_limits<int>::max() - AV_INPUT_BUFFER_PADDING_SIZE;

// What the file says about a track beyond its format, such as how to turn the picture.
QByteArrayView sideDataOf(const AVStream &track, AVPacketSideDataType kind);

// Decodes a picture whose format has no container, from `head` and everything that remains in `rest`. Null if
// the picture is damaged.
AvFrame decodedPicture(AVCodecID format, QByteArrayView head, QIODevice &rest);

// Converts a frame with its own color space and scales it to this size. Null on failure.
QImage imageOfFrame(const AVFrame &frame, QSize size);
QImage imageOfFrame(const AVFrame &frame, int longestSide); // never enlarged
