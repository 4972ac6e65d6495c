/*
 * Answers questions about an item from the DiskFile that a subclass supplies through `file()`.
 * Texts such as the comment are taken from its stored values, the kind is worked out from its
 * record, and text types without a case here are left to VextalItem. Dates are kept as minutes and
 * become a QDateTime only when asked for.
 */
#include "metadata/ondisk/diskitem.h"

#include "catalog/media/kindtext.h"
#include "catalog/media/mediatexts.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "core/preferences/preferences.h"
#include "core/text/strings.h"

static QDateTime dateOfMinutes(TMTime minutes)
{
    // 0 stands for no date and gives an invalid QDateTime instead of a converted one.
    return minutes ? convMacDateTimeToCFDateRef(convTamblorTime2MacTime(minutes)) : QDateTime();
}

DiskItem::DiskItem(const pmrToken &token, const ItemRef &parent, bool isFolder)
    : VextalItem(token, parent, isFolder)
{
    setCanExpand(false);
}

QString DiskItem::stringForType(StringType::Code type) const
{
    const ItemRecord &record = file().record;
    switch (type) {
    case StringType::Kind:
        return VXWorkspaceCopyKindString(record.flags, record.creator, record.type, name());
    case StringType::MediaInfo: {
        const std::optional<tmMediaInfo> info = copyMediaInfoRecord();
        return info ? miGetMediaInfoStringRef(*info, details()) : QString();
    }
    case StringType::Comment:
        return PMRStringFromUTF8(storedField(ItemField::Comment));
    case StringType::Label:
        return prefGetLabelName(currentLabelIndex());
    case StringType::Position:
        return exifTag(ExifText::PositionDecimal);
    case StringType::Lyrics:
        return ID3Tag(Id3Text::Lyrics);
    case StringType::Excerpt:
        return PMRStringFromUTF8(storedField(ItemField::TextExcerpt));
    default:
        return VextalItem::stringForType(type);
    }
}

QString DiskItem::currentPath(bool, int *error) const
{
    // The path is already known, so this reports success without mounting anything or checking
    // that the file still exists.
    if (error)
        *error = Result::Ok;
    return file().path;
}

std::optional<quint64> DiskItem::size() const
{
    // A folder has no size, which differs from an empty file with a size of 0.
    return isFolder() ? std::nullopt : std::optional(file().record.size());
}

QDateTime DiskItem::creationDate() const
{
    return dateOfMinutes(file().record.created);
}

QDateTime DiskItem::modificationDate() const
{
    return dateOfMinutes(file().record.modified);
}
