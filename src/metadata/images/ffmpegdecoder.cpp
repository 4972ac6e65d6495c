#include "metadata/images/imagedecoder.h"

#include "metadata/containers/trackdecoder.h"

namespace {
// The properties of these formats are known only after decoding, so the picture is decoded once and kept.
class FfmpegDecoder : public ImageDecoder {
public:
    explicit FfmpegDecoder(AvFrame frame)
        : m_frame(std::move(frame))
    {
    }

    ImageFacts facts() const override
    {
        const AVPixFmtDescriptor *format = ffmpeg().av_pix_fmt_desc_get(AVPixelFormat(m_frame->format));
        ImageFacts facts;
        facts.size = QSize(m_frame->width, m_frame->height);
        facts.depth = format->flags & AV_PIX_FMT_FLAG_PAL ? 8 : format->comp[0].depth;
        facts.model = format->nb_components < 3 ? ColorModel::Gray : ColorModel::Rgb;
        return facts;
    }

    QImage decode(int longestSide) override { return imageOfFrame(*m_frame, longestSide); }

private:
    const AvFrame m_frame;
};
}

DecoderRef openWithFfmpeg(const ImageFile &file)
{
    const auto container = MediaContainer::open(file.device(), "j2k_pipe,jpegxl_pipe,exr_pipe,dpx_pipe,fits");
    AVStream *picture = container ? container->firstTrack(AVMEDIA_TYPE_VIDEO) : nullptr;
    AvFrame frame = picture ? TrackDecoder(*container, *picture).next() : nullptr;
    return frame ? std::make_unique<FfmpegDecoder>(std::move(frame)) : nullptr;
}

DecoderRef openTarga(const ImageFile &file)
{
    constexpr int placeOfOpacity = 17, bitsOfOpacity = 15;
    const std::unique_ptr<QIODevice> device = file.device();
    AvFrame frame = device ? decodedPicture(AV_CODEC_ID_TARGA, {}, *device) : nullptr;
    // The fourth byte of a pixel is transparency only if the header says how many bits it has.
    if (frame && frame->format == AV_PIX_FMT_BGRA && !(file.firstBytes()[placeOfOpacity] & bitsOfOpacity))
        frame->format = AV_PIX_FMT_BGR0;
    return frame ? std::make_unique<FfmpegDecoder>(std::move(frame)) : nullptr;
}
