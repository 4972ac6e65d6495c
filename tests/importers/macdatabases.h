/*
 * Builds the bytes of small databases in seven formats, so that tests need no sample files. For
 * most of them, functions fill fixed blocks at given offsets, and callers join a header and the
 * records in the order the format wants. Counts and most offsets are taken from the caller without
 * a check, which also allows tests to build contradictory files. The last format is an archive of
 * nested objects, so a class writes it step by step and its calls must be properly paired.
 */
#pragma once

#include "core/base/bytes.h"
#include "support/archivewriter.h"

#include <vector>

// Small databases of disk catalogers for the classic Mac.

// Puts values at given offsets, with zeros in between.
class MacBytes {
public:
    explicit MacBytes(qsizetype size)
        : m_bytes(size, '\0')
    {
    }

    // Starts from a finished record, so that a test can change single fields of it.
    explicit MacBytes(const QByteArray &bytes)
        : m_bytes(bytes)
    {
    }

    // Replaces as many bytes as it inserts, so the offsets of other fields stay valid as long as
    // the value ends within the block.
    MacBytes &raw(qsizetype place, const QByteArray &bytes)
    {
        m_bytes.replace(place, bytes.size(), bytes);
        return *this;
    }
    // Puts the length into one byte before the text, which limits it to 255 bytes. "Disk" at 36
    // gives a 4 at 36 and the letters from 37 to 40.
    MacBytes &text(qsizetype place, const QByteArray &text) { return raw(place, char(text.size()) + text); }
    MacBytes &u8(qsizetype place, quint8 value) { return raw(place, QByteArray(1, char(value))); }
    MacBytes &u16(qsizetype place, quint16 value) { return raw(place, big().u16(value).result()); }
    MacBytes &u32(qsizetype place, quint32 value) { return raw(place, big().u32(value).result()); }
    MacBytes &u64(qsizetype place, quint64 value) { return raw(place, big().u64(value).result()); }

    // Lets a chain of calls be passed on or joined like a plain byte array.
    operator QByteArray() const { return m_bytes; }

private:
    static ByteWriter big() { return ByteWriter(ByteReader::BigEndian); }

    QByteArray m_bytes;
};

// Needs an unsigned type, as it exceeds the largest signed 32-bit number, 2,147,483,647.
constexpr quint32 macYear = 3'029'529'600; // 2000-01-01, in seconds since 1904
constexpr quint32 macDay = 24 * 60 * 60;

// DiskTracker 1

inline QByteArray fileOf1(const QByteArray &name, quint32 size, quint16 flags = 0)
{
    // The 37 bytes before the name include its length at 36. An entry with bit 0 of the flags set
    // is left out by the reader.
    return MacBytes(37 + name.size())
        .u16(0, flags)
        .raw(2, "TEXTttxt")
        .u32(10, size)
        .u32(18, macYear)
        .u32(22, macYear + macDay)
        .text(36, name);
}

// The count covers direct children only, and these must follow the folder at once, each with its
// own contents. The top bit of the flags tells a folder from a file.
inline QByteArray folderOf1(const QByteArray &name, quint32 count, quint16 kind = 0, quint16 flags = 0)
{
    return MacBytes(37 + name.size()).u16(0, 0x8000 | flags).u16(2, kind).u32(28, count).text(36, name);
}

struct TrackedDisk {
    QByteArray name, volume, comment;
    quint32 count = 0; // the number of entries at the top
    QByteArray entries;
    quint32 number = 1;
};

// Each disk is a block of 384 bytes followed by its entries, and it has the offset of the next
// disk. The last one has 0 there.
inline QByteArray diskTracker1(const std::vector<TrackedDisk> &disks)
{
    QByteArray file = MacBytes(586)
                          .raw(0, "disktrak")
                          .u16(14, 1)
                          .u32(362, quint32(disks.size()))
                          .raw(422, "1.00")
                          .raw(582, "mark");
    for (const TrackedDisk &disk : disks) {
        // Has to be worked out before the disk is appended. With 38 bytes of entries, the first
        // disk at 586 gives 586 + 384 + 38 = 1008.
        const quint32 next = quint32(file.size() + 384 + disk.entries.size());
        // The disks are visited by reference, so comparing addresses finds the last one even if
        // two have equal contents.
        file += MacBytes(384)
                    .u32(0, disk.number)
                    .text(48, disk.comment)
                    .text(276, disk.name)
                    .u32(304, &disk == &disks.back() ? 0 : next)
                    .u32(318, 1'400'000)
                    .u32(326, macYear)
                    .u32(330, macYear + 60)
                    .u32(336, disk.count)
                    .text(344, disk.volume)
                    .u32(372, 5000)
            + disk.entries;
    }
    return file;
}

// DiskTracker 2

// The first byte of a name tells whether such chunks follow it. Each has a type and a text.
inline QByteArray moreData(const std::vector<std::pair<quint16, QByteArray>> &chunks)
{
    ByteWriter all(ByteReader::BigEndian);
    // The length of a chunk covers its text but not the four bytes before it. The total below does
    // include its own four bytes: one chunk with "comment" has 4 + 7 = 11 bytes and the total is
    // 15.
    for (const auto &[type, text] : chunks)
        all.u16(quint16(text.size())).u16(type).bytes(text);
    return ByteWriter(ByteReader::BigEndian)
        .u16(quint16(4 + all.size()))
        .u16(quint16(chunks.size()))
        .bytes(all.result())
        .result();
}

// A folder has four more bytes after its name. With additional data, the length of the name is
// stored as a negative byte: "short" gives 256 - 5 = 251. This needs a name that is not empty,
// because 256 would become 0 and hide the data.
inline QByteArray entryOf2(
    const QByteArray &name, quint64 size, quint16 flags = 0, const QByteArray &more = {}, quint32 count = 0)
{
    const bool isFolder = flags & 0x8000;
    return MacBytes(41 + name.size() + (isFolder ? 4 : 0))
               .u16(0, flags)
               .raw(2, isFolder ? QByteArray(8, '\0') : "TEXTttxt")
               .u64(10, size)
               .u32(22, macYear)
               .u32(26, macYear + macDay)
               .u32(32, count)
               .u8(40, more.isEmpty() ? quint8(name.size()) : quint8(256 - name.size()))
               .raw(41, name)
        + more;
}
// Disks are chained by offsets as in the older format, but each already has its block, so the
// offset is written into a copy at 94.
inline QByteArray diskTracker2(const std::vector<QByteArray> &disks)
{
    QByteArray file = MacBytes(624)
                          .raw(0, "disktrak")
                          .u32(16, disks.empty() ? 0 : 624)
                          .u32(402, quint32(disks.size()))
                          .raw(616, "mark");
    for (const QByteArray &disk : disks) {
        const quint32 next = quint32(file.size() + disk.size());
        file += MacBytes(disk).u32(94, &disk == &disks.back() ? 0 : next);
    }
    return file;
}

// Unlike in an entry, the name lies inside the fixed block, with room for 178 - 139 = 39 bytes,
// and the additional data follow the block. The size of 6,000,000,000 does not fit into 32 bits.
inline QByteArray diskOf2(const QByteArray &volume, const QByteArray &givenName, quint32 count,
    const QByteArray &entries, const QByteArray &more = {}, quint32 kind = 4)
{
    return MacBytes(178)
               .u32(0, 12)
               .u64(12, 7000)
               .text(62, givenName)
               .u64(108, 6'000'000'000)
               .u32(116, kind)
               .u32(120, macYear)
               .u32(124, macYear + 60)
               .u32(130, count)
               .u8(138, more.isEmpty() ? quint8(volume.size()) : quint8(256 - volume.size()))
               .raw(139, volume)
        + more + entries;
}

// CatFinder

inline QByteArray catFinderTag(quint8 type, QByteArrayView data)
{
    // The length is a single byte, so the data can have 255 bytes at most.
    return ByteWriter().u8(type).u8(quint8(data.size())).bytes(data).result();
}
// Takes four bytes for any number, so a record has its final length even while an offset in it is
// still 0.
inline QByteArray catFinderTag(quint8 type, quint32 number)
{
    return catFinderTag(type, ByteWriter(ByteReader::BigEndian).u32(number).result());
}
// The first byte is the length of the whole record including itself, so name and tags together may
// have 252 bytes. Records of the same folder share their key.
inline QByteArray catFinderRecord(quint32 key, const QByteArray &name, quint8 kind, const QByteArray &tags)
{
    const QByteArray all = catFinderTag(5, key) + catFinderTag(10, QByteArray(1, char(kind))) + tags;
    return ByteWriter()
        .u8(quint8(3 + name.size() + all.size()))
        .u8(0)
        .u8(quint8(name.size()))
        .bytes(name)
        .bytes(all)
        .result();
}
// The name has no length before it and must end before the date at 34. The first record follows at
// 46.
inline QByteArray catFinderHeader(const QByteArray &volume)
{
    return MacBytes(46).raw(2, volume).u32(34, macYear).u32(38, macYear + 60).u32(42, 1'400'000);
}

// Disk Recall

// Entries start with their flags. Folders have a number, and all entries have the number of their parent
// folder.
inline QByteArray recalledFile(const QByteArray &name, quint32 parent, quint32 flags = 0, quint32 size = 10)
{
    // The creator comes before the type here, and the later of the two dates comes first.
    return MacBytes(37 + name.size())
        .u32(0, flags)
        .u32(4, macYear + macDay)
        .u32(8, macYear)
        .u32(12, size)
        .u32(20, parent)
        .raw(28, "ttxtTEXT")
        .text(36, name);
}
// Bit 0 of the flags marks a folder, whose name starts 12 bytes later than that of a file. The
// parent is at 20 in both, and 0 means the top level.
inline QByteArray recalledFolder(const QByteArray &name, quint32 number, quint32 parent, quint32 flags = 0)
{
    return MacBytes(49 + name.size()).u32(0, flags | 1).u32(16, number).u32(20, parent).text(48, name);
}
// Puts 24 bytes in front and leaves the item as it is, so a test can mix both forms.
inline QByteArray inLongForm(const QByteArray &item)
{
    return MacBytes(24).u32(0, 0x78660014) + item;
}
// Such a block follows the item it belongs to and is not part of the number of items given for the
// disk.
inline QByteArray recalledBlock(const QByteArray &kind, const QByteArray &data)
{
    return ByteWriter(ByteReader::BigEndian).bytes(kind).u16(quint16(data.size())).bytes(data).result();
}
// A disk has no length or link of its own. The count covers files and folders, and without known
// free bytes the second part is all zeros.
inline QByteArray recalledDisk(const QByteArray &volume, const QByteArray &name, quint32 count,
    const QByteArray &items, bool knowsFreeBytes = true)
{
    const QByteArray head = MacBytes(138).text(14, volume).text(54, name).u32(134, 0xFFFFFFFF);
    const QByteArray between = knowsFreeBytes ? MacBytes(60).u32(20, 4000).text(24, volume) : MacBytes(60);
    const QByteArray facts = MacBytes(67)
                                 .raw(6, "hard")
                                 .u32(10, 0x00FFFFFF)
                                 .u32(22, macYear + 60)
                                 .u32(26, macYear)
                                 .u32(30, 90'000)
                                 .u32(38, 0xFFFFFFFF)
                                 .u32(58, count);
    return head + between + facts + items;
}
// The number of disks fills the last four bytes of the header. The zeros at the end belong to no
// disk.
inline QByteArray diskRecall(const QByteArrayList &disks)
{
    return MacBytes(600).raw(0, "0400").u32(596, quint32(disks.size())) + disks.join()
        + QByteArray(102, '\0');
}

// Catalogue

inline QByteArray catalogueHeader(const QByteArray &volume)
{
    // The name has no fixed width, so all fields after it move with its length.
    const qsizetype n = volume.size();
    return MacBytes(n + 23)
        .text(2, volume)
        .u32(n + 3, 6'000'000)
        .u32(n + 11, 2000)
        .u32(n + 15, macYear)
        .u32(n + 19, macYear + 60);
}
// The count covers the items inside. A mark other than 0 makes the record a continuation, which
// that count does not include.
inline QByteArray catalogueFolder(const QByteArray &name, quint32 count, quint16 flags = 0, quint8 mark = 0)
{
    const qsizetype m = name.size();
    return MacBytes(m + 16)
        .u16(0, flags | 0x84)
        .text(2, name)
        .u32(m + 3, count)
        .u32(m + 7, macYear)
        .u8(m + 15, mark);
}
// The second generation has a text, with a length even if it is empty.
inline QByteArray catalogueFile(const QByteArray &name, quint32 kilobytes, quint16 flags = 0)
{
    const qsizetype m = name.size();
    return MacBytes(m + 24)
        .u16(0, flags)
        .text(2, name)
        .u32(m + 3, kilobytes)
        .u32(m + 7, macYear)
        .u32(m + 11, macYear + macDay)
        .raw(m + 15, "ttxtTEXT");
}

// Disk Wizard and FindIt

inline QByteArray wizardHeader(const QByteArray &volume, quint32 firstEntry)
{
    // A first entry of 0 means an empty disk. Sizes are given in blocks: 3000 in all and 1000
    // free, with 4096 bytes each.
    return MacBytes(60)
        .u32(0, firstEntry)
        .u16(4, firstEntry ? 1 : 0)
        .u32(6, macYear)
        .u32(10, macYear + 60)
        .u16(14, 3000)
        .u32(16, 4096)
        .u16(20, 1000)
        .text(28, volume);
}
// Files and folders have the same size, which makes offsets easy: number n starts at 60 + 68 n.
inline quint32 wizardPlace(quint32 index)
{
    return 60 + 68 * index;
}
// An offset of 0 ends a list or stands for a folder without contents. The name has room for 31
// bytes, from 11 up to the date at 42, which would overwrite the rest of a longer one.
inline QByteArray wizardEntry(
    quint16 kind, const QByteArray &name, quint32 next, quint32 firstInside = 0, quint32 size = 0)
{
    return MacBytes(68)
        .u16(0, kind)
        .u32(2, next)
        .u32(6, firstInside)
        .text(10, name)
        .u32(42, macYear)
        .u32(46, macYear + macDay)
        .raw(56, "TEXTttxt")
        .u32(64, size);
}

// Neometric Catalog

class NeometricTrees {
public:
    // The outer array has four parts: the trees and then their names, paths and comments. The
    // array of trees stays open until result().
    explicit NeometricTrees(int count)
    {
        m_writer.beginArray(4);
        beginArray(count);
    }

    // Add its items before endFolder(). Returns the value for again().
    int beginFolder(const QByteArray &name, int count)
    {
        const int number = begin("IndexedFolder", name);
        beginArray(count);
        return number;
    }
    // Writes a reference to a folder that is already in the archive instead of a second copy.
    void again(int folder)
    {
        m_writer.types("@");
        m_writer.refer(folder);
    }
    void endFolder()
    {
        // Closes the array of items. The end() further down closes the image, and the last one the
        // folder itself. The fields between have to be written in this order, as a reader finds
        // them by position.
        m_writer.end();
        for (int i = 0; i < 5; ++i)
            text("not used");
        m_writer.types("@");
        m_writer.begin({"NSImage", "NSObject"});
        m_writer.types("{_NSSize=ff}[3c]");
        m_writer.integer(32);
        m_writer.integer(32);
        m_writer.plain("\x86\x84\x85");
        m_writer.end();
        attributes({});
        m_writer.end();
    }
    void file(const QByteArray &name, qint64 size, const QByteArray &kind = "NSFileTypeRegular")
    {
        begin("IndexedFile", name);
        constexpr quint32 text = 0x54455854, simpleText = 0x74747874; // "TEXT" and "ttxt"
        attributes(
            {{"NSFileSize", size}, {"NSFileHFSTypeCode", text}, {"NSFileHFSCreatorCode", simpleText}}, kind);
        // A local constant hides the method text(), hence the explicit this.
        for (int i = 0; i < 4; ++i)
            this->text("not used");
        m_writer.end();
    }
    // Takes the place of an item, so it has to be included in the count of its folder.
    void missingItem()
    {
        m_writer.types("@");
        m_writer.nil();
    }

    // Closes the trees, adds the three lists and finishes the archive, so it must be the last
    // call, with all folders ended. Entry i of each list belongs to tree i.
    QByteArray result(
        const QByteArrayList &names, const QByteArrayList &paths, const QByteArrayList &comments)
    {
        m_writer.end();
        for (const QByteArrayList &texts : {names, paths, comments}) {
            beginArray(int(texts.size()));
            for (const QByteArray &each : texts)
                text(each);
            m_writer.end();
        }
        m_writer.end();
        return m_writer.result();
    }

private:
    int begin(const QByteArray &className, const QByteArray &name)
    {
        // Each object is preceded by its type, which is why the helpers here write both together.
        m_writer.types("@");
        const int number = m_writer.begin({className, "NSObject"});
        text(name);
        return number;
    }
    void beginArray(int count)
    {
        m_writer.types("@");
        m_writer.beginArray(count);
    }
    void text(const QByteArray &text)
    {
        m_writer.types("@");
        m_writer.text(text);
    }
    void attributes(const std::vector<std::pair<QByteArray, qint64>> &numbers, const QByteArray &kind = {})
    {
        m_writer.types("@");
        // The two extra pairs are the type and the date, so a file with three numbers has 5 pairs.
        // Folders get an empty type.
        m_writer.beginDictionary(int(numbers.size()) + 2);
        for (const auto &[key, value] : numbers) {
            text(key);
            m_writer.types("@");
            m_writer.number('Q', value);
        }
        text("NSFileType");
        text(kind);
        text("NSFileModificationDate");
        m_writer.types("@");
        m_writer.date(0);
        m_writer.end();
    }

    ArchiveWriter m_writer;
};
