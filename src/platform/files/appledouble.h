#pragma once

#include <QByteArray>
#include <optional>

namespace platform {

// The companion file "._NAME", in which a Mac stores extended attributes on volumes that don't support them.
// Numbers are big-endian, and offsets are from the beginning of the file:
//    0  u32  magic 0x00051607
//    4  u32  version 0x00020000
//   24  u16  number of entries, which follow: u32 kind, u32 offset, u32 length
// An entry of kind 2 is the resource fork. An entry of kind 9 contains 32 bytes of Finder information. After
// these and 2 more bytes, there may be other attributes:
//    0  u32  "ATTR"
//   34  u16  number of attributes, which follow, each padded to 4 bytes: u32 offset, u32 length,
//            u16 flags, u8 length of the name with its terminator, the name
struct AppleDoublePart {
    quint64 offset = 0;
    quint64 length = 0;
};

// Finds an attribute with the help of the file's first bytes. The attribute itself may be after them.
std::optional<AppleDoublePart> findInAppleDouble(QByteArrayView head, const QByteArray &attribute);
}
