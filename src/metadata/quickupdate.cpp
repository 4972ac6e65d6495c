/*
 * Fills the result of a reading with what the previous catalog has about the same item, instead of
 * reading the file. catalogingQuickUpdate() copies the requested fields, the details and the media
 * info, and lists the requested blocks as kept. What it returns tells the caller whether a block
 * or media info was found.
 */
#include "metadata/readercontext.h"

#include "catalog/itemvalues.h"

static QByteArray previousValue(const ItemData &previous, quint32 item, quint32 field)
{
    quint64 length = 0;
    const char *bytes = nullptr;
    // This constructor copies the bytes, so the value doesn't depend on the catalog's memory. A
    // missing field gives an empty value.
    return memGetFlexDataInfo(previous.fields, item, field, &length, &bytes) == 0
        ? QByteArray(bytes, qsizetype(length))
        : QByteArray();
}

static bool takeOverMediaInfo(const ItemData &previous, quint32 item, ReaderResult &result)
{
    auto info = tmMediaInfo::decode(previousValue(previous, item, ItemField::MediaInfo));
    if (!info)
        return false;
    const quint16 type = info->tmmiType;
    // The type is set to 0 for the comparison, so that media info with nothing but a type counts
    // as none. Afterwards, the type is put back, or Jpeg if there was none.
    info->tmmiType = 0;
    if (*info == tmMediaInfo())
        return false;
    info->tmmiType = type ? type : quint16(MediaType::Jpeg);
    result.mediaInfo = info;
    return true;
}

TakenOver catalogingQuickUpdate(
    FileReading &reading, std::initializer_list<quint32> blocks, std::initializer_list<quint32> fields)
{
    TakenOver taken;
    const ItemData *previous = reading.context.previousVersion();
    const quint32 item = reading.previousItem;
    // Without a previous catalog or item, the result stays untouched and nothing is reported as
    // taken over.
    if (!previous || item == 0)
        return taken;

    for (const quint32 field : fields)
        reading.result.add(field, previousValue(*previous, item, field));
    const QByteArray details = previousValue(*previous, item, ItemField::Details);
    if (!details.isEmpty()) {
        reading.result.details = ItemDetails::decode(details);
        reading.result.details.remove(ItemDetail::BlocksOfItem);
    }
    for (const quint32 type : blocks) {
        const BLOBReaderRef::Entry block = findBlock(*previous, item, type);
        // A length of 0 means that the item has no such block.
        if (block.length == 0)
            continue;
        reading.result.keptBlocks.push_back(block);
        taken.block = true;
    }
    taken.mediaInfo = takeOverMediaInfo(*previous, item, reading.result);
    return taken;
}

void ReaderSettings::stopReadingMedia()
{
    photoMeta = videoMeta = textPreviews = fonts = sniffUnknownSuffixes = false;
    audioPreviewSeconds = 0;
}
