/*
 * Makes an ImageSource from the tags that readToolTags finds, and has exiftool extract the largest
 * preview only when embedded is called.
 */
#include "metadata/images/imagesource.h"
#include "metadata/tags/exiftool.h"
#include "metadata/tags/tooltags.h"

namespace {
// For pictures that nothing here can decode. Only the preview can be shown.
class PreviewDecoder : public ImageDecoder {
public:
    PreviewDecoder(const QString &path, const QString &preview)
        : m_path(path)
        , m_preview(preview)
    {
    }
    ImageFacts facts() const override { return {}; }
    QImage decode(int) override { return {}; }
    QImage embedded(int longestSide) override
    {
        if (m_preview.isEmpty())
            return {};
        // The value of this tag is the preview itself. It has no path of its own, so it is passed
        // on as bytes.
        const DecoderRef decoder = openWithQt({{}, ExifTool::singleton().value(m_path, m_preview)});
        return decoder ? decoder->decode(longestSide) : QImage();
    }

private:
    const QString m_path;
    const QString m_preview;
};
}

std::unique_ptr<ImageSource> ImageSource::openWithTool(const QString &path)
{
    const ToolTags found = readToolTags(path);
    const PhotoTags tags = found.photoTags();
    // Without a size, the file isn't treated as a picture.
    if (tags.size.isEmpty())
        return nullptr;
    return std::unique_ptr<ImageSource>(
        new ImageSource(std::make_unique<PreviewDecoder>(path, found.largestPreview), tags));
}
