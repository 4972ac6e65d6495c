/*
 * Opens raw photos with LibRaw and supplies their facts, the developed picture, the embedded
 * preview and missing EXIF values. openRaw chooses a source in memory or on disk, limits it with
 * FiniteSource and hands it to a RawDecoder together with the LibRaw object. Opening only reads
 * the metadata; decode and embedded load their pixels later from the same source, which therefore
 * has to live as long as the decoder. A JPEG preview is passed on to openWithQt.
 */
#include "catalog/records/exifvalues.h"
#include "core/files/fileengine.h"
#include "metadata/images/imagedecoder.h"

#include <QColorSpace>
#include <QDateTime>
#include <bit>
#include <cmath>
#include <libraw/libraw.h>

namespace {
QString text(const char *characters)
{
    return QString::fromUtf8(characters).trimmed();
}

// Only fills gaps. If it is called several times for one value, the first text that isn't empty
// stays.
void fillIn(QString &value, const char *characters)
{
    if (value.isEmpty())
        value = text(characters);
}

// LibRaw trusts the counts in damaged files and could spend hours searching past the end of the file. So this
// limits the number of seeks and failed reads.
template <typename Source>
class FiniteSource : public Source {
public:
    using Source::Source;
    int seek(INT64 offset, int whence) override
    {
        // Successful seeks count too, because a search through damaged data may consist of nothing
        // else.
        spendOne();
        return Source::seek(offset, whence);
    }
    int read(void *target, size_t size, size_t count) override
    {
        const int done = Source::read(target, size, count);
        // Reads that return data cost nothing, so a large photo doesn't use up the limit.
        if (done <= 0)
            spendOne();
        return done;
    }

private:
    void spendOne()
    {
        constexpr int most = 250'000; // much more than any photo needs
        // LibRaw's own functions catch this type and return an error code, so callers here just
        // see something other than LIBRAW_SUCCESS.
        if (++m_spent > most)
            throw LIBRAW_EXCEPTION_IO_EOF;
    }

    // Never reset: opening, unpacking and reading the preview all draw on the same limit.
    int m_spent = 0;
};
using RawSource = std::unique_ptr<LibRaw_abstract_datastream>;

class RawDecoder : public ImageDecoder {
public:
    RawDecoder(RawSource source, std::unique_ptr<LibRaw> raw, const QByteArray &bytes)
        : m_bytes(bytes)
        , m_source(std::move(source))
        , m_raw(std::move(raw))
    {
    }

    ImageFacts facts() const override
    {
        ImageFacts facts;
        facts.size = size();
        facts.orientation = orientation();
        // The number of bits that the largest value needs: 4095 gives 12, and 16383 gives 14.
        facts.depth = std::bit_width(m_raw->imgdata.color.maximum);
        facts.model = ColorModel::Rgb;
        facts.whiteLevel = int(m_raw->imgdata.color.maximum);
        return facts;
    }

    QImage decode(int longestSide) override
    {
        libraw_output_params_t &how = m_raw->imgdata.params;
        const int full = std::max(size().width(), size().height());
        // A photo with 6000 pixels on its longer side has 3000 at half size. That is enough for a
        // limit of 2000, but a limit of 4000 needs the full size.
        how.half_size = full / 2 >= longestSide; // much faster, because no colors have to be interpolated
        how.use_camera_wb = 1;
        how.use_auto_wb = 0;
        how.no_auto_bright = 1;
        how.output_color = 1; // sRGB
        how.output_bps = 8;
        how.user_flip = 0; // the caller rotates the picture after scaling it down
        // The parameters have to be set before dcraw_process, which in turn needs the unpacked
        // sensor data.
        if (m_raw->unpack() != LIBRAW_SUCCESS || m_raw->dcraw_process() != LIBRAW_SUCCESS)
            return {};
        const Memory image(m_raw->dcraw_make_mem_image());
        QImage picture = image ? reducedTo(bitmap(*image), longestSide) : QImage();
        picture.setColorSpace(QColorSpace::SRgb);
        return picture;
    }

    QImage embedded(int longestSide) override
    {
        if (m_raw->unpack_thumb() != LIBRAW_SUCCESS)
            return {};
        const Memory thumbnail(m_raw->dcraw_make_mem_thumb());
        if (!thumbnail)
            return {};
        if (thumbnail->type != LIBRAW_IMAGE_JPEG)
            return reducedTo(bitmap(*thumbnail), longestSide);
        // Copies the bytes, so the decoder doesn't depend on LibRaw's memory.
        const QByteArray jpeg(reinterpret_cast<const char *>(thumbnail->data), thumbnail->data_size);
        const DecoderRef decoder = openWithQt({{}, jpeg});
        return decoder ? decoder->decode(longestSide) : QImage();
    }

    void complete(exifDataRecord &exif) const override
    {
        const libraw_data_t &data = m_raw->imgdata;
        fillIn(exif.exifStrings[ExifText::CameraMake], data.idata.make);
        fillIn(exif.exifStrings[ExifText::CameraModel], data.idata.model);
        fillIn(exif.exifStrings[ExifText::ImageDescription], data.other.desc);
        fillIn(exif.exifStrings[ExifText::Software], data.idata.software);
        fillIn(exif.exifStrings[ExifText::Artist], data.other.artist);
        fillIn(exif.exifStrings[ExifText::ImageId], data.color.ImageUniqueID);
        completeLens(exif.exifLensNameTemp);
        if (exif.exifExposureTime == 0)
            exif.exifExposureTime = exifConvGetExposureTimeFromFloat(double(data.other.shutter));
        // An aperture of 0 means that the camera didn't know it, so the field stays empty.
        if (exif.exifFNumber == 0 && data.other.aperture > 0)
            exif.exifFNumber = exifConvGetFStop({{"FNumber", double(data.other.aperture)}}, "FNumber");
        if (exif.exifFocalLength == 0)
            exif.exifFocalLength = quint32(qRound(std::max(0.0f, data.other.focal_len)));
        // Limited before the conversion, because a speed such as 102400 doesn't fit into 16 bits.
        // It is stored as 65535.
        if (exif.exifISOSpeedRating == 0)
            exif.exifISOSpeedRating = quint16(qBound(0.0f, data.other.iso_speed, 65535.0f));
        if (!exifHasCaptureDate(exif) && data.other.timestamp > 0)
            exifSetCaptureDate(exif, civilFromUnixTime(data.other.timestamp));
        if (exif.exifVersion == 0)
            exif.exifVersion = 1;
    }

private:
    // LibRaw allocates these pictures itself, so they have to be released with its own function
    // and not with delete.
    struct ClearMemory {
        void operator()(libraw_processed_image_t *image) const { LibRaw::dcraw_clear_mem(image); }
    };
    using Memory = std::unique_ptr<libraw_processed_image_t, ClearMemory>;

    QSize size() const
    {
        const libraw_image_sizes_t &sizes = m_raw->imgdata.sizes;
        // Some sensors are rotated by 45 degrees; the picture is cut out of the middle.
        if (const int slanted = m_raw->is_fuji_rotated())
            return QSize(int(slanted * M_SQRT2), int((sizes.height - slanted) * M_SQRT2));
        return QSize(sizes.width, sizes.height);
    }

    int orientation() const
    {
        // Translates LibRaw's codes into EXIF orientations. 3 is half a turn in both; LibRaw's 5
        // is a quarter turn counterclockwise, which is 8 in EXIF; 6 is a quarter turn clockwise in
        // both.
        switch (m_raw->imgdata.sizes.flip) {
        case 3:
            return 3;
        case 5:
            return 8;
        case 6:
            return 6;
        default:
            return 1;
        }
    }

    void completeLens(QString &lens) const
    {
        const libraw_lensinfo_t &info = m_raw->imgdata.lens;
        fillIn(lens, info.Lens);
        fillIn(lens, info.LensMake);
        fillIn(lens, info.makernotes.Lens);
    }

    static QImage bitmap(const libraw_processed_image_t &image)
    {
        const bool isGray = image.colors == 1;
        if (image.type != LIBRAW_IMAGE_BITMAP || image.bits != 8 || (!isGray && image.colors != 3))
            return {};
        // LibRaw's lines have no padding, while QImage would expect multiples of 4 bytes. So the
        // length is given: 101 RGB pixels take 303 bytes, not 304. The copy is needed because the
        // first QImage only borrows the memory, which is released soon after.
        return QImage(image.data, image.width, image.height, image.width * image.colors,
            isGray ? QImage::Format_Grayscale8 : QImage::Format_RGB888)
            .copy();
    }

    // The order of these three members matters. They are destroyed from last to first, so LibRaw
    // goes before its source, and the source before the bytes. This copy shares its buffer with
    // the array that the source was made from, which keeps the source's pointer valid.
    const QByteArray m_bytes; // LibRaw reads from them
    const RawSource m_source;
    const std::unique_ptr<LibRaw> m_raw;
};
}

DecoderRef openRaw(const ImageFile &file)
{
    RawSource source;
    if (file.path.isEmpty())
        source = std::make_unique<FiniteSource<LibRaw_buffer_datastream>>(
            const_cast<char *>(file.bytes.constData()), size_t(file.bytes.size()));
    else
        source =
            std::make_unique<FiniteSource<LibRaw_bigfile_datastream>>(fileSystemPath(file.path).constData());
    // Declared after the source, so that it is destroyed first if opening fails.
    auto raw = std::make_unique<LibRaw>();
    raw->set_dataerror_handler(nullptr, nullptr); // it would print to the main program's error output
    if (raw->open_datastream(source.get()) != LIBRAW_SUCCESS)
        return nullptr;
    return std::make_unique<RawDecoder>(std::move(source), std::move(raw), file.bytes);
}
