#pragma once

#include "helper/archives/discimage.h"

#include <vector>

// Bytes that lie in several places on a disc, such as a file in fragments or a partition with replaced
// blocks.
class DiscExtents {
public:
    static constexpr quint64 unwritten = ~quint64(0); // the place of bytes that are all 0

    DiscExtents() = default;
    DiscExtents(quint64 place, quint64 size) { add(place, size); }

    void add(quint64 place, quint64 size);
    void add(const DiscExtents &more);
    DiscExtents part(quint64 start, quint64 size) const; // ends where these bytes end

    quint64 size() const { return m_size; }
    quint64 firstPlace() const { return m_extents.empty() ? unwritten : m_extents.front().place; }
    bool areWithin(quint64 discSize) const;

    QByteArray read(DiscImage &disc, quint64 start, quint64 size) const;
    QByteArray readAll(DiscImage &disc) const; // for folders and tables

private:
    struct Extent {
        quint64 start, place, size;
    };
    std::vector<Extent> m_extents;
    quint64 m_size = 0;
};
