#include "helper/archives/discimage.h"

static constexpr quint64 rawSectorSize = 2352;

// A raw sector starts with 12 bytes for synchronization, 3 for its address and 1 for its mode. Mode 2 has 8
// more.
DiscImage::DiscImage(const QString &path)
    : m_file(path)
{
    const QByteArray start = m_file.read(0, 16);
    if (start.size() == 16 && start.startsWith('\0' + QByteArray(10, '\xFF') + '\0'))
        m_rawHeader = start[15] == 2 ? 24 : 16;
}

quint64 DiscImage::size() const
{
    return m_rawHeader ? m_file.size() / rawSectorSize * sectorSize : m_file.size();
}

QByteArray DiscImage::read(quint64 position, quint64 length)
{
    if (position >= size())
        return {};
    if (m_rawHeader == 0)
        return m_file.read(position, length);
    length = qMin(length, size() - position);
    const quint64 first = position / sectorSize, end = (position + length + sectorSize - 1) / sectorSize;
    const QByteArray raw = m_file.read(first * rawSectorSize, (end - first) * rawSectorSize);
    QByteArray bytes;
    for (qsizetype at = 0; at + qsizetype(rawSectorSize) <= raw.size(); at += rawSectorSize)
        bytes += QByteArrayView(raw).sliced(at + m_rawHeader, sectorSize);
    return bytes.mid(qsizetype(position % sectorSize), qsizetype(length));
}
