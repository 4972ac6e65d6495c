#pragma once

#include "core/base/bytes.h"

// What a catalogue knows of its audio CD (CatalogField::AudioDisc), big-endian:
//    0  u32  duration in seconds      8  3 x u32  zeros
//    4  u32  ID of the disc          20  u32  flags
struct AudioDisc {
    quint32 seconds = 0;
    quint32 discID = 0;
    quint32 flags = 0;

    bool numbersItsTracks() const { return flags & 0x7F; }

    static AudioDisc decode(QByteArrayView bytes) // what is missing is 0
    {
        ByteReader reader(bytes, ByteReader::BigEndian);
        AudioDisc disc;
        disc.seconds = reader.u32();
        disc.discID = reader.u32();
        reader.skip(12);
        disc.flags = reader.u32();
        return disc;
    }
};
