#pragma once

#include <QtGlobal>

// An item detail: the CRC-32 of the end of a PDF, without the metadata that exiftool has appended. So if
// people give a PDF a title and rename it, an update still knows which one it is. The tag is far away from
// all others.
constexpr quint16 pdfChecksum = 0x7004;
