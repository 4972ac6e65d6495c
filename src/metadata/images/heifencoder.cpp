/*
 * Encodes a QImage as a HEIC file in memory. heicData() gets an encoder, has heifPicture() copy
 * the pixels and the color profile into a libheif image, and encodes that into a context. EXIF and
 * XMP are attached to the handle that encoding returns, so they come after it, but before the
 * context is written out through appendTo(). If one of these steps fails, the result is an empty
 * array.
 */
#include "metadata/images/heiflibrary.h"
#include "metadata/images/pictureencoder.h"

#include <QColorSpace>
#include <cstring>

static bool succeeded(const heif_error &error)
{
    return error.code == heif_error_Ok;
}

static HeifPicture heifPicture(const QImage &picture)
{
    const bool hasAlpha = picture.hasAlphaChannel();
    // These formats store the channels as bytes in the order R, G, B and perhaps A, as libheif's
    // interleaved planes do.
    const QImage pixels = picture.convertToFormat(hasAlpha ? QImage::Format_RGBA8888 : QImage::Format_RGB888);
    const int width = pixels.width(), height = pixels.height();
    constexpr int bitsOfChannel = 8;
    heif_image *image = nullptr;
    if (!succeeded(heif_image_create(width, height, heif_colorspace_RGB,
            hasAlpha ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB, &image)))
        return nullptr;
    HeifPicture result(image);
    if (!succeeded(heif_image_add_plane(image, heif_channel_interleaved, width, height, bitsOfChannel)))
        return nullptr;
    int stride = 0;
    uint8_t *rows = heif_image_get_plane(image, heif_channel_interleaved, &stride);
    // Rows are copied one at a time, because the two images may pad them differently: 5 RGB pixels
    // take 15 bytes, but QImage uses 16 for the row.
    const auto rowSize = size_t(width) * (hasAlpha ? 4 : 3);
    for (int y = 0; y < height; ++y)
        std::memcpy(rows + qsizetype(y) * stride, pixels.constScanLine(y), rowSize);
    const QByteArray profile = picture.colorSpace().iccProfile();
    if (!profile.isEmpty())
        heif_image_set_raw_color_profile(image, "prof", profile.constData(), size_t(profile.size()));
    return result;
}

// libheif calls this with the last argument of heif_context_write() as `file`. Appending joins the
// pieces if the data comes in several calls.
static heif_error appendTo(heif_context *, const void *bytes, size_t size, void *file)
{
    static_cast<QByteArray *>(file)->append(static_cast<const char *>(bytes), qsizetype(size));
    return {heif_error_Ok, heif_suberror_Unspecified, ""};
}

QByteArray heicData(const QImage &picture, int quality, const QByteArray &exif, const QByteArray &xmp)
{
    const HeifContext context(heif_context_alloc());
    heif_encoder *encoder = nullptr;
    if (!succeeded(heif_context_get_encoder_for_format(context.get(), heif_compression_HEVC, &encoder)))
        return {};
    const HeifEncoder encoderRef(encoder);
    heif_encoder_set_lossy_quality(encoder, quality);
    heif_encoder_set_parameter_string(encoder, "preset", "veryfast"); // the default preset is much slower
    const HeifPicture image = heifPicture(picture);
    heif_image_handle *handle = nullptr;
    // `image` is null if heifPicture() failed, so it is checked before encoding.
    if (!image
        || !succeeded(heif_context_encode_image(context.get(), image.get(), encoder, nullptr, &handle)))
        return {};
    const HeifHandle handleRef(handle);
    if (!exif.isEmpty()
        && !succeeded(
            heif_context_add_exif_metadata(context.get(), handle, exif.constData(), int(exif.size()))))
        return {};
    if (!xmp.isEmpty()
        && !succeeded(heif_context_add_XMP_metadata(context.get(), handle, xmp.constData(), int(xmp.size()))))
        return {};
    QByteArray file;
    heif_writer writer{1, appendTo};
    return succeeded(heif_context_write(context.get(), &writer, &file)) ? file : QByteArray();
}
