/*
 * Reads big-endian fields out of byte records, and hands out parts of a file as such records while
 * remembering which bytes are gone. Numbers are read through at(), which makes a new reader for
 * each call, so a record keeps no position between reads.
 */
#include "importers/binary/macrecord.h"

#include "core/text/macroman.h"

QString macText(QByteArrayView macRoman)
{
    return fromMacRoman(macRoman);
}

QString macFileName(QByteArrayView macRoman)
{
    return fromMacRoman(macRoman).replace('/', ':');
}

ByteReader MacRecord::at(qsizetype offset) const
{
    ByteReader reader(m_bytes, ByteReader::BigEndian);
    reader.seek(offset);
    return reader;
}

QByteArrayView MacRecord::bytes(qsizetype offset, qsizetype length) const
{
    const qsizetype begin = qBound(qsizetype(0), offset, m_bytes.size());
    return m_bytes.sliced(begin, qBound(qsizetype(0), length, m_bytes.size() - begin));
}

quint32 MacRecord::code(qsizetype offset) const
{
    return qbswap(u32(offset));
}

QByteArrayView MacRecord::text(qsizetype offset, qsizetype longest) const
{
    return bytes(offset + 1, qMin(qsizetype(u8(offset)), longest));
}

MacRecord RecordFile::look(quint64 offset, quint64 length) const
{
    if (offset > size() || length > size() - offset)
        return {};
    return MacRecord(m_bytes.sliced(qsizetype(offset), qsizetype(length)));
}

MacRecord RecordFile::take(quint64 offset, quint64 length)
{
    const MacRecord record = look(offset, length);
    return record.isEmpty() || !isFresh(offset, offset + length) ? MacRecord() : record;
}

// A true result also marks the range as taken. A range that starts where an earlier one ends is
// joined to it: 0 to 10 and then 10 to 20 are stored as 0 to 20. take() calls this after look()
// has checked the range, so offset + length can't overflow.
bool RecordFile::isFresh(quint64 begin, quint64 end)
{
    const auto next = m_taken.upper_bound(begin);
    if (next != m_taken.end() && next->first < end)
        return false;
    if (next != m_taken.begin()) {
        const auto before = std::prev(next);
        if (before->second > begin)
            return false;
        if (before->second == begin) {
            before->second = end;
            return true;
        }
    }
    m_taken.emplace_hint(next, begin, end);
    return true;
}
