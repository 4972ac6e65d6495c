#pragma once

#include <QByteArray>

// Returns one resource from the resource fork of a classic Mac file; null if it doesn't exist. The format,
// big-endian:
//    0  u32  offset of the data    4  u32  offset of the map
// A resource's data is a u32 length followed by that many bytes. In the map:
//   24  u16  offset of the list of types from the start of the map
// The list is a u16 count minus one, and for each type: 4 characters, the u16 number of resources minus one,
// and the u16 offset of their list from the start of the list of types. There, each resource has 12 bytes:
//    0  i16  ID    5  u24  offset of its data, relative to the offset of all data
QByteArray resourceFromFork(QByteArrayView fork, QByteArrayView type, qint16 id);
