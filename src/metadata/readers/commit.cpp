/*
 * Writes one item with everything that readers found to the catalog being built. commitItem()
 * stores the blocks first, because their success decides about the item's flags and about which
 * values are kept. Then it appends the record, its values and its catalog sets. Errors in blocks
 * are remembered in the build and don't stop the catalog, whereas errors in the other stores are
 * returned at once.
 */
#include "core/base/log.h"
#include "core/stores/stringfields.h"
#include "metadata/readers/readerresult.h"

#include <cerrno>

namespace {
int storeBlocks(quint32 item, const ReaderResult &found, CatalogBuild &build)
{
    for (const BLOBReaderRef::Entry &block : found.keptBlocks) {
        // A newly read thumbnail or preview replaces the kept block of its type, so the old one is
        // taken over only if there is nothing new.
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

// Removes everything that readers found, so that the next update reads the file again. Otherwise, it would
// consider the file complete and never create the missing thumbnail or preview.
void leaveUnread(ItemValues &values)
{
    // Fields up to SecondVersion stay, and so do Finder tags and the checksum.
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
    found.setLabelOf(record);
    if (found.isDocument) {
        record.flags = (record.flags & ~ItemFlag::Folder) | ItemFlag::HasMetadata;
        record.setSize(found.documentSize);
        record.creator = 0; // it was the folder's number
    }

    // After the first error, blockError stays set, so no more blocks are written for later items
    // and the message is logged just once.
    if (build.blocks && build.blockError == 0) {
        build.blockError = storeBlocks(record.id, found, build);
        if (build.blockError)
            tellThatBlocksEnd(build.blockError);
        // Asks the store, not `found`, because blocks taken over from the previous catalog count,
        // too.
        if (build.blocks->dbBlockStoreGetBlockSize(record.id, BlockType::Thumbnail)
            || build.blocks->dbBlockStoreGetBlockSize(record.id, BlockType::AudioPreview))
            record.flags |= ItemFlag::HasBlocks;
    }

    if (found.hasLastTexts)
        build.withLastTexts.push_back(record.id);
    ItemValues values = found.allValues();
    // Concerns new catalogs only, and also items that come after the one whose block failed. Items
    // without a thumbnail or preview have lost nothing and keep their values.
    if (build.blockError && !build.previous && !(found.thumbnail.isEmpty() && found.audioPreview.isEmpty()))
        leaveUnread(values);
    // Must follow leaveUnread(), so that the flags describe the values that are really stored.
    record.flags |= flagsOfValues(values);
    if (const int error = memAppendItem(build.data.items, &record))
        return error;
    for (auto value = values.begin(); value != values.end(); ++value) {
        if (const int error = memAddFlexDataAtEnd(
                build.data.fields, record.id, value.key(), quint64(value->size()), value->constData()))
            return error;
    }
    return PMRStringStoreInFlexItem(found.catalogSets, build.catalogSets, record.id, 0, true);
}
