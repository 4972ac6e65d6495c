/*
 * Walks from the header of a resource fork to its map, through the list of types to the list of
 * the wanted type, and from there to the data. All positions are calculated from offsets in the
 * file, so both loops also check the reader's state and don't rely on the stored counts.
 */
#include "helper/resourcefork.h"

#include "core/base/bytes.h"

static constexpr quint32 lowest24Bits = 0xFFFFFF;

// Returns the number of entries in a list. It is stored minus one, so 0xFFFF means an empty list.
static quint16 countAt(ByteReader &fork, qsizetype position)
{
    fork.seek(position);
    return quint16(fork.u16() + 1);
}

static QByteArray dataAt(ByteReader &fork, qsizetype position)
{
    fork.seek(position);
    return fork.take(fork.u32()).toByteArray();
}

QByteArray resourceFromFork(QByteArrayView bytes, QByteArrayView type, qint16 id)
{
    ByteReader fork(bytes, ByteReader::BigEndian);
    const qsizetype data = fork.u32();
    const qsizetype map = fork.u32();
    fork.seek(map + 24);
    const qsizetype types = map + fork.u16();
    for (quint16 typesLeft = countAt(fork, types); typesLeft > 0 && fork.ok(); --typesLeft) {
        const bool isWanted = fork.take(4) == type;
        const quint16 count = quint16(fork.u16() + 1);
        // Read even for other types, because it moves the reader to the next entry.
        const qsizetype list = types + fork.u16();
        if (!isWanted)
            continue;
        fork.seek(list);
        for (quint16 left = count; left > 0 && fork.ok(); --left) {
            const qint16 found = fork.i16();
            fork.skip(2);
            // The upper byte of this number isn't part of the offset.
            const quint32 offset = fork.u32() & lowest24Bits;
            fork.skip(4);
            if (found == id && fork.ok())
                return dataAt(fork, data + offset);
        }
        // Only the first list of the wanted type is searched.
        return {};
    }
    return {};
}
