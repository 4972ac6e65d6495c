#pragma once

#include <QIODevice>
#include <QList>
#include <functional>
#include <optional>

// An atom of a QuickTime or MPEG-4 file, big-endian:
//    0  u32  size including this head; 1: see the u64 below; 0: up to the end of the file
//    4   4   type
//    8  u64  size, only if the first size is 1
// An atom reads the file only when asked, and never outside its parent. An atom whose size is smaller than
// its head, or that reaches past its parent's end, ends the search. A missing atom is empty and has no
// children, so calls can be chained.
class Atom {
public:
    Atom() = default;
    static Atom wholeFile(QIODevice &file); // `file` must outlive its atoms

    explicit operator bool() const { return m_file; }
    QByteArray type() const { return m_type; }
    qint64 size() const { return m_size; } // all sizes and offsets leave out the head

    static constexpr qint64 usualLimit = 1 << 20;
    QByteArray bytes(qint64 limit = usualLimit) const; // at most the first `limit` bytes
    Atom after(qint64 count) const; // skips fields that come before the children

    // Skips the version field that 'meta' has in MPEG-4 but not in QuickTime.
    QList<Atom> children() const;
    Atom child(QByteArrayView path) const; // follows the first atom of each type: "moov/udta/meta/ilst"

private:
    void walk(const std::function<bool(const Atom &)> &goesOn) const;

    QIODevice *m_file = nullptr;
    QByteArray m_type;
    qint64 m_start = 0;
    qint64 m_size = 0;
};

// The 'data' atom in an item of 'ilst':
//    0  u32  kind: 0 by the item, 1 UTF-8, 2 UTF-16, 13 JPEG, 14 PNG, 21 and 22 integers, 23 and 24 floats
//    4  u32  locale
//    8       value
struct AtomValue {
    quint32 kind = 0;
    QByteArray bytes;

    static std::optional<AtomValue> of(const Atom &item, qint64 limit = Atom::usualLimit);
};

// The beginning of 'mvhd' and 'mdhd'. In version 1, the dates and the duration have 64 bits:
//    0  u8   version, then three bytes of flags
//    4  u32  created, in seconds since 1904, UTC; 0: unknown
//    8  u32  modified
//   12  u32  ticks per second
//   16  u32  duration in ticks; all bits set: unknown
struct AtomTimes {
    quint64 made = 0;
    double duration = 0; // seconds

    static std::optional<AtomTimes> decode(QByteArrayView bytes);
};
