#include "metadata/containers/ffmpeg.h"

extern "C" {
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

namespace {
constexpr int largestFrameSide = 65535;

struct ReleaseScaler {
    void operator()(SwsContext *scaler) const { sws_freeContext(scaler); }
};

// Unless it is told, the scaler takes every frame for BT.601 in limited range.
void tellColors(SwsContext &scaler, const AVFrame &frame)
{
    int *source = nullptr, *target = nullptr;
    int sourceIsFull = 0, targetIsFull = 0, brightness = 0, contrast = 0, saturation = 0;
    if (sws_getColorspaceDetails(
            &scaler, &source, &sourceIsFull, &target, &targetIsFull, &brightness, &contrast, &saturation)
        < 0)
        return;
    if (frame.color_range != AVCOL_RANGE_UNSPECIFIED)
        sourceIsFull = frame.color_range == AVCOL_RANGE_JPEG;
    sws_setColorspaceDetails(&scaler, sws_getCoefficients(frame.colorspace), sourceIsFull, target,
        targetIsFull, brightness, contrast, saturation);
}
}

QImage imageOfFrame(const AVFrame &frame, QSize size)
{
    const auto format = AVPixelFormat(frame.format);
    const AVPixFmtDescriptor *layout = av_pix_fmt_desc_get(format);
    if (!layout || size.isEmpty() || std::max(frame.width, frame.height) > largestFrameSide)
        return {};
    const std::unique_ptr<SwsContext, ReleaseScaler> scaler(sws_getContext(frame.width, frame.height, format,
        size.width(), size.height(), AV_PIX_FMT_BGRA, SWS_AREA, nullptr, nullptr, nullptr));
    // The scaler writes whole vectors, also past the end of a line.
    constexpr int vectorPixels = 32;
    QImage room(size + QSize(vectorPixels - size.width() % vectorPixels, 1),
        layout->flags & AV_PIX_FMT_FLAG_ALPHA ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (!scaler || room.isNull())
        return {};
    tellColors(*scaler, frame);
    uint8_t *const lines[AV_NUM_DATA_POINTERS] = {room.bits()};
    const int strides[AV_NUM_DATA_POINTERS] = {int(room.bytesPerLine())};
    if (sws_scale(scaler.get(), frame.data, frame.linesize, 0, frame.height, lines, strides) <= 0)
        return {};
    return room.copy({{}, size});
}
