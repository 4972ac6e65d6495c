// The technical values of media files, and their stored previews.
#include "catalog/items/realitem.h"

#include "catalog/media/codecnames.h"
#include "catalog/media/mediatexts.h"
#include "core/base/format.h"
#include "core/formats/imagedata.h"
#include "core/text/strings.h"

// Shared by hasPossiblePhotoThumbnail() and thumbnail(), so that both agree on when the cover of
// the disc stands in for a missing thumbnail.
static bool showsCoverOfDisc(const RealItem &real)
{
    return real.attribute(ItemAttribute::AudioTrack) && real.liesInCatalogWith(CatalogFeature::Icon);
}

QByteArray VextalItem::storedField(ItemField::Code code) const
{
    // Nothing is cached: each call reads the field again, and the functions below decode it again.
    // If you need several values, get the record once and keep it, as dimensions() does.
    const RealItem real(*this);
    return real.isItem() ? dbGetCatItemExtraNameData(real.catID, real.catItemID, code) : QByteArray();
}

ItemDetails VextalItem::details() const
{
    return ItemDetails::decode(storedField(ItemField::Details));
}

QString VextalItem::detailString(ItemDetail::Code tag) const
{
    return details().text(tag);
}

std::optional<tmMediaInfo> VextalItem::copyMediaInfoRecord() const
{
    return tmMediaInfo::decode(storedField(ItemField::MediaInfo));
}

quint32 VextalItem::mediaWidth() const
{
    const std::optional<tmMediaInfo> info = copyMediaInfoRecord();
    return info ? miGetWidth(*info) : 0;
}

quint32 VextalItem::mediaHeight() const
{
    const std::optional<tmMediaInfo> info = copyMediaInfoRecord();
    return info ? miGetHeight(*info) : 0;
}

quint64 VextalItem::mediaDuration() const
{
    const std::optional<tmMediaInfo> info = copyMediaInfoRecord();
    // The details are read and decoded only for audio and video. Photos and files without a record
    // return 0.
    return info && (miIsAudioMediaInfo(*info) || miIsVideoMediaInfo(*info)) ? miGetDuration(*info, details())
                                                                            : 0;
}

double VextalItem::mediaFPS() const
{
    const std::optional<tmMediaInfo> info = copyMediaInfoRecord();
    if (!info || !miIsVideoMediaInfo(*info)) // for photos, this value is the resolution
        return 0;
    // The details can hold a more exact rate than the record, so they win. With 29.97 there, the
    // result is 29.97; 0 means that there is none, and the value of the record is used.
    const double exact = details().decimal(ItemDetail::FramesPerSecond);
    return exact != 0 ? exact : info->tmmiValue1;
}

QString VextalItem::dimensions() const
{
    const std::optional<tmMediaInfo> info = copyMediaInfoRecord();
    if (!info || !(miIsPhotoMediaInfo(*info) || miIsVideoMediaInfo(*info)))
        return {};
    // For example "1920 x 1080".
    return formatText("%u x %u", {miGetWidth(*info), miGetHeight(*info)});
}

QString VextalItem::VIDEOSubtitleInfo() const
{
    return miAVSubtitleDisplayStringFromCatalogString(detailString(ItemDetail::Subtitles));
}

QString VextalItem::VIDEOChaptersString() const
{
    QStringList chapters;
    for (const QString &line : detailString(ItemDetail::Chapters).split('\n')) {
        const QStringList parts = line.split('\t');
        // A chapter is a start in seconds, a tab and a title. Other lines are dropped, including
        // the single empty line that split() returns for an empty text, so a file without chapters
        // gives an empty result.
        if (parts.size() != 2)
            continue;
        const int start = PMRStringGetIntValue(parts[0]);
        // A start of 3725 gives 3725 / 3600 = 1, 62 % 60 = 2 and 3725 % 60 = 5, so "1:02:05".
        chapters << formatText("%i:%02i:%02i\t%@", {start / 3600, start / 60 % 60, start % 60, parts[1]});
    }
    return chapters.join('\n');
}

QString VextalItem::copyVideoChannelData(const QString &separator) const
{
    return miAVVideoChannelDisplayString(details().audioTracks(), separator);
}

quint64 VextalItem::mediaSortValue() const
{
    // The duration of a disc is returned without a type in the upper bits, unlike the values
    // below.
    if (isAudioCD())
        return dbGetCatalogIntegerData(catalogID(), CatalogNumber::DiscDuration);
    const std::optional<tmMediaInfo> info = copyMediaInfoRecord();
    // The type goes into the upper 32 bits, so it decides first, and the sort value only among
    // files of the same type. Type 2 with the value 500 gives 2 * 4294967296 + 500 = 8589935092.
    // The cast must come before the shift, because a 32-bit number can't be shifted by 32.
    return info ? quint64(miGetGenericType(*info)) << 32 | miGetPrimarySortValue(*info) : 0;
}

int VextalItem::compareMediaInfo(const VextalItem &other) const
{
    const quint64 mine = mediaSortValue(), theirs = other.mediaSortValue();
    // Don't subtract instead: the values are unsigned and have 64 bits, so 1 - 2 would wrap to a
    // huge number, and large differences don't fit in an int. This gives -1, 0 or 1.
    return (mine > theirs) - (mine < theirs);
}

bool VextalItem::hasPhotoThumbnail() const
{
    return RealItem(*this).attribute(ItemAttribute::HasThumbnail);
}

bool VextalItem::hasPossiblePhotoThumbnail() const
{
    return hasPhotoThumbnail() || showsCoverOfDisc(RealItem(*this));
}

QByteArray VextalItem::photoThumbnailData() const
{
    return RealItem(*this).block(BlockType::Thumbnail);
}

QImage VextalItem::thumbnail() const
{
    const RealItem real(*this);
    // Anything that isn't an item in a catalog gets its picture through photoThumbnailData(),
    // which subclasses can override.
    if (!real.isItem())
        return storedPicture(photoThumbnailData());
    const QImage stored = dbGetPreviewForCatItem(real.catID, real.catItemID);
    // A track's own picture wins; the cover is only read if there is none.
    return stored.isNull() && showsCoverOfDisc(real) ? dbGetEmbeddedCatalogIcon(real.catID) : stored;
}

bool VextalItem::hasAudioPreview() const
{
    return RealItem(*this).attribute(ItemAttribute::HasAudioPreview);
}

QByteArray VextalItem::audioPreview() const
{
    return RealItem(*this).block(BlockType::AudioPreview);
}

bool VextalItem::hasContentExcerpt() const
{
    // A loose file has no attribute to ask, so its excerpt must really be fetched, which costs
    // more than the lookup for other items.
    return isLooseFile() ? !contentExcerpt().isEmpty()
                         : RealItem(*this).attribute(ItemAttribute::HasTextExcerpt);
}

QString VextalItem::contentExcerpt() const
{
    return stringForType(StringType::Excerpt);
}
