/*
 * Puts the bands of a disk image back at their places on the disk and leaves gaps for those that
 * were never stored. Sizes and band numbers come either from indexes within one file, or from
 * Info.plist and the names of the band files. Both ways check the sizes and the free room before
 * they create the RawImage, then each band's number before copyBand writes it. RawImage::finish
 * comes last, since a gap at the end of the disk has no write that would extend the file.
 */
#include "helper/archives/sparseimage.h"

#include "core/base/bytes.h"
#include "core/files/temporaryfolder.h"
#include "core/formats/propertylist.h"
#include "helper/archives/inputfile.h"
#include "helper/archives/rawimage.h"

#include <QDir>

namespace {
constexpr quint64 largestDisk = quint64(1) << 50, largestBand = quint64(1) << 40;

// The source may end before the band does. The rest then stays unwritten, which counts as success.
// False comes only from a failed write; a read error has to be looked up in `from`.
bool copyBand(InputFile &from, quint64 offset, quint64 length, RawImage &to, quint64 place)
{
    constexpr quint64 step = 256 << 10;
    for (quint64 done = 0; done < length && offset + done < from.size(); done += step) {
        if (!to.write(place + done, from.read(offset + done, qMin(step, length - done))))
            return false;
    }
    return true;
}

// An index has 4096 bytes, big-endian, and is followed by the bands that it lists. The first one:
//    0  "sprs"    8  u32  sectors per band    16  u32  sectors of the disk    20  u64  offset of the next
//   28  u64  sectors of the disk, in later versions    64  u32 per band: its number, from 1; 0 = none
// Further indexes have the offset of the next one at 12, and their bands from 56.
struct BandIndex {
    static constexpr quint64 size = 4096, sectorSize = 512;
    quint64 bandSize = 0; // only the first index has these two sizes
    quint64 diskSize = 0;
    quint64 next = 0;
    // Zeros are kept, because a band's slot gives its place in the image.
    std::vector<quint32> bands;

    static std::optional<BandIndex> decode(QByteArrayView bytes, bool isFirst);
};

std::optional<BandIndex> BandIndex::decode(QByteArrayView bytes, bool isFirst)
{
    if (quint64(bytes.size()) != size)
        return {};
    ByteReader reader(bytes, ByteReader::BigEndian);
    BandIndex index;
    reader.seek(isFirst ? 8 : 12);
    if (isFirst) {
        index.bandSize = reader.u32() * sectorSize;
        reader.seek(16);
        index.diskSize = reader.u32() * sectorSize;
    }
    index.next = reader.u64();
    // The reader is now at 28. The count is limited to 2^41 sectors before it becomes 2^50 bytes,
    // so a huge value can't wrap around to a small disk.
    if (isFirst)
        index.diskSize = qMax(index.diskSize, qMin(reader.u64(), largestDisk / sectorSize) * sectorSize);
    reader.seek(isFirst ? 64 : 56);
    while (!reader.atEnd())
        index.bands.push_back(reader.u32());
    return index;
}
}

ArchiveOutcome layOutSparseImage(InputFile &image, const QString &target, ArchiveReply &reply)
{
    const std::optional<BandIndex> first = BandIndex::decode(image.read(0, BandIndex::size), true);
    if (!first || first->bandSize == 0 || first->bandSize > largestBand)
        return {ArchiveOutcome::Damaged};
    if (!hasRoomFor(image.size(), QFileInfo(target).path()))
        return {ArchiveOutcome::NoRoom};
    const quint64 bandSize = first->bandSize;
    RawImage raw(target, reply);
    quint64 offset = 0;
    for (std::optional<BandIndex> index = first;;) {
        quint64 end = offset + BandIndex::size;
        for (size_t slot = 0; slot < index->bands.size(); ++slot) {
            // With bands of 1 MiB, slot 2 is 2 MiB after the end of its index. If it holds number
            // 5, its data goes to 4 MiB on the disk.
            const quint64 band = index->bands[slot], start = offset + BandIndex::size + slot * bandSize;
            if (band == 0)
                continue;
            if (start >= image.size() || band > largestDisk / bandSize)
                return {ArchiveOutcome::Damaged};
            if (!copyBand(image, start, bandSize, raw, (band - 1) * bandSize))
                return {ArchiveOutcome::NoRoom};
            end = start + bandSize;
        }
        if (index->next == 0)
            return {raw.finish(first->diskSize) ? ArchiveOutcome::None : ArchiveOutcome::NoRoom};
        offset = index->next;
        index = BandIndex::decode(image.read(offset, BandIndex::size), false);
        // The next index must come after the last band in use. Offsets therefore only grow, and a
        // damaged chain can't go round in circles.
        if (!index || offset < end)
            return {ArchiveOutcome::Damaged};
    }
}

ArchiveOutcome layOutSparseBundle(const QString &bundle, const QString &target, ArchiveReply &reply)
{
    constexpr quint64 longestInfo = 1 << 20;
    InputFile infoFile(bundle + "/Info.plist");
    if (infoFile.error())
        return {ArchiveOutcome::Unreadable, "Info.plist: " + qt_error_string(infoFile.error())};
    const QVariantMap info = readPropertyList(infoFile.read(0, longestInfo)).toMap();
    const quint64 bandSize = info["band-size"].toULongLong(), diskSize = info["size"].toULongLong();
    // Missing or unreadable values arrive here as 0, which would break the division and the
    // subtraction below.
    if (bandSize == 0 || bandSize > largestBand || diskSize == 0 || diskSize > largestDisk)
        return {ArchiveOutcome::Damaged};

    const QFileInfoList bands = QDir(bundle + "/bands").entryInfoList(QDir::Files | QDir::NoSymLinks);
    quint64 needed = 0;
    for (const QFileInfo &band : bands)
        needed += qMin(quint64(band.size()), bandSize);
    if (!hasRoomFor(needed, QFileInfo(target).path()))
        return {ArchiveOutcome::NoRoom};
    RawImage raw(target, reply);
    for (const QFileInfo &band : bands) {
        bool isBand = false;
        const quint64 number = band.fileName().toULongLong(&isBand, 16);
        // Names are hexadecimal and count from 0. A disk of 10 MiB with bands of 8 MiB has bands 0
        // and 1. Other names convert to 0, so without isBand a stray file would overwrite the
        // first band.
        if (!isBand || number > (diskSize - 1) / bandSize)
            continue;
        InputFile file(band.filePath(), false);
        if (!copyBand(file, 0, bandSize, raw, number * bandSize))
            return {ArchiveOutcome::NoRoom};
        if (file.error())
            return {ArchiveOutcome::Unreadable, "a band: " + qt_error_string(file.error())};
    }
    return {raw.finish(diskSize) ? ArchiveOutcome::None : ArchiveOutcome::NoRoom};
}
