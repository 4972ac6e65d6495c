#include "metadata/images/imagedecoder.h"

#include <QIODevice>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

namespace {
constexpr int largestFrameSide = 65535;
constexpr int64_t mostPixels = 512 << 20;

template <auto release>
struct Release {
    template <typename T>
    void operator()(T *object) const
    {
        release(&object);
    }
};
using Codec = std::unique_ptr<AVCodecContext, Release<avcodec_free_context>>;
using Frame = std::unique_ptr<AVFrame, Release<av_frame_free>>;
using Packet = std::unique_ptr<AVPacket, Release<av_packet_free>>;
struct ReleaseScaler {
    void operator()(SwsContext *scaler) const { sws_freeContext(scaler); }
};

int readFile(void *file, uint8_t *buffer, int size)
{
    const qint64 count = static_cast<QIODevice *>(file)->read(reinterpret_cast<char *>(buffer), size);
    return count > 0 ? int(count) : count == 0 ? AVERROR_EOF : AVERROR(EIO);
}

int64_t seekFile(void *file, int64_t offset, int whence)
{
    auto *device = static_cast<QIODevice *>(file);
    if (whence == AVSEEK_SIZE)
        return device->size();
    if (whence == SEEK_CUR)
        offset += device->pos();
    else if (whence == SEEK_END)
        offset += device->size();
    return device->seek(offset) ? offset : AVERROR(EIO);
}

// An open container with the picture as its only stream.
class Container {
public:
    explicit Container(QIODevice &file)
    {
        constexpr int bufferSize = 64 << 10;
        m_io = avio_alloc_context(
            static_cast<uint8_t *>(av_malloc(bufferSize)), bufferSize, 0, &file, readFile, nullptr, seekFile);
        m_format = avformat_alloc_context();
        m_format->pb = m_io;
        if (avformat_open_input(&m_format, nullptr, nullptr, nullptr) != 0) // frees it when it fails
            m_format = nullptr;
    }
    ~Container()
    {
        avformat_close_input(&m_format);
        av_freep(&m_io->buffer);
        avio_context_free(&m_io);
    }
    Container(const Container &) = delete;

    AVFormatContext *operator->() const { return m_format; }
    AVFormatContext *get() const { return m_format; }
    explicit operator bool() const { return m_format && m_format->nb_streams > 0; }

private:
    AVIOContext *m_io = nullptr;
    AVFormatContext *m_format = nullptr;
};

Codec openCodec(const AVStream &stream)
{
    const AVCodec *codec = avcodec_find_decoder(stream.codecpar->codec_id);
    Codec context(codec ? avcodec_alloc_context3(codec) : nullptr);
    if (!context || avcodec_parameters_to_context(context.get(), stream.codecpar) < 0)
        return nullptr;
    context->max_pixels = mostPixels;
    context->thread_count = 1; // other files are being read beside this one
    AVDictionary *options = nullptr;
    av_dict_set(&options, "apply_trc", "iec61966_2_1", 0); // OpenEXR holds light, not what screens show
    const int error = avcodec_open2(context.get(), codec, &options);
    av_dict_free(&options);
    return error == 0 ? std::move(context) : nullptr;
}

Frame firstFrame(const Container &container)
{
    const Codec codec = openCodec(*container->streams[0]);
    const Packet packet(av_packet_alloc());
    Frame frame(av_frame_alloc());
    if (!codec || !packet || !frame)
        return nullptr;
    while (av_read_frame(container.get(), packet.get()) == 0) {
        const bool sent = packet->stream_index == 0 && avcodec_send_packet(codec.get(), packet.get()) == 0;
        av_packet_unref(packet.get());
        if (sent && avcodec_receive_frame(codec.get(), frame.get()) == 0)
            return frame;
    }
    avcodec_send_packet(codec.get(), nullptr);
    return avcodec_receive_frame(codec.get(), frame.get()) == 0 ? std::move(frame) : nullptr;
}

QImage imageOf(const AVFrame &frame, int longestSide)
{
    QSize size(frame.width, frame.height);
    if (size.isEmpty() || size.width() > largestFrameSide || size.height() > largestFrameSide)
        return {};
    if (std::max(size.width(), size.height()) > longestSide)
        size = size.scaled(longestSide, longestSide, Qt::KeepAspectRatio).expandedTo({1, 1});
    const auto format = AVPixelFormat(frame.format);
    const std::unique_ptr<SwsContext, ReleaseScaler> scaler(sws_getContext(frame.width, frame.height, format,
        size.width(), size.height(), AV_PIX_FMT_BGRA, SWS_AREA, nullptr, nullptr, nullptr));
    const bool isTransparent = av_pix_fmt_desc_get(format)->flags & AV_PIX_FMT_FLAG_ALPHA;
    QImage image(size, isTransparent ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (!scaler || image.isNull())
        return {};
    uint8_t *const lines[] = {image.bits()};
    const int strides[] = {int(image.bytesPerLine())};
    return sws_scale(scaler.get(), frame.data, frame.linesize, 0, frame.height, lines, strides) > 0
        ? image
        : QImage();
}

// The heads of these formats are read by decoding them, so that happens once.
class FfmpegDecoder : public ImageDecoder {
public:
    explicit FfmpegDecoder(Frame frame)
        : m_frame(std::move(frame))
    {
    }

    ImageFacts facts() const override
    {
        const AVPixFmtDescriptor *format = av_pix_fmt_desc_get(AVPixelFormat(m_frame->format));
        ImageFacts facts;
        facts.size = QSize(m_frame->width, m_frame->height);
        facts.depth = format->flags & AV_PIX_FMT_FLAG_PAL ? 8 : format->comp[0].depth;
        facts.model = format->nb_components < 3 ? ColorModel::Gray : ColorModel::Rgb;
        return facts;
    }

    QImage decode(int longestSide) override { return imageOf(*m_frame, longestSide); }

private:
    const Frame m_frame;
};
}

DecoderRef openWithFfmpeg(const ImageFile &file)
{
    av_log_set_level(AV_LOG_QUIET);
    const std::unique_ptr<QIODevice> device = file.device();
    if (!device)
        return nullptr;
    const Container container(*device);
    Frame frame = container ? firstFrame(container) : nullptr;
    return frame ? std::make_unique<FfmpegDecoder>(std::move(frame)) : nullptr;
}
