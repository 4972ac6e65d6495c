#pragma once

#include <QByteArray>

// One resource of a classic Mac file's resource fork; null when it is not there. Big-endian:
//    0  u32  offset of the data    4  u32  offset of the map
// A resource's data are a u32 length and as many bytes. In the map:
//   24  u16  offset of the list of types, from the map's beginning
// The list is a u16 count minus one, and for each type: 4 characters, u16 number of resources minus one,
// u16 offset of their list, from the beginning of the list of types. There, each resource has 12 bytes:
//    0  i16  ID    5  u24  offset of its data, behind the data's offset
QByteArray resourceFromFork(QByteArrayView fork, QByteArrayView type, qint16 id);
