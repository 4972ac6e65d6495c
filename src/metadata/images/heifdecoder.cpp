/*
 * Reads HEIF pictures through libheif and turns them into QImages. openHeif() parses the container
 * from a path or from memory and passes the context and the handle of the primary picture to the
 * decoder object. Both decode() and embedded() then run through decoded(), which makes 8-bit
 * pixels with four channels and attaches the ICC profile. Scaling comes last, in reducedTo(), so
 * the picture is decoded in full size first.
 */
#include "core/files/fileengine.h"
#include "metadata/images/heiflibrary.h"
#include "metadata/images/imagedecoder.h"

#include <QColorSpace>

namespace {
QColorSpace colorSpaceOf(const heif_image_handle *handle)
{
    const size_t size = heif_image_handle_get_raw_color_profile_size(handle);
    constexpr size_t largestProfile = 4 << 20;
    // The size comes from the file, so it is limited to 4 << 20 = 4,194,304 bytes before memory is
    // allocated for it.
    if (size == 0 || size > largestProfile)
        return {};
    QByteArray profile(qsizetype(size), '\0');
    return heif_image_handle_get_raw_color_profile(handle, profile.data()).code == heif_error_Ok
        ? QColorSpace::fromIccProfile(profile)
        : QColorSpace();
}

// Newer versions of Qt accept a profile for gray pictures only if the pixels are gray, too.
QImage withColorSpace(QImage picture, const QColorSpace &colors)
{
    picture.setColorSpace(colors);
    // Reading the color space back shows whether Qt accepted it. Pictures with an alpha channel
    // are returned as they are, because Grayscale8 would drop the opacity.
    if (picture.colorSpace() == colors || picture.hasAlphaChannel())
        return picture;
    QImage gray = picture.convertToFormat(QImage::Format_Grayscale8);
    gray.setColorSpace(colors);
    return gray.colorSpace() == colors ? gray : picture;
}

QImage decoded(const heif_image_handle *handle)
{
    // Widened to 64 bits before multiplying: 65535 x 65535 = 4,294,836,225 would overflow an int.
    const qint64 area = qint64(heif_image_handle_get_width(handle)) * heif_image_handle_get_height(handle);
    heif_image *image = nullptr;
    if (area > mostPixels)
        return {};
    if (heif_decode_image(handle, &image, heif_colorspace_RGB, heif_chroma_interleaved_RGBA, nullptr).code
        != heif_error_Ok)
        return {};
    // Owns the image from here on, so each return below releases it.
    const HeifPicture picture(image);
    int stride = 0;
    const uint8_t *pixels = heif_image_get_plane_readonly(image, heif_channel_interleaved, &stride);
    const int width = heif_image_get_width(image, heif_channel_interleaved);
    const int height = heif_image_get_height(image, heif_channel_interleaved);
    if (!pixels)
        return {};
    const auto format =
        heif_image_handle_has_alpha_channel(handle) ? QImage::Format_RGBA8888 : QImage::Format_RGBX8888;
    // The QImage constructor only wraps libheif's memory, which `picture` frees on return, so the
    // pixels must be copied.
    return withColorSpace(QImage(pixels, width, height, stride, format).copy(), colorSpaceOf(handle));
}

// libheif rotates the pictures and returns the sizes after rotation.
class HeifDecoder : public ImageDecoder {
public:
    HeifDecoder(const QByteArray &bytes, HeifContext context, HeifHandle handle)
        : m_bytes(bytes)
        , m_context(std::move(context))
        , m_handle(std::move(handle))
    {
    }

    ImageFacts facts() const override
    {
        ImageFacts facts;
        facts.size = {
            heif_image_handle_get_width(m_handle.get()), heif_image_handle_get_height(m_handle.get())};
        // The pixels are upright already. With 0, ImageSource would turn them again by the
        // orientation in the tags.
        facts.orientation = 1;
        // libheif returns a negative number if it doesn't know the depth; 0 lets ImageSource take
        // it from the tags.
        facts.depth = std::max(0, heif_image_handle_get_luma_bits_per_pixel(m_handle.get()));
        facts.model = ColorModel::Rgb;
        return facts;
    }

    QImage decode(int longestSide) override { return reducedTo(decoded(m_handle.get()), longestSide); }

    QImage embedded(int longestSide) override
    {
        heif_item_id id;
        if (heif_image_handle_get_list_of_thumbnail_IDs(m_handle.get(), &id, 1) != 1)
            return {};
        heif_image_handle *thumbnail = nullptr;
        if (heif_image_handle_get_thumbnail(m_handle.get(), id, &thumbnail).code != heif_error_Ok)
            return {};
        const HeifHandle handle(thumbnail);
        return reducedTo(decoded(thumbnail), longestSide);
    }

private:
    // Members are destroyed in reverse order: the handle, then the context, then the bytes.
    const QByteArray m_bytes; // the context may still read from them
    const HeifContext m_context;
    const HeifHandle m_handle;
};
}

DecoderRef openHeif(const ImageFile &file)
{
    constexpr int longestSide = 65535;
    HeifContext context(heif_context_alloc());
    heif_context_set_maximum_image_size_limit(context.get(), longestSide);
    // In memory, libheif reads the caller's buffer in place, so the decoder gets a QByteArray that
    // shares it.
    const heif_error error = file.path.isEmpty()
        ? heif_context_read_from_memory_without_copy(
            context.get(), file.bytes.constData(), size_t(file.bytes.size()), nullptr)
        : heif_context_read_from_file(context.get(), fileSystemPath(file.path).constData(), nullptr);
    heif_image_handle *handle = nullptr;
    if (error.code != heif_error_Ok
        || heif_context_get_primary_image_handle(context.get(), &handle).code != heif_error_Ok)
        return nullptr;
    return std::make_unique<HeifDecoder>(file.bytes, std::move(context), HeifHandle(handle));
}
