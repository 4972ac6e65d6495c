/*
 * Turns an export order into bytes and back, so both functions must handle the fields in the same
 * order. An invalid color space travels as a profile of length 0 and is invalid again after
 * decoding.
 */
#include "metadata/pictures/pictureorder.h"

#include "core/base/bytes.h"
#include "metadata/client/helperpicture.h"

QByteArray PictureOrder::encode() const
{
    const QByteArray profile = colorSpace.iccProfile();
    ByteWriter writer;
    writer.u32(quint32(longestSide)).u8(quint8(format)).u8(wantsPixels).u8(keepsExif).u8(keepsIptc);
    writer.u8(quint8(quality)).u32(quint32(profile.size())).bytes(profile);
    // The picture has no length before it, so it must come last: decode() takes all the bytes that
    // are left.
    if (!picture.isNull())
        writer.bytes(HelperPicture{picture}.encode());
    return writer.result();
}

std::optional<PictureOrder> PictureOrder::decode(QByteArrayView bytes)
{
    ByteReader reader(bytes);
    PictureOrder order;
    order.longestSide = reader.i32();
    const quint8 format = reader.u8();
    order.format = PictureFormat(format);
    order.wantsPixels = reader.u8() != 0;
    order.keepsExif = reader.u8() != 0;
    order.keepsIptc = reader.u8() != 0;
    order.quality = reader.u8();
    const QByteArray profile = reader.take(reader.u32()).toByteArray();
    // The reader is checked once, after all fixed fields and the profile. A number beyond the last
    // PictureFormat is refused here, before anyone can use the enum value.
    if (!reader.ok() || order.longestSide < 0 || format > quint8(PictureFormat::Heic))
        return {};
    if (!profile.isEmpty())
        order.colorSpace = QColorSpace::fromIccProfile(profile);
    if (reader.atEnd())
        return order;
    const auto picture = HelperPicture::decode(reader.take(quint64(reader.left())).toByteArray());
    if (!picture)
        return {};
    order.picture = picture->image;
    return order;
}
