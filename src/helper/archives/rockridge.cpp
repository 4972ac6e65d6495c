#include "helper/archives/rockridge.h"

#include "core/base/bytes.h"

#include <sys/stat.h>

static TMTime inQuartersFromUtc(const QDateTime &date, char quarters)
{
    constexpr int quarter = 15 * 60;
    return date.isValid() ? convDarwinTimeToTamblorTime(date.toSecsSinceEpoch() - quarter * qint8(quarters))
                          : 0;
}

// Years since 1900, month, day, hour, minute, second, and the time zone in quarters of an hour.
TMTime isoDate(QByteArrayView date)
{
    return date.size() < 7
        ? 0
        : inQuartersFromUtc(
            civilDateTime(1900 + quint8(date[0]), date[1], date[2], date[3], date[4], date[5]), date[6]);
}

// "YYYYMMDDHHMMSS", hundredths, and the time zone as above.
static TMTime longIsoDate(QByteArrayView date)
{
    const auto number = [&](qsizetype at, qsizetype digits) { return date.sliced(at, digits).toInt(); };
    return date.size() < 17 ? 0
                            : inQuartersFromUtc(civilDateTime(number(0, 4), number(4, 2), number(6, 2),
                                                    number(8, 2), number(10, 2), number(12, 2)),
                                date[16]);
}

// Each field has a kind of two letters, its length including these four bytes, and a version.
RockRidge::RockRidge(DiscImage &disc, QByteArray fields)
{
    constexpr int mostAreas = 100; // damaged discs can have endless ones
    constexpr qsizetype head = 4;
    for (int area = 0; area < mostAreas && !fields.isEmpty(); ++area) {
        m_rest = {};
        for (QByteArrayView left = fields; left.size() >= head;) {
            const qsizetype length = quint8(left[2]);
            if (length < head || length > left.size() || left.startsWith("ST"))
                break;
            takeField(left.first(2), left.sliced(head, length - head));
            left = left.sliced(length);
        }
        fields = m_rest.readAll(disc);
    }
}

void RockRidge::takeField(QByteArrayView kind, QByteArrayView data)
{
    ByteReader reader(data); // numbers are stored twice, the second time as big-endian
    const auto is = [&](QByteArrayView name) { return kind == name; };
    const auto number = [&] {
        const quint32 value = reader.u32();
        reader.skip(4);
        return value;
    };
    if (is("NM") && !data.isEmpty()) {
        name += data.sliced(1); // long names have several of these
    } else if (is("PX")) {
        const quint32 kindOfFile = number() & S_IFMT;
        if (kindOfFile == S_IFDIR)
            type = ArchiveEntry::Folder;
        else if (kindOfFile == S_IFLNK)
            type = ArchiveEntry::Link;
        else
            isSpecial = kindOfFile != S_IFREG && kindOfFile != 0;
    } else if (is("TF") && !data.isEmpty()) {
        takeDates(data);
    } else if (is("CL")) {
        movedFolder = number();
    } else if (is("RE")) {
        isMovedFolder = true;
    } else if (is("ZF") && data.startsWith("pz")) {
        reader.skip(4);
        uncompressedSize = number();
    } else if (is("CE")) {
        constexpr quint64 longestArea = 32 << 10;
        const quint64 sector = number(), start = number(), length = number();
        if (reader.ok())
            m_rest = {sector * DiscImage::sectorSize + start, qMin(length, longestArea)};
    }
}

// The first byte says which dates follow, starting with creation and modification, and whether they are long.
void RockRidge::takeDates(QByteArrayView data)
{
    constexpr quint8 hasCreation = 1, hasModification = 2, areLong = 128;
    const quint8 flags = quint8(data[0]);
    ByteReader reader(data.sliced(1));
    const auto next = [&] {
        return flags & areLong ? longIsoDate(reader.take(17)) : isoDate(reader.take(7));
    };
    if (flags & hasCreation)
        created = next();
    if (flags & hasModification)
        modified = next();
}
