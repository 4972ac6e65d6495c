/*
 * Maps a contiguous file to the pieces of a disc image that hold it. Extents are kept in file
 * order without gaps, each with its start in the file, so part can search them and read can join
 * their bytes. Unwritten extents have no place on the disc and read as zeros.
 */
#include "helper/archives/discextents.h"

#include <algorithm>

void DiscExtents::add(quint64 place, quint64 size)
{
    if (size == 0)
        return;
    Extent *last = m_extents.empty() ? nullptr : &m_extents.back();
    // Joins adjacent pieces: 50 bytes at 100 and 10 bytes at 150 become 60 bytes at 100.
    if (last && place == (last->place == unwritten ? unwritten : last->place + last->size))
        last->size += size;
    else
        m_extents.push_back({m_size, place, size});
    m_size += size;
}

void DiscExtents::add(const DiscExtents &more)
{
    for (const Extent &extent : more.m_extents)
        add(extent.place, extent.size);
}

DiscExtents DiscExtents::part(quint64 start, quint64 size) const
{
    DiscExtents part;
    // Finds the first extent beyond the start and steps back to the one containing it. With
    // extents starting at 0 and 100, a start of 120 leads to the second, of which 20 bytes are
    // skipped.
    auto extent = std::ranges::upper_bound(m_extents, start, {}, &Extent::start);
    if (extent != m_extents.begin())
        --extent;
    for (; extent != m_extents.end() && part.size() < size && start < m_size; ++extent) {
        const quint64 skipped = start - extent->start,
                      length = qMin(extent->size - skipped, size - part.size());
        part.add(extent->place == unwritten ? unwritten : extent->place + skipped, length);
        start += length;
    }
    return part;
}

bool DiscExtents::areWithin(quint64 discSize) const
{
    return std::ranges::all_of(m_extents, [&](const Extent &extent) {
        // Subtracting instead of adding avoids an overflow with huge values.
        return extent.place == unwritten
            || (extent.place <= discSize && extent.size <= discSize - extent.place);
    });
}

QByteArray DiscExtents::read(DiscImage &disc, quint64 start, quint64 size) const
{
    QByteArray bytes;
    for (const Extent &extent : part(start, size).m_extents) {
        const QByteArray read =
            extent.place == unwritten ? QByteArray() : disc.read(extent.place, extent.size);
        // Pads short reads with zeros, so that the following extents keep their offsets.
        bytes += read.leftJustified(qsizetype(extent.size), '\0');
    }
    return bytes;
}

// Damaged ones can claim any size.
QByteArray DiscExtents::readAll(DiscImage &disc) const
{
    constexpr quint64 most = 256 << 20;
    return read(disc, 0, std::min({m_size, disc.size(), most}));
}
