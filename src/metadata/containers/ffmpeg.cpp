#include "metadata/containers/ffmpeg.h"

#include "platform/system/modules.h"

#include <algorithm>

namespace {
constexpr int largestFrameSide = 65535;

struct ReleaseScaler {
    void operator()(SwsContext *scaler) const { ffmpeg().sws_freeContext(scaler); }
};

// By default, the scaler treats every frame as BT.601 with limited range.
void tellColors(SwsContext &scaler, const AVFrame &frame)
{
    int *source = nullptr, *target = nullptr;
    int sourceIsFull = 0, targetIsFull = 0, brightness = 0, contrast = 0, saturation = 0;
    if (ffmpeg().sws_getColorspaceDetails(
            &scaler, &source, &sourceIsFull, &target, &targetIsFull, &brightness, &contrast, &saturation)
        < 0)
        return;
    if (frame.color_range != AVCOL_RANGE_UNSPECIFIED)
        sourceIsFull = frame.color_range == AVCOL_RANGE_JPEG;
    ffmpeg().sws_setColorspaceDetails(&scaler, ffmpeg().sws_getCoefficients(frame.colorspace), sourceIsFull,
        target, targetIsFull, brightness, contrast, saturation);
}
}

const FfmpegCalls &ffmpeg()
{
    static const auto *calls = platform::callsOfModule<const FfmpegCalls>("tavrolind-ffmpeg");
    if (!calls)
        qFatal("tavrolind-ffmpeg.so is missing");
    return *calls;
}

QByteArrayView sideDataOf(const AVStream &track, AVPacketSideDataType kind)
{
#if LIBAVCODEC_VERSION_INT >= AV_VERSION_INT(60, 31, 100)
    const AVCodecParameters &codec = *track.codecpar;
    const AVPacketSideData *data =
        ffmpeg().av_packet_side_data_get(codec.coded_side_data, codec.nb_coded_side_data, kind);
    return data ? QByteArrayView(data->data, qsizetype(data->size)) : QByteArrayView();
#else
    size_t size = 0;
    const uint8_t *data = ffmpeg().av_stream_get_side_data(&track, kind, &size);
    return data ? QByteArrayView(data, qsizetype(size)) : QByteArrayView();
#endif
}

AvFrame decodedPicture(AVCodecID format, QByteArrayView head, QIODevice &rest)
{
    const qint64 size = head.size() + rest.bytesAvailable();
    ffmpeg().av_log_set_level(AV_LOG_QUIET);
    const AVCodec *decoder = ffmpeg().avcodec_find_decoder(format);
    const AvCodec codec(decoder ? ffmpeg().avcodec_alloc_context3(decoder) : nullptr);
    const AvPacket packet(ffmpeg().av_packet_alloc());
    if (!codec || !packet || size > mostPacketBytes || ffmpeg().av_new_packet(packet.get(), int(size)) != 0)
        return nullptr;
    std::ranges::copy(head, packet->data);
    auto *content = reinterpret_cast<char *>(packet->data) + head.size();
    ffmpeg().av_shrink_packet(
        packet.get(), int(head.size() + std::max<qint64>(0, rest.read(content, size - head.size()))));
    codec->max_pixels = mostFramePixels;
    codec->thread_count = 1; // other files are being read at the same time
    // Otherwise, documents larger than 30,000 pixels fail.
    codec->strict_std_compliance = FF_COMPLIANCE_EXPERIMENTAL;
    AvFrame frame(ffmpeg().av_frame_alloc());
    const bool isDecoded = ffmpeg().avcodec_open2(codec.get(), decoder, nullptr) == 0
        && ffmpeg().avcodec_send_packet(codec.get(), packet.get()) == 0
        && ffmpeg().avcodec_receive_frame(codec.get(), frame.get()) == 0;
    return isDecoded ? std::move(frame) : nullptr;
}

QImage imageOfFrame(const AVFrame &frame, QSize size)
{
    const auto format = AVPixelFormat(frame.format);
    const AVPixFmtDescriptor *layout = ffmpeg().av_pix_fmt_desc_get(format);
    if (!layout || size.isEmpty() || std::max(frame.width, frame.height) > largestFrameSide)
        return {};
    const std::unique_ptr<SwsContext, ReleaseScaler> scaler(ffmpeg().sws_getContext(frame.width, frame.height,
        format, size.width(), size.height(), AV_PIX_FMT_BGRA, SWS_AREA, nullptr, nullptr, nullptr));
    // The scaler writes whole vectors, even past the end of a line.
    constexpr int vectorPixels = 32;
    QImage room(size + QSize(vectorPixels - size.width() % vectorPixels, 1),
        layout->flags & AV_PIX_FMT_FLAG_ALPHA ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (!scaler || room.isNull())
        return {};
    tellColors(*scaler, frame);
    uint8_t *const lines[AV_NUM_DATA_POINTERS] = {room.bits()};
    const int strides[AV_NUM_DATA_POINTERS] = {int(room.bytesPerLine())};
    if (ffmpeg().sws_scale(scaler.get(), frame.data, frame.linesize, 0, frame.height, lines, strides) <= 0)
        return {};
    return room.copy({{}, size});
}

QImage imageOfFrame(const AVFrame &frame, int longestSide)
{
    QSize size(frame.width, frame.height);
    if (std::max(size.width(), size.height()) > longestSide)
        size = size.scaled(longestSide, longestSide, Qt::KeepAspectRatio).expandedTo({1, 1});
    return imageOfFrame(frame, size);
}
