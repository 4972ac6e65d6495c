/*
 * Turns unsaved edits into one block of bytes and back: where they belong, when they were made,
 * and the catalog before and after them. Parts of variable length are preceded by their size or
 * count, and a checksum over everything ends the data. encode() writes the current version, while
 * decode() also accepts earlier ones and leaves out what they didn't have. Both must therefore
 * handle the parts in exactly the same order, as nothing in the data names them.
 */
#include "catalog/fileformat/keptedits.h"

#include "catalog/contents/blockzone.h"
#include "catalog/fileformat/catalogfile.h"
#include "core/base/bytes.h"
#include "core/files/checksum.h"

#include <cstring>

namespace {
constexpr quint64 magicWithoutVersion = 0x5441564B45505430;
// The numbers are stored in files, so existing ones must keep their value. A new version goes
// before Current, and decode() must read its additions only from that version on.
enum Version {
    First = 1,
    SaysWhoSavedLast,
    HasAlbumReferences,
    SaysWhenEdited,
    HasEditTimes,
    SaysWhatWasEdited,
    Current = SaysWhatWasEdited
};

void writeSection(ByteWriter &writer, const QByteArray &bytes)
{
    writer.u64(quint64(bytes.size())).bytes(bytes);
}

QByteArrayView readSection(ByteReader &reader)
{
    return reader.take(reader.u64());
}

QByteArray recordsOf(const dynArray &items)
{
    QByteArray bytes;
    bytes.reserve(qsizetype(memGetItemCount(items) * sizeof(ItemRecord)));
    memWalkDynArray(items, [&](quint64, const void *item) {
        // The records are stored with their layout in memory, so a change to ItemRecord would make
        // existing data unreadable without a new version.
        bytes.append(static_cast<const char *>(item), sizeof(ItemRecord));
        return true;
    });
    return bytes;
}

int readRecords(QByteArrayView bytes, dynArray *items)
{
    int error = memNewDynArrayOf<ItemRecord>(*items, quint64(bytes.size()) / sizeof(ItemRecord));
    for (ByteReader reader(bytes); !error && !reader.atEnd() && reader.ok();) {
        ItemRecord record;
        const QByteArrayView next = reader.take(sizeof record);
        // If the size isn't a multiple of the record size, the last take() fails here and the data
        // is rejected.
        if (!reader.ok())
            return Result::DamagedChain;
        // The bytes can start at any address, so they are copied instead of accessed as an
        // ItemRecord.
        std::memcpy(&record, next.data(), sizeof record);
        error = memAppendItem(*items, &record);
    }
    return error;
}

void writeContents(ByteWriter &writer, const CatalogContents &contents)
{
    CatalogHeader header;
    header.block = contents.block;
    // The content size is written separately, and readContents puts it over the value from the
    // decoded header.
    writer.u8(contents.itemsLoaded).u64(contents.block.mRealContentSize);
    writeSection(writer, header.encode());
    writeSection(writer, encodeCatalogFields(contents.fields, false));
    writeSection(writer, recordsOf(contents.data.items));
    writeSection(writer, memFlexChain(contents.data.fields));
    // Only the item, type and length of each block are kept, 12 bytes per block. The contents of
    // the blocks aren't in the data.
    ByteWriter blocks;
    for (quint64 i = 0; i < contents.data.blocks.count(); ++i) {
        const BLOBReaderRef::Entry block = contents.data.blocks.entryAt(i);
        blocks.u32(block.item).u32(block.type).u32(block.length);
    }
    writeSection(writer, blocks.result());
}

bool readContents(ByteReader &reader, CatalogContents *contents)
{
    contents->itemsLoaded = reader.u8();
    const quint64 contentSize = reader.u64();
    const std::optional<CatalogHeader> header = CatalogHeader::decode(readSection(reader));
    const std::optional<CatalogFields> fields = decodeCatalogFields(readSection(reader), false);
    if (!header || !fields)
        return false;
    contents->block = header->block;
    contents->block.mRealContentSize = contentSize;
    contents->fields = *fields;
    ItemData &data = contents->data;
    if (readRecords(readSection(reader), &data.items) != 0
        || memNewFlexFromChain(data.fields, readSection(reader)) != 0)
        return false;
    std::vector<BLOBReaderRef::Entry> blocks;
    // Braces guarantee that the three numbers are read from left to right, in the order in which
    // they were written. Arguments in parentheses wouldn't have a fixed order.
    for (ByteReader entries(readSection(reader)); !entries.atEnd() && entries.ok();)
        blocks.push_back({entries.u32(), entries.u32(), entries.u32()});
    data.blocks = BlockZone::indexWithoutData(blocks);
    // A section that was cut short is noticed here at the latest, because the reader remembers a
    // failed read.
    return reader.ok();
}
}

QByteArray KeptEdits::encode() const
{
    ByteWriter writer;
    writer.u64(magicWithoutVersion + Current).u64(databaseFile.inode).u64(quint64(databaseFile.birth));
    writeSection(writer, database.toUtf8());
    writeSection(writer, file.toUtf8());
    writeSection(writer, startedSave);
    writeSection(writer, editedSave);
    writer.u64(quint64(editTimes.last)).u64(quint64(editTimes.items.size()));
    for (const auto &[item, time] : editTimes.items.asKeyValueRange())
        writer.u32(item).u64(quint64(time));
    writer.u64(quint64(albumReferences.size()));
    for (const auto &[reference, item] : albumReferences.asKeyValueRange()) {
        writeSection(writer, reference);
        writer.u32(item);
    }
    writeContents(writer, before);
    writeContents(writer, now);
    // This part has no count or flag. It must stay last, since decode() recognizes it by the bytes
    // that are left.
    if (folderOfNew)
        writer.u64(folderOfNew->inode).u64(quint64(folderOfNew->birth));
    // The checksum is calculated before it is appended, so it covers everything but itself.
    return writer.u32(crc32withInitialCrc32(writer.result())).result();
}

std::optional<KeptEdits> KeptEdits::decode(QByteArrayView bytes)
{
    constexpr qsizetype checksumSize = 4;
    // With fewer than four bytes, `checked` is empty and no checksum can be read completely. qMin
    // keeps chopped() within its allowed range.
    const QByteArrayView checked = bytes.chopped(qMin(checksumSize, bytes.size()));
    if (ByteReader(bytes.sliced(checked.size())).u32() != crc32withInitialCrc32(checked))
        return {};
    ByteReader reader(checked);
    // If the number is below the magic one, the unsigned difference wraps around to a huge value,
    // which the upper limit rejects. So this checks the magic number and the version together.
    const quint64 version = reader.u64() - magicWithoutVersion;
    if (version < First || version > Current)
        return {};
    KeptEdits kept;
    if (version >= SaysWhoSavedLast) {
        kept.databaseFile.inode = reader.u64();
        kept.databaseFile.birth = qint64(reader.u64());
    }
    kept.database = QString::fromUtf8(readSection(reader));
    kept.file = QString::fromUtf8(readSection(reader));
    if (version >= SaysWhoSavedLast)
        kept.startedSave = readSection(reader).toByteArray();
    if (version >= SaysWhatWasEdited)
        kept.editedSave = readSection(reader).toByteArray();
    if (version >= SaysWhenEdited)
        kept.editTimes.last = qint64(reader.u64());
    // Checking the reader ends the loop when the data does, even if the count is far too high.
    // Versions without this part get a count of 0.
    for (quint64 left = version >= HasEditTimes ? reader.u64() : 0; left > 0 && reader.ok(); --left) {
        const quint32 item = reader.u32();
        kept.editTimes.items.insert(item, qint64(reader.u64()));
    }
    for (quint64 left = version >= HasAlbumReferences ? reader.u64() : 0; left > 0 && reader.ok(); --left) {
        const QByteArray reference = readSection(reader).toByteArray();
        kept.albumReferences.insert(reference, reader.u32());
    }
    if (!readContents(reader, &kept.before) || !readContents(reader, &kept.now))
        return {};
    // Bytes after both contents can only be the folder, as the checksum has already been cut off.
    if (!reader.atEnd()) {
        kept.folderOfNew.emplace().inode = reader.u64();
        kept.folderOfNew->birth = qint64(reader.u64());
    }
    return kept;
}
