#pragma once

#include <QtGlobal>

// An item detail: the CRC-32 of a part of the file that stays the same when programs edit its metadata. So if
// people give a song or a PDF a title and rename it, an update still knows which one it is.
//   - Songs: a part of the compressed sound.
//   - PDFs: the end of the file, without the metadata that exiftool has appended.
// The tag is far away from all others.
constexpr quint16 contentChecksum = 0x7004;
