#include "metadata/readers/readercontext.h"

#include "catalog/contents/itemvalues.h"

static bool takeOverMediaInfo(const ItemData &previous, quint32 item, ReaderResult &result)
{
    auto info = tmMediaInfo::decode(fieldOfItem(previous, item, ItemField::MediaInfo).toByteArray());
    if (!info)
        return false;
    const quint16 type = info->tmmiType;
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
    if (!previous || item == 0)
        return taken;

    for (const quint32 field : fields)
        reading.result.add(field, fieldOfItem(*previous, item, field).toByteArray());
    const QByteArray details = fieldOfItem(*previous, item, ItemField::Details).toByteArray();
    if (!details.isEmpty()) {
        reading.result.details = ItemDetails::decode(details);
        reading.result.details.remove(ItemDetail::BlocksOfItem);
    }
    for (const quint32 type : blocks) {
        const BLOBReaderRef::Entry block = findBlock(*previous, item, type);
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
