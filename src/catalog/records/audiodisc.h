#pragma once

#include "core/base/bytes.h"

// What a catalog knows about its audio CD (CatalogField::AudioDisc), big-endian:
//    0  u32  duration in seconds      8  3 x u32  zeros
//    4  u32  ID of the disc          20  u32  flags
struct AudioDisc {
    enum Flag : quint32 { NumbersItsTracks = 1, HasCDText = 1u << 30, TitlesFromService = 1u << 31 };

    quint32 seconds = 0;
    quint32 discID = 0;
    quint32 flags = 0;

    bool numbersItsTracks() const { return flags & 0x7F; }

    QByteArray encode() const
    {
        ByteWriter writer(ByteReader::BigEndian);
        return writer.u32(seconds).u32(discID).u64(0).u32(0).u32(flags).result();
    }
    static AudioDisc decode(QByteArrayView bytes) // missing values become 0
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
