#include "helper/archives/discimage.h"

#include "core/base/bytes.h"

static constexpr quint64 rawSectorSize = 2352;

// A raw sector starts with 12 bytes for synchronization, 3 for its address and 1 for its mode. Mode 2 has 8
// more. Before a floppy disk, old Macs have the sizes of its data and of something else at 64 (u32,
// big-endian) and 1 at 82 (u16).
DiscImage::DiscImage(const QString &path)
    : m_file(path)
{
    constexpr qsizetype floppyHeader = 84;
    const QByteArray start = m_file.read(0, floppyHeader);
    if (start.size() < floppyHeader)
        return;
    if (start.startsWith('\0' + QByteArray(10, '\xFF') + '\0'))
        m_rawHeader = start[15] == 2 ? 24 : 16;
    ByteReader reader(start, ByteReader::BigEndian);
    reader.seek(64);
    const quint64 size = quint64(reader.u32()) + reader.u32() + floppyHeader;
    if (start.endsWith(QByteArrayView("\1\0", 2)) && size == m_file.size())
        m_start = floppyHeader;
}

quint64 DiscImage::size() const
{
    return m_rawHeader ? m_file.size() / rawSectorSize * sectorSize : m_file.size() - m_start;
}

QByteArray DiscImage::read(quint64 position, quint64 length)
{
    if (position >= size())
        return {};
    if (m_rawHeader == 0)
        return m_file.read(m_start + position, length);
    length = qMin(length, size() - position);
    const quint64 first = position / sectorSize, end = (position + length + sectorSize - 1) / sectorSize;
    const QByteArray raw = m_file.read(first * rawSectorSize, (end - first) * rawSectorSize);
    QByteArray bytes;
    for (qsizetype at = 0; at + qsizetype(rawSectorSize) <= raw.size(); at += rawSectorSize)
        bytes += QByteArrayView(raw).sliced(at + m_rawHeader, sectorSize);
    return bytes.mid(qsizetype(position % sectorSize), qsizetype(length));
}
