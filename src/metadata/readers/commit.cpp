#include "core/base/log.h"
#include "core/stores/stringfields.h"
#include "core/text/strings.h"
#include "metadata/readers/readerresult.h"

#include <cerrno>

namespace {
// Everything that lies in the field store, in the order of the field types.
ItemValues allValues(const ReaderResult &found)
{
    ItemValues values = found.values;
    if (found.mediaInfo)
        values.insert(ItemField::MediaInfo, found.mediaInfo->encode());
    const QByteArray details = found.details.encode();
    if (!details.isEmpty())
        values.insert(ItemField::Details, details);
    return values;
}

quint32 flagsFor(const ItemValues &values)
{
    static constexpr struct {
        quint32 field;
        quint32 flag;
    } table[] = {
        {ItemField::MediaInfo, ItemFlag::HasMetadata},
        {ItemField::Exif, ItemFlag::HasMetadata},
        {ItemField::Iptc, ItemFlag::HasMetadata},
        {ItemField::Id3, ItemFlag::HasMetadata},
        {ItemField::TextExcerpt, ItemFlag::HasTextExcerpt},
        {ItemField::Details, ItemFlag::HasDetails},
        {ItemField::Comment, ItemFlag::HasComment},
    };
    quint32 flags = 0;
    for (const auto &row : table) {
        if (values.contains(row.field))
            flags |= row.flag;
    }
    return flags;
}

int storeBlocks(quint32 item, const ReaderResult &found, CatalogBuild &build)
{
    for (const BLOBReaderRef::Entry &block : found.keptBlocks) {
        if (!(block.type == BlockType::Thumbnail ? found.thumbnail : found.audioPreview).isEmpty())
            continue;
        if (const int error = build.blocks->takeOver(item, block, build.previous->blocks, build.previousFile))
            return error;
    }
    if (!found.thumbnail.isEmpty()) {
        if (const int error = build.blocks->dbBlockStoreAddBlock(item, BlockType::Thumbnail, found.thumbnail))
            return error;
    }
    if (!found.audioPreview.isEmpty())
        return build.blocks->dbBlockStoreAddBlock(item, BlockType::AudioPreview, found.audioPreview);
    return 0;
}

// An update would take the file for one that has been read, and never make the blocks that it lacks.
void leaveUnread(ItemValues &values)
{
    values.removeIf([](const auto &value) {
        const quint32 field = value.key();
        return field > ItemField::SecondVersion && field != ItemField::FinderTags
            && field != ItemField::Checksum;
    });
}

void tellThatBlocksEnd(int error)
{
    if (error == ENOSPC)
        TavForceLog("Startup volume full! (error ENOSPC) Stopping reading thumbnails for this catalog");
    TavForceLog(QString("Error writing BLOBs #3 (error %1), stopping reading thumbnails for this catalog")
                    .arg(error));
}
}

int commitItem(ItemRecord record, const ReaderResult &found, CatalogBuild &build)
{
    if (found.label)
        record.flags = (record.flags & ~ItemFlag::Label) | quint32(found.label) << ItemFlag::LabelShift;
    if (found.isDocument) {
        record.flags = (record.flags & ~ItemFlag::Folder) | ItemFlag::HasMetadata;
        record.setSize(found.documentSize);
    }

    if (build.blocks && build.blockError == 0) {
        build.blockError = storeBlocks(record.id, found, build);
        if (build.blockError)
            tellThatBlocksEnd(build.blockError);
        if (build.blocks->dbBlockStoreGetBlockSize(record.id, BlockType::Thumbnail)
            || build.blocks->dbBlockStoreGetBlockSize(record.id, BlockType::AudioPreview))
            record.flags |= ItemFlag::HasBlocks;
    }

    ItemValues values = allValues(found);
    if (build.blockError && !build.previous && !(found.thumbnail.isEmpty() && found.audioPreview.isEmpty()))
        leaveUnread(values);
    record.flags |= flagsFor(values);
    if (const int error = memAppendItem(build.data.items, &record))
        return error;
    for (auto value = values.begin(); value != values.end(); ++value) {
        if (const int error = memAddFlexDataAtEnd(
                build.data.fields, record.id, value.key(), quint64(value->size()), value->constData()))
            return error;
    }
    return PMRStringStoreInFlexItem(found.catalogSets, build.catalogSets, record.id, 0, true);
}
