/*
 * Builds the catalog of one volume by following its folders through the file. The header fills in
 * the facts of the volume, then the folders are walked, beginning with the top level behind the
 * header. The run of records of a folder is parsed tag by tag into entries, which go to the
 * catalog. A subfolder gets its ID there first and is noted with it, so that its own run can be
 * added below it later. All runs share one flag that tells whether they ended where expected, and
 * the outcome depends on it.
 */
#include "importers/binary/binary.h"
#include "importers/binary/binary.texts.h"
#include "importers/binary/macrecord.h"
#include "importers/values/laterfolders.h"

// The file begins with
//    2  32  volume name, ends with a zero
//   34  u32  volume created    38  u32  modified
//   42  u32  bytes of the volume
//   46       the records of the top level
// The contents of a folder are consecutive records with the same key. A record:
//    0  u8   total size in bytes
//    2       name, then tags: u8 type, u8 length, the data
namespace {
constexpr quint32 firstRecord = 46;

// Type and length. Tags with other lengths are ignored, and so are other types between the first and the
// last.
enum class Tag : quint16 {
    Creator = 0x0204,
    Type = 0x0304,
    Key = 0x0504,
    Contents = 0x0604, // for a folder: position of its first record
    Modified = 0x0704,
    Size = 0x0804, // for a folder: number of items in it
    FinderFlags = 0x0902,
    Kind = 0x0A01,
    Created = 0x0D04,
    SecondSize = 0x0E04,
    LongSize = 0x0F08,
};
constexpr quint8 firstType = 2, lastType = 16;

struct CatFinderFolder {
    quint32 id = 0;
    quint32 contents = 0;
    quint32 count = 0; // number of items in it, if known
};

struct CatFinderEntry {
    ListedItem item;
    std::optional<quint32> key;
    quint8 kind = 0;
    quint32 contents = 0;
    quint32 size = 0, secondSize = 0;
    quint64 longSize = 0;

    bool isFolder() const { return kind == 1 || kind == 17 || kind == 19; }
    bool isInArchive() const { return kind >= 17 && kind <= 19; }
};

void readTag(const MacRecord &tag, CatFinderEntry &entry)
{
    enum : quint16 { Invisible = 0x4000, Alias = 0x8000 };
    constexpr qsizetype data = 2;
    // Type and length are compared as one number: the bytes 8 and 4 are read as 0x0804, which is
    // Size.
    switch (Tag(tag.u16(0))) {
    case Tag::Creator:
        entry.item.creator = tag.code(data);
        break;
    case Tag::Type:
        entry.item.type = tag.code(data);
        break;
    case Tag::Key:
        entry.key = tag.u32(data);
        break;
    case Tag::Contents:
        entry.contents = tag.u32(data);
        break;
    case Tag::Modified:
        entry.item.modified = tag.date(data);
        break;
    case Tag::Size:
        entry.size = tag.u32(data);
        break;
    case Tag::FinderFlags:
        entry.item.flags |= flagIf(tag.u16(data) & Invisible, ItemFlag::Invisible)
            | flagIf(tag.u16(data) & Alias, ItemFlag::Alias);
        break;
    case Tag::Kind:
        entry.kind = tag.u8(data);
        break;
    case Tag::Created:
        entry.item.created = tag.date(data);
        break;
    case Tag::SecondSize:
        entry.secondSize = tag.u32(data);
        break;
    case Tag::LongSize:
        entry.longSize = tag.u64(data);
        break;
    }
}

// Returns nothing if this isn't a record.
std::optional<CatFinderEntry> entryOf(const MacRecord &record)
{
    constexpr qsizetype beforeName = 3;
    const qsizetype nameLength = record.u8(2);
    // A total size of 0 gives an empty record, which is refused here. An accepted record has at
    // least 3 bytes, so adding its length in readRun() moves on.
    if (record.size() < beforeName + nameLength)
        return {};
    CatFinderEntry entry;
    entry.item.name = macFileName(record.text(2));
    // With a name of 5 bytes, the first tag is at 8, and if its data has 4 bytes, the next tag is
    // at 14. A single byte left at the end is ignored.
    for (qsizetype place = beforeName + nameLength; place + 2 <= record.size();) {
        const qsizetype length = 2 + record.u8(place + 1);
        const MacRecord tag(record.bytes(place, length));
        if (tag.u8(0) < firstType || tag.u8(0) > lastType)
            return {};
        readTag(tag, entry);
        place += length;
    }
    // This has to wait for the end of the loop, which accepts tags in any order.
    if (!entry.item.created)
        entry.item.created = entry.item.modified;
    if (entry.isInArchive())
        entry.item.flags |= ItemFlag::Archive;
    return entry;
}

class CatFinderReader {
public:
    CatFinderReader(QByteArrayView bytes, ListedCatalog &catalog, Progress &progress)
        : m_file(bytes)
        , m_catalog(catalog)
        , m_progress(progress)
    {
        constexpr qsizetype mayBeUnused = 256;
        const auto lastUsed = std::find_if(bytes.rbegin(), bytes.rend(), [](char byte) { return byte != 0; });
        // In a file of 1000 bytes whose last byte other than zero is at 899, this is the lesser of
        // 900 and 744. With fewer than 256 bytes it is negative, and then a run may end anywhere.
        m_endOfRecords = qMin(bytes.rend() - lastUsed, bytes.size() - mayBeUnused);
    }

    bool read()
    {
        walkLaterFolders(CatFinderFolder{0, firstRecord, 0}, m_progress,
            [this](const CatFinderFolder &folder, std::vector<CatFinderFolder> &found) {
                readRun(folder, found);
            });
        return m_isWhole;
    }

private:
    void readRun(const CatFinderFolder &folder, std::vector<CatFinderFolder> &found)
    {
        std::optional<quint32> key;
        quint64 place = folder.contents;
        for (quint32 number = 0;; ++number) {
            const quint8 length = m_file.look(place, 1).u8(0);
            std::optional<CatFinderEntry> entry = entryOf(m_file.look(place, length));
            // The first key found stands for the whole run. A record without a key is counted as
            // part of the current folder.
            const bool isOfAnotherFolder = entry && key && entry->key && entry->key != key;
            // The order matters: take() is reached only for a readable record of this folder, so
            // the first record of the next folder is just looked at.
            if (!entry || isOfAnotherFolder || m_file.take(place, length).isEmpty()) {
                const bool isEnd = isOfAnotherFolder || qint64(place) >= m_endOfRecords;
                // If a folder announced 5 items and the run has 3, something is missing even if
                // the end looks right. A count of 0, as for the top level, demands nothing. Once
                // false, the flag stays false.
                m_isWhole = m_isWhole && isEnd && number >= folder.count;
                return;
            }
            key = key ? key : entry->key;
            add(*entry, folder.id, found);
            if (!goesOn(m_progress, m_catalog.count(), entry->item.name))
                return;
            place += length;
        }
    }

    void add(CatFinderEntry &entry, quint32 parent, std::vector<CatFinderFolder> &found)
    {
        if (!entry.isFolder()) {
            // The last size that isn't 0 wins, so the long size takes precedence.
            for (const quint64 size : {quint64(entry.size), quint64(entry.secondSize), entry.longSize})
                entry.item.size = size ? size : entry.item.size;
            m_catalog.addFile(entry.item, parent);
            return;
        }
        // A position alone isn't enough; one of the two numbers must be there too. If it is only
        // the long size, the run is read without a minimum number of records.
        const bool isWalked = entry.contents && (entry.size || entry.longSize);
        entry.item.hasOwnSize = !isWalked;
        // Size holds the number of items here, so it must not end up as bytes.
        entry.item.size = entry.size ? 0 : entry.longSize;
        entry.item.creator = entry.isInArchive() ? fileCode("SIT!") : 0;
        const quint32 id = m_catalog.addFolder(entry.item, parent);
        if (isWalked)
            found.push_back({id, entry.contents, entry.size});
    }

    RecordFile m_file;
    ListedCatalog &m_catalog;
    Progress &m_progress;
    qint64 m_endOfRecords = 0; // anything may follow after that
    bool m_isWhole = true;
};
}

ImportOutcome readCatFinder(
    QByteArrayView bytes, const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const MacRecord header(bytes.first(qMin(bytes.size(), qsizetype(firstRecord))));
    const QByteArrayView name = header.bytes(2, 31);
    // The search is limited to the bytes of the field, so a name without a zero ends there too.
    const QByteArrayView volume = name.first(qsizetype(qstrnlen(name.data(), size_t(name.size()))));
    ListedCatalog &catalog = addOnlyDisk(request, volumes, volume, Text::FromCatFinder());
    catalog.block().mVolumeCreated = header.u32(34);
    catalog.block().mVolumeModified = header.u32(38);
    catalog.block().mSizeOfVolume = header.u32(42);
    const bool isWhole = CatFinderReader(bytes, catalog, progress).read();
    // If not even one entry was found, the bytes are taken for another format. Otherwise the
    // entries are kept and trouble is reported.
    if (!isWhole && catalog.isEmpty())
        return {ImportOutcome::OtherFormat};
    return {isWhole ? ImportOutcome::Imported : ImportOutcome::Trouble};
}
