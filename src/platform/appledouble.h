#pragma once

#include <QByteArray>
#include <optional>

namespace platform {

// The companion "._NAME" in which a Mac keeps what a volume without extended attributes cannot hold.
// Numbers are big-endian, offsets count from the file's beginning:
//    0  u32  magic 0x00051607
//    4  u32  version 0x00020000
//   24  u16  number of entries, which follow: u32 kind, u32 offset, u32 length
// An entry of kind 2 is the resource fork. One of kind 9 is the 32 bytes of Finder information, behind
// which further attributes may follow after 2 more bytes:
//    0  u32  "ATTR"
//   34  u16  number of attributes, which follow, each padded to 4 bytes: u32 offset, u32 length,
//            u16 flags, u8 length of the name with its terminator, the name
struct AppleDoublePart {
    quint64 offset = 0;
    quint64 length = 0;
};

// Where an attribute lies, as the first bytes of the file say; it may lie behind them.
std::optional<AppleDoublePart> findInAppleDouble(QByteArrayView head, const QByteArray &attribute);
}
