/*
 * Converts requests and replies between structs and the bytes in the pipe. Encoders fill gaps with
 * zeros to reach fixed positions, and decoders jump to the same positions, so both must change
 * together. Numbers are little-endian unless they go through bigEndian() or a reader made for that
 * order. Input that is too short decodes to nothing.
 */
#include "metadata/client/helperprotocol.h"

#include "catalog/records/iptcrecord.h"
#include "core/base/bytes.h"

#include <QCborValue>

static QByteArray bigEndian(quint32 number)
{
    return ByteWriter(ByteReader::BigEndian).u32(number).result();
}

// The length counts bytes, so the path must already be UTF-8: "/é" has 3, which makes a request of
// 12 + 3 = 15 bytes.
QByteArray encodeHelperRequest(quint32 command, quint32 parameter, const QByteArray &path)
{
    return bigEndian(command) + bigEndian(parameter) + bigEndian(quint32(path.size())) + path;
}

// The path's length doesn't include the time. After a path of 20 bytes, the time starts at byte
// 32.
QByteArray encodeFrameRequest(quint32 longestSide, const QByteArray &path, quint32 milliseconds)
{
    return encodeHelperRequest(HelperCommand::MovieFrame, longestSide, path) + bigEndian(milliseconds);
}

QByteArray encodeRecordsRequest(const cgSimpleParam &param, const QByteArray &path)
{
    return bigEndian(HelperCommand::Records) + param.encode() + bigEndian(quint32(path.size())) + path;
}

QByteArray HelperReplyHead::encode() const
{
    return ByteWriter().u32(command).u32(0).bytes(mediaInfo.encode()).bytes(bigEndian(dataSize)).result();
}

std::optional<HelperReplyHead> HelperReplyHead::decode(QByteArrayView bytes)
{
    ByteReader reader(bytes);
    HelperReplyHead head;
    head.command = reader.u32();
    reader.skip(4);
    const auto info = tmMediaInfo::decode(reader.take(16));
    head.dataSize = ByteReader(reader.take(4), ByteReader::BigEndian).u32();
    if (!reader.ok() || !info)
        return {};
    head.mediaInfo = *info;
    return head;
}

QByteArray cgSimpleParam::encode() const
{
    ByteWriter writer;
    writer.u8(kind).u8(quint8(songFormat)).zeros(14).u32(thumbSize).u32(thumbMaxBytes);
    writer.u8(wantMetadata).zeros(3).u32(videoThumbSize).u8(wantVideo).zeros(7);
    writer.u32(quint32(videoContactSheet)).zeros(6).u8(pdfFullContent).u8(analyzeImage).zeros(4);
    return writer.result();
}

std::optional<cgSimpleParam> cgSimpleParam::decode(QByteArrayView bytes)
{
    ByteReader reader(bytes);
    cgSimpleParam param;
    param.kind = reader.u8();
    param.songFormat = SongFormat(reader.u8());
    reader.seek(16);
    param.thumbSize = reader.u32();
    param.thumbMaxBytes = reader.u32();
    param.wantMetadata = reader.u8() != 0;
    reader.seek(28);
    param.videoThumbSize = reader.u32();
    param.wantVideo = reader.u8() != 0;
    reader.seek(40);
    param.videoContactSheet = reader.i32();
    reader.seek(50);
    // Only 1 counts here, while the other flags accept any value but 0.
    param.pdfFullContent = reader.u8() == 1;
    param.analyzeImage = reader.u8() != 0;
    // The fields end at byte 52. Moving on to 56 makes ok() cover the last four bytes, too.
    reader.seek(size);
    return reader.ok() ? std::optional(param) : std::nullopt;
}

void cgSimpleResult::setIptc(const iptcFullData &iptc)
{
    compressedIPTCData = iptc.encode();
    itemExtrasFDA.setText(HelperDetail::CatalogSets, iptc.catalogSets);
    itemExtrasFDA.setText(HelperDetail::Label, iptc.label);
}

QByteArray cgSimpleResult::encode() const
{
    const QByteArray extras = itemExtrasFDA.encode();
    // An empty map would take one byte in CBOR. Sending none works as well, because decode() turns
    // that into an empty map.
    const QByteArray further =
        extraDataDictionary.isEmpty() ? QByteArray() : extraDataDictionary.toCborValue().toCbor();
    const auto sizeOf = [](const QByteArray &part) { return quint32(part.size()); };

    // The lengths don't follow the order of the parts: the ID3 tags have the first length, at byte
    // 8, but are sent sixth.
    ByteWriter writer;
    writer.zeros(8).u32(sizeOf(compressedID3Tags)).zeros(4);
    writer.zeros(8).u32(sizeOf(compressedIPTCData)).zeros(4);
    writer.zeros(8).u32(sizeOf(compressedEXIFData));
    writer.u64(sizeOf(extras)).u64(sizeOf(extras)).zeros(8).u32(sizeOf(extras));
    // A label of -1 travels as 65535, and i16() turns it back into -1.
    writer.bytes(mediaInfo.encode()).u16(quint16(colorLabelIndex)).zeros(6);
    writer.zeros(8).u32(sizeOf(visualThumbnail)).zeros(4);
    writer.zeros(16);
    writer.zeros(8).u32(sizeOf(textContentData)).zeros(4);
    writer.zeros(8).u32(sizeOf(further)).zeros(4);

    // This order must match the calls of partAt() in decode(). Two swapped parts would still add
    // up to the same length, so the check at its end wouldn't notice.
    writer.bytes(visualThumbnail).bytes(compressedIPTCData).bytes(compressedEXIFData).bytes(further);
    return writer.bytes(extras).bytes(compressedID3Tags).bytes(textContentData).result();
}

std::optional<cgSimpleResult> cgSimpleResult::decode(QByteArrayView bytes)
{
    // One reader jumps between the lengths while the other walks through the parts from byte 160.
    // After a thumbnail of 1000 bytes, the IPTC data starts at 1160.
    ByteReader head(bytes), parts(bytes);
    parts.seek(headSize);
    const auto partAt = [&](qsizetype lengthField) {
        head.seek(lengthField);
        return parts.take(head.u32()).toByteArray();
    };
    cgSimpleResult result;
    result.visualThumbnail = partAt(104);
    result.compressedIPTCData = partAt(24);
    result.compressedEXIFData = partAt(40);
    result.extraDataDictionary = QCborValue::fromCbor(partAt(152)).toMap();
    result.itemExtrasFDA = ItemDetails::decode(partAt(68));
    result.compressedID3Tags = partAt(8);
    result.textContentData = partAt(136);

    head.seek(72);
    const auto info = tmMediaInfo::decode(head.take(16));
    result.colorLabelIndex = head.i16();
    if (!info || !parts.ok() || !parts.atEnd())
        return {};
    result.mediaInfo = *info;
    return result;
}
