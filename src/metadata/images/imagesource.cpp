/*
 * Chooses a decoder for a picture, combines its facts with the tags and delivers small upright
 * pictures. The static open() functions read the tags and let openDecoder() judge the first bytes,
 * then the name. The constructor fills gaps in the decoder's facts and settles the orientation
 * once. Later, thumbnail() and embedded() turn the decoded pictures upright, so that they agree
 * with the size in facts().
 */
#include "metadata/images/imagesource.h"

#include "catalog/media/filekinds.h"
#include "metadata/tags/tooltags.h"

#include <QColorSpace>
#include <QTransform>
#include <cmath>

namespace {
using Opener = DecoderRef (*)(const ImageFile &);

// The first entry whose bytes are found at its offset wins, so the order matters: a file with
// "ftypcrx " at offset 4 matches both "crx " and "ftyp", and must reach the raw decoder.
struct Signature {
    int offset;
    QByteArrayView bytes;
    Opener open;
};

// Qt opens files with any other signature.
constexpr Signature signatures[] = {
    {8, "crx ", openRaw},
    {4, "ftyp", openHeif},
    {0, "8BPS", openPhotoshop},
    {4, "jP  ", openWithFfmpeg},
    {0, "\xFF\x4F\xFF\x51", openWithFfmpeg},
    {4, "JXL ", openWithFfmpeg},
    {0, "\xFF\x0A", openWithFfmpeg},
    {0, "\x76\x2F\x31\x01", openWithFfmpeg},
    {0, "SDPX", openWithFfmpeg},
    {0, "XPDS", openWithFfmpeg},
    {0, "SIMPLE  =", openWithFfmpeg},
    {0, "#?R", openRadiance},
};

// Many raw formats look like a TIFF file with a tiny preview.
bool mayBeRaw(const QByteArray &firstBytes, const QString &name)
{
    // The signature of a JPEG or PNG file outweighs a raw suffix in the name.
    if (firstBytes.startsWith("\xFF\xD8") || firstBytes.startsWith("\x89PNG"))
        return false;
    return fileKinds(name) & (FileKind::CameraRaw | FileKind::MetadataToolRaw);
}

// Shows the preview of a raw file that the raw decoder cannot open.
class PreviewOnly : public ImageDecoder {
public:
    explicit PreviewOnly(DecoderRef decoder)
        : m_decoder(std::move(decoder))
    {
    }
    // Empty facts make completed() take the size and depth from the tags; the preview's own size
    // would be wrong for the photo.
    ImageFacts facts() const override { return {}; } // the tags describe the photo
    QImage decode(int longestSide) override { return m_decoder->decode(longestSide); }

private:
    const DecoderRef m_decoder;
};

DecoderRef openDecoder(const ImageFile &file, const QString &name)
{
    const QByteArray firstBytes = file.firstBytes();
    if (firstBytes.isEmpty())
        return nullptr;
    for (const Signature &signature : signatures) {
        // A matching signature is final: if its decoder returns null, no other one is tried.
        if (firstBytes.mid(signature.offset).startsWith(signature.bytes))
            return signature.open(file);
    }
    if (fileKinds(name) & FileKind::Tga) { // Qt mistakes some Targa files for mouse cursors
        if (DecoderRef targa = openTarga(file))
            return targa;
    }
    if (!mayBeRaw(firstBytes, name))
        return openWithQt(file);
    // Comes before Qt, which might open just the tiny preview of a raw file and take it for the
    // photo.
    if (DecoderRef raw = openRaw(file))
        return raw;
    DecoderRef preview = openWithQt(file);
    return preview ? std::make_unique<PreviewOnly>(std::move(preview)) : nullptr;
}

int dotsPerInch(const PhotoTags &tags, const char *key, int otherwise)
{
    constexpr int none = 1, centimetres = 3;
    constexpr double centimetresPerInch = 2.54;
    const double dots = tags.tiff.value(key).toDouble();
    const int unit = tags.tiff.value("ResolutionUnit").toInt();
    if (!(dots > 0) || unit == none) // without a unit, the numbers are just a ratio
        return otherwise;
    // A missing unit reads as 0 and counts as inches. For example, 118.11 dots per centimeter
    // become 300 per inch.
    const double factor = unit == centimetres ? centimetresPerInch : 1;
    return int(std::lround(std::min(dots * factor, 65535.0)));
}

// A tag with several values can be a list or text: both the list 8, 8, 8 and "8 8 8" give 8. A
// missing value gives 0.
int firstNumber(const QVariant &value)
{
    return value.typeId() == QMetaType::QVariantList ? value.toList().value(0).toInt()
                                                     : value.toString().section(' ', 0, 0).toInt();
}

ColorModel modelOf(const PhotoTags &tags)
{
    // The default of -1 keeps a missing tag from being read as 0, which means gray.
    switch (tags.tiff.value("PhotometricInterpretation", -1).toInt()) {
    case 0:
    case 1:
        return ColorModel::Gray;
    case 2: // RGB
    case 3: // palette
    case 6: // YCbCr
        return ColorModel::Rgb;
    case 5:
        return ColorModel::Cmyk;
    default:
        return ColorModel::Other;
    }
}

// For size, depth and color model, the decoder's values win and the tags only fill gaps. For the
// resolution it is the other way round: the decoder's value is used only if the tags have none.
ImageFacts completed(ImageFacts facts, const PhotoTags &tags)
{
    if (facts.size.isEmpty())
        facts.size = tags.size;
    if (facts.size.isEmpty())
        facts.size = {tags.exif.value("PixelXDimension").toInt(), tags.exif.value("PixelYDimension").toInt()};
    if (facts.depth == 0)
        facts.depth = std::max(1, firstNumber(tags.tiff.value("BitsPerSample")));
    if (facts.model == ColorModel::Other)
        facts.model = modelOf(tags);
    facts.dotsPerInchX = dotsPerInch(tags, "XResolution", facts.dotsPerInchX);
    facts.dotsPerInchY = dotsPerInch(tags, "YResolution", facts.dotsPerInchY);
    return facts;
}
}

// Exiv2 doesn't support the two formats for files over 4 GB: PSB and BigTIFF.
static PhotoTags tagsOf(const QString &path)
{
    const QByteArray firstBytes = ImageFile{path, {}}.firstBytes();
    // Version 2 after the signature marks a PSB file. The views here need explicit lengths,
    // because a view of a literal would end at its first zero byte.
    if (firstBytes.startsWith(QByteArrayView("8BPS\0\2", 6)))
        return readPhotoTags(headOfLargeDocument(path));
    const bool isBigTiff = firstBytes.startsWith(QByteArrayView("II+\0", 4))
        || firstBytes.startsWith(QByteArrayView("MM\0+", 4));
    return isBigTiff ? readToolTags(path).photoTags() : readPhotoTags(path);
}

// An orientation tells where the first row and the first column of the stored picture belong. For example, 6
// means right and top.
QImage turnedUpright(const QImage &image, int orientation)
{
    struct Turn {
        int angle;
        bool mirror; // before rotating
    };
    // The index is the orientation. For 6, turning by 90 degrees clockwise moves the first row to
    // the right and the first column to the top. For 5, the picture is mirrored left to right
    // first, then turned by 270 degrees.
    static constexpr Turn turns[] = {{}, {0, false}, {0, true}, {180, false}, {180, true}, {270, true},
        {90, false}, {90, true}, {270, false}};
    if (orientation <= 1 || orientation >= int(std::size(turns)) || image.isNull())
        return image;
    const Turn &turn = turns[orientation];
    const QImage mirrored = turn.mirror ? image.mirrored(true, false) : image;
    QImage turned = turn.angle ? mirrored.transformed(QTransform().rotate(turn.angle)) : mirrored;
    turned.setColorSpace(image.colorSpace()); // transformed() drops it
    return turned;
}

// `m_facts` is computed from the members `m_decoder` and `m_tags`, since the parameters have been
// moved from by then. So it must stay declared after both.
ImageSource::ImageSource(DecoderRef decoder, PhotoTags tags)
    : m_decoder(std::move(decoder))
    , m_tags(std::move(tags))
    , m_facts(completed(m_decoder ? m_decoder->facts() : ImageFacts(), m_tags))
{
    constexpr int firstTurned = 5;
    m_orientation = m_facts.orientation ? m_facts.orientation : m_tags.orientation();
    // Orientations 5 to 8 swap the sides: a stored size of 4000 x 3000 becomes 3000 x 4000.
    if (m_orientation >= firstTurned)
        m_facts.size.transpose();
    m_facts.orientation = 1;
}

std::unique_ptr<ImageSource> ImageSource::open(const ImageFile &file, const QString &name, PhotoTags tags)
{
    DecoderRef decoder = openDecoder(file, name);
    // Without a decoder, tags that include a size are still enough for an object that offers
    // metadata.
    if (!decoder && tags.size.isEmpty())
        return nullptr;
    return std::unique_ptr<ImageSource>(new ImageSource(std::move(decoder), std::move(tags)));
}

std::unique_ptr<ImageSource> ImageSource::open(const QString &path)
{
    return open({path, {}}, path, tagsOf(path));
}

std::unique_ptr<ImageSource> ImageSource::open(const QByteArray &file, const QString &name)
{
    return open({{}, file}, name, readPhotoTags(file));
}

void ImageSource::complete(exifDataRecord &exif) const
{
    if (m_decoder)
        m_decoder->complete(exif);
}

// Embedded previews of some cameras have black bars, because the photo has another shape.
bool ImageSource::hasShapeOfAll(const QImage &image) const
{
    // Raw photos have a few more pixels at the edges.
    const double tolerance = std::max(2.0, std::max(image.width(), image.height()) / 100.0);
    if (image.isNull() || m_facts.size.isEmpty())
        return !image.isNull();
    // Fits the photo's shape to the picture's width, then to its height; one match is enough. For
    // a photo of 6000 x 4000, a picture of 160 x 120 would have to be about 107 high or 180 wide.
    // Both are off by more than the tolerance of 2, so it is rejected.
    const double height = double(image.width()) * m_facts.size.height() / m_facts.size.width();
    const double width = double(image.height()) * m_facts.size.width() / m_facts.size.height();
    return std::abs(height - image.height()) <= tolerance || std::abs(width - image.width()) <= tolerance;
}

QImage ImageSource::embedded(int longestSide)
{
    QImage best = m_decoder ? turnedUpright(m_decoder->embedded(longestSide), m_orientation) : QImage();
    if (hasShapeOfAll(best))
        return best;
    if (m_tags.thumbnail.isEmpty())
        return {};
    const DecoderRef decoder = openWithQt({{}, m_tags.thumbnail});
    // Uses the orientation from the tags, not m_orientation, which may come from a decoder that
    // has already turned its own pictures.
    best = decoder ? turnedUpright(decoder->decode(longestSide), m_tags.orientation()) : QImage();
    return hasShapeOfAll(best) ? best : QImage();
}

QImage ImageSource::thumbnail(int longestSide, Part part)
{
    QImage small;
    if (part == EmbeddedOrFull) {
        small = embedded(longestSide);
        // If 256 is wanted, an embedded picture of 160 x 120 is too small. It is kept in case the
        // full picture cannot be decoded.
        if (std::max(small.width(), small.height()) >= longestSide)
            return small;
    }
    const QImage full = m_decoder ? m_decoder->decode(longestSide) : QImage();
    if (!full.isNull())
        return turnedUpright(full, m_orientation);
    // With `Full`, the embedded picture hasn't been looked up yet, so this is where it serves as
    // the last resort.
    return small.isNull() ? embedded(longestSide) : small;
}
