#pragma once

#include <QIODevice>
#include <QList>
#include <functional>
#include <optional>

// An atom of a QuickTime or MPEG-4 file, big-endian:
//    0  u32  size, with this head; 1: it follows; 0: up to the end of the file
//    4   4   type
//    8  u64  size, only after a 1
// Nothing is read before it is asked for, and never outside the parent: a size below the head's or past the
// parent's end ends the walk. An atom that is not there is empty and has no children, so calls can be
// chained.
class Atom {
public:
    Atom() = default;
    static Atom wholeFile(QIODevice &file); // which must outlive its atoms

    explicit operator bool() const { return m_file; }
    QByteArray type() const { return m_type; }
    qint64 size() const { return m_size; } // of the content, as every size and offset

    static constexpr qint64 usualLimit = 1 << 20;
    QByteArray bytes(qint64 limit = usualLimit) const; // no more than the first so many
    Atom after(qint64 count) const; // without the fields that stand before the children

    // The version that 'meta' has in MPEG-4, and not in QuickTime, is passed over.
    QList<Atom> children() const;
    Atom child(QByteArrayView path) const; // the first of each type: "moov/udta/meta/ilst"

private:
    void walk(const std::function<bool(const Atom &)> &goesOn) const;

    QIODevice *m_file = nullptr;
    QByteArray m_type;
    qint64 m_start = 0;
    qint64 m_size = 0;
};

// The 'data' in an item of 'ilst':
//    0  u32  kind: 0 by the item, 1 UTF-8, 2 UTF-16, 13 JPEG, 14 PNG, 21 and 22 integers, 23 and 24 floats
//    4  u32  locale
//    8       value
struct AtomValue {
    quint32 kind = 0;
    QByteArray bytes;

    static std::optional<AtomValue> of(const Atom &item, qint64 limit = Atom::usualLimit);
};

// The beginning of 'mvhd' and 'mdhd'; the dates and the duration have 64 bits in version 1:
//    0  u8   version, then three bytes of flags
//    4  u32  made, in seconds from 1904 in UTC; 0: unknown
//    8  u32  changed
//   12  u32  ticks in a second
//   16  u32  duration in ticks; all bits set: unknown
struct AtomTimes {
    quint64 made = 0;
    double duration = 0; // seconds

    static std::optional<AtomTimes> decode(QByteArrayView bytes);
};
