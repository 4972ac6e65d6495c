// Conditions on the picture of photos and videos.
#include "search/matchers/metadatamatchers.h"

#include "catalog/media/mediainfo.h"

#include <QSize>

namespace {
// Empty if it is unknown.
QSize pixelSize(const FindItem &item)
{
    const tmMediaInfo info = item.mediaInfo();
    const bool hasPicture = miIsPhotoMediaInfo(info) || miIsVideoMediaInfo(info);
    // Other media get an empty size, which fulfills no condition.
    return hasPicture ? QSize(int(miGetWidth(info)), int(miGetHeight(info))) : QSize(0, 0);
}

// The test gets the width and height.
template <typename Test>
RowMatcherRef makeShapeMatcher(Test test)
{
    return makeMatcher([=](const FindItem &item) {
        const QSize size = pixelSize(item);
        // A size with just one known side is empty, too. The sides are passed as 64-bit numbers
        // because tests may multiply them: 100,000 x 50,000 pixels would be too much for 32 bits.
        return !size.isEmpty() && test(qint64(size.width()), qint64(size.height()));
    });
}

qint64 width(const FindItem &item)
{
    return pixelSize(item).width();
}

qint64 height(const FindItem &item)
{
    return pixelSize(item).height();
}

constexpr NumberCondition sideConditions[] = {
    {FindPhoto::HeightMore, height, Relation::More},
    {FindPhoto::HeightLess, height, Relation::Less},
    {FindPhoto::HeightIs, height, Relation::Is},
    {FindPhoto::WidthMore, width, Relation::More},
    {FindPhoto::WidthLess, width, Relation::Less},
    {FindPhoto::WidthIs, width, Relation::Is},
};

// For TIFF files, the media information has a special number instead of the bits. 0 means that there is none.
RowMatcherRef makeDepthMatcher(quint16 bits, quint16 ofTiff)
{
    return makeMatcher([=](const FindItem &item) {
        const tmMediaInfo info = item.mediaInfo();
        // Bits16 looks for 7 in a TIFF file and for 16 in other photos. Bits8 has no number for
        // TIFF files and so never finds one.
        const quint16 wanted = info.tmmiType == MediaType::Tiff ? ofTiff : bits;
        // The check for photos is necessary because the same field has the duration of songs and
        // videos. Otherwise, a video of 24 seconds would count as a photo with 24 bits.
        return miIsPhotoMediaInfo(info) && wanted != 0 && info.tmmiSortValue1 == wanted;
    });
}

// Beginning with FindResolution::Megapixels2 and FindResolution::Small.
constexpr qint64 megapixels[] = {2, 4, 6, 8, 10, 12, 15, 20, 32};
// The longer side must come first, because makeResolutionMatcher() compares it with the longer
// side of the picture.
constexpr QSize standardSizes[] = {
    {320, 240}, {640, 480}, {768, 576}, {1280, 720}, {1920, 1080}, {3840, 2160}, {7680, 4320}};
}

RowMatcherRef makePhotoMatcher(const findQueryRow &row, const FindSettings &settings)
{
    switch (row.comparison) {
    case FindPhoto::IsLandscape:
        // Square pictures are neither landscape nor portrait, since both comparisons are strict.
        return makeShapeMatcher(std::greater());
    case FindPhoto::IsPortrait:
        return makeShapeMatcher(std::less());
    case FindPhoto::IsSquare:
        return makeShapeMatcher(std::equal_to());
    case FindPhoto::IsPanorama:
        // Takes floating-point numbers because the factor can be a fraction. With 2.5, a picture
        // 1000 pixels high must be wider than 2500. Tall, narrow pictures are never panoramas
        // here.
        return makeShapeMatcher(
            [factor = settings.panoramaFactor](double wide, double high) { return wide > high * factor; });
    case FindPhoto::BlackAndWhite:
        return makeDepthMatcher(1, 1);
    case FindPhoto::Bits8:
        return makeDepthMatcher(8, 0);
    case FindPhoto::Bits16:
        return makeDepthMatcher(16, 7);
    case FindPhoto::Bits24:
        return makeDepthMatcher(24, 8);
    case FindPhoto::HasPreview:
    case FindPhoto::HasNoPreview:
        return makeFlagMatcher(ItemFlag::HasBlocks, row.comparison == FindPhoto::HasPreview);
    default:
        return makeNumberMatcher(sideConditions, row);
    }
}

RowMatcherRef makeResolutionMatcher(const findQueryRow &row, const FindSettings &)
{
    // The first comparisons are indexes into the table. 5 stands for 12 megapixels, which 4000 x
    // 3000 just reaches.
    if (row.comparison < std::size(megapixels)) {
        return makeShapeMatcher([pixels = megapixels[row.comparison] * 1'000'000](
                                    qint64 wide, qint64 high) { return wide * high >= pixels; });
    }
    constexpr Relation relations[] = {Relation::Is, Relation::AtLeast, Relation::AtMost};
    // If the comparison is below FindResolution::Small, the unsigned result wraps around to a huge
    // number, which the next check rejects. The same check catches a negative row.number.
    const size_t standard = size_t(row.comparison) - FindResolution::Small;
    if (standard >= std::size(standardSizes) || size_t(row.number) >= std::size(relations))
        return nullptr;
    return makeShapeMatcher(
        [size = standardSizes[standard], relation = relations[row.number]](qint64 wide, qint64 high) {
            // Ignores the orientation, so 1080 x 1920 is the same as 1920 x 1080. Both sides must
            // fulfill the relation: 2000 x 1000 is neither at least nor at most 1920 x 1080.
            return holds(qMax(wide, high), relation, size.width())
                && holds(qMin(wide, high), relation, size.height());
        });
}
