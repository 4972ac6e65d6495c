#include "metadata/images/imagedecoder.h"

#include "metadata/containers/trackdecoder.h"

extern "C" {
#include <libavutil/pixdesc.h>
}

namespace {
// The heads of these formats are read by decoding them, so that happens once.
class FfmpegDecoder : public ImageDecoder {
public:
    explicit FfmpegDecoder(AvFrame frame)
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

    QImage decode(int longestSide) override
    {
        QSize size(m_frame->width, m_frame->height);
        if (std::max(size.width(), size.height()) > longestSide)
            size = size.scaled(longestSide, longestSide, Qt::KeepAspectRatio).expandedTo({1, 1});
        return imageOfFrame(*m_frame, size);
    }

private:
    const AvFrame m_frame;
};
}

DecoderRef openWithFfmpeg(const ImageFile &file)
{
    const auto container =
        MediaContainer::open(file.device(), "psd_pipe,j2k_pipe,jpegxl_pipe,exr_pipe,dpx_pipe,fits");
    AVStream *picture = container ? container->firstTrack(AVMEDIA_TYPE_VIDEO) : nullptr;
    AvFrame frame = picture ? TrackDecoder(*container, *picture).next() : nullptr;
    return frame ? std::make_unique<FfmpegDecoder>(std::move(frame)) : nullptr;
}
