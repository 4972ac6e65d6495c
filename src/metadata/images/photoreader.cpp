/*
 * Turns an opened picture into the record that a catalog keeps: size, depth and resolution, packed
 * metadata, and a JPEG thumbnail if one is wanted. The main reader gathers EXIF, IPTC and XMP
 * values in one PhotoRecords, which each step adds to or corrects, and packs it into the result
 * once they are done. The thumbnail comes last and can be analyzed for text, labels and faces
 * before it is compressed. A shorter path reads a sidecar alone and fills only the packed records.
 */
#include "metadata/images/photoreader.h"

#include "core/base/results.h"
#include "core/formats/jpegdata.h"
#include "core/text/strings.h"
#include "metadata/client/metadataprefs.h"
#include "metadata/readers/readers.h"
#include "metadata/tags/photorecords.h"
#include "metadata/xmp/xmpreading.h"
#include "vision/seen.h"
#include "vision/vision.h"

#include <cmath>

namespace {
// Applies only to thumbnails with a byte limit; the others take their quality from the
// preferences.
constexpr double usualQuality = 0.2;
constexpr int largestSide = 65535;

// Packs two numbers into one, the first in the upper 16 bits: 4000 and 3000 become 4000 * 65536 +
// 3000 = 262147000. Both are clamped first, since a larger low number would spill into the high
// one.
quint32 halves(int high, int low)
{
    return quint32(qBound(0, high, largestSide)) << 16 | quint32(qBound(0, low, largestSide));
}

// Returns the number of the TIFF variant; see MediaType::Tiff.
quint16 tiffVariant(const ImageFacts &facts)
{
    // The numbers are stored, so their order matters: Gray4 is 2, Gray8 is 3, Cmyk32 is 6, Rgb48
    // is 7 and Rgb24 is 8.
    enum { BlackAndWhite = 1, Gray4, Gray8, Rgb32 = 5, Cmyk32, Rgb48, Rgb24 };
    switch (facts.model) {
    case ColorModel::Cmyk:
        return facts.depth == 8 ? Cmyk32 : Rgb24;
    case ColorModel::Rgb:
        return facts.depth == 8 ? Rgb24 : facts.depth == 16 ? Rgb48 : Rgb32;
    case ColorModel::Gray:
        return facts.depth == 1 ? BlackAndWhite : facts.depth == 4 ? Gray4 : facts.depth == 8 ? Gray8 : Rgb24;
    default:
        return facts.depth == 1 ? BlackAndWhite : Rgb24;
    }
}

bool endsWith(const QString &path, std::initializer_list<const char *> suffixes)
{
    return std::any_of(suffixes.begin(), suffixes.end(),
        [&](const char *suffix) { return path.endsWith(QLatin1String(suffix), Qt::CaseInsensitive); });
}

tmMediaInfo mediaInfoFor(const ImageFacts &facts, const QString &path)
{
    tmMediaInfo info = mediaInfoOf(facts);
    if (endsWith(path, {"jpg", "jpeg"}) && facts.model == ColorModel::Cmyk)
        info.tmmiValue2 = 1;
    if (endsWith(path, {"tif", "tiff"})) {
        info.tmmiType = MediaType::Tiff;
        // For TIFF files, the variant replaces the bit depth that mediaInfoOf put here.
        info.tmmiSortValue1 = tiffVariant(facts);
    }
    return info;
}

void readXmp(const QString &path, PhotoRecords &records, QByteArray *content)
{
    QString text;
    catalogAddXMPDataFromPath(path,
        {.iptc = &records.iptc, .exif = &records.exif, .details = &records.details, .content = &text},
        EmbeddedXmp::Read);
    *content = PMRStringGetUTF8Bytes(text);
}

void dropRepeatedDescription(PhotoRecords &records)
{
    QString &description = records.exif.exifStrings[ExifText::ImageDescription];
    if (PMRStringCompare(description, records.iptc.texts[IptcText::Caption], false) == 0)
        description.clear();
}

void addWhatIsSeen(const QImage &picture, cgSimpleResult *result)
{
    constexpr float leastOfText = 0.3f;
    if (const auto lines = vision().text(picture, leastOfText); lines && !lines->isEmpty())
        result->textContentData = lines->join(' ').toUtf8();
    ItemDetails &details = result->itemExtrasFDA;
    if (const auto labels = vision().labels(picture); labels && !labels->isEmpty())
        details.setText(ItemDetail::AutomaticTags, Seen::tagLines(*labels));
    if (const auto faces = vision().faces(picture)) {
        const Seen::Flag found = faces->isEmpty() ? Seen::LookedForFaces : Seen::AFace;
        // Three outcomes stay distinct: if the search fails, no flag is set; if it finds nobody,
        // only LookedForFaces; if it finds someone, AFace as well. Flags that were there before
        // are kept.
        details.setNumber(
            ItemDetail::MoreFlags, details.number(ItemDetail::MoreFlags) | Seen::LookedForFaces | found);
    }
}

void addThumbnail(ImageSource &source, const cgSimpleParam &param, cgSimpleResult *result)
{
    // Limited before the conversion, because a huge unsigned size would turn negative as an int.
    const int size = int(std::min(param.thumbSize, quint32(largestSide)));
    // A byte limit takes precedence: this path uses the full picture, whatever the preference for
    // embedded thumbnails says, and skips the analysis.
    if (param.thumbMaxBytes) {
        result->visualThumbnail = caThumbnailFromFileMaxSize(source, size, param.thumbMaxBytes, usualQuality);
        return;
    }
    const bool embedded = !Prefs::ignoreEXIFThumbnails.get();
    const QImage thumbnail =
        source.thumbnail(size, embedded ? ImageSource::EmbeddedOrFull : ImageSource::Full);
    if (param.analyzeImage)
        addWhatIsSeen(thumbnail, result);
    result->visualThumbnail = pmrThumbMakeJPGData(thumbnail);
}
}

tmMediaInfo mediaInfoOf(const ImageFacts &facts)
{
    tmMediaInfo info;
    info.tmmiSortValue1 = quint16(facts.depth);
    info.tmmiSortValue2 = halves(facts.size.width(), facts.size.height());
    // If only the horizontal resolution is known, it counts for both directions: 300 and 0 are
    // stored as 300 and 300.
    info.tmmiValue1 =
        halves(facts.dotsPerInchX, facts.dotsPerInchY ? facts.dotsPerInchY : facts.dotsPerInchX);
    return info;
}

double thumbnailQuality()
{
    // Read once per process, so a changed preference takes effect only after a restart.
    static const double quality = Prefs::thumbnailQuality.get() / 100.0;
    return quality;
}

QByteArray pmrThumbMakeJPGData(const QImage &image)
{
    return jpegData(image, thumbnailQuality());
}

QByteArray thumbnailData(ImageSource &source, quint32 longestSide)
{
    return pmrThumbMakeJPGData(
        source.thumbnail(int(std::min(longestSide, quint32(largestSide))), ImageSource::Full));
}

int miCGImageReadThumbnailAndMetadata(
    ImageSource &source, const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    // Checked before anything is written, so the result is untouched on this error.
    if (source.facts().size.isEmpty())
        return Result::NothingFound;
    result->mediaInfo = mediaInfoFor(source.facts(), path);
    PhotoRecords records;
    // The order matters: each step sees what the earlier ones left in the records, and the date of
    // the last edit is considered only after the tags and XMP have been read. Packing must stay
    // last, or later changes wouldn't reach the result.
    thumbCreateExifAndIPTCData(source.tags(), records);
    source.complete(records.exif);
    readXmp(path, records, &result->textContentData);
    fallBackOnDateOfLastEdit(source.tags(), records.exif);
    miReadVeridaneTaggerFile(path, records.details);
    dropRepeatedDescription(records);
    packRecords(records, result);
    if (param.thumbSize)
        addThumbnail(source, param, result);
    return 0;
}

int readSidecarRecords(const QString &path, cgSimpleResult *result)
{
    PhotoRecords records;
    const int error = catalogAddXMPDataFromPath(path,
        {.iptc = &records.iptc, .exif = &records.exif, .details = &records.details}, EmbeddedXmp::Ignore);
    // On an error, the result stays as it was.
    if (error == 0)
        packRecords(records, result);
    return error;
}

QByteArray caThumbnailFromFileMaxSize(ImageSource &source, int longestSide, quint32 mostBytes, double quality)
{
    const QImage largest = source.thumbnail(longestSide, ImageSource::Full);
    const QByteArray data = jpegData(largest, quality);
    // The first attempt is kept if it fits, even exactly; only larger data goes through the search
    // for a smaller version, which starts from the same decoded picture.
    return data.size() <= qsizetype(mostBytes)
        ? data
        : dataFromNSImageMaxBytes(largest, longestSide, mostBytes, quality);
}
