#include "metadata/images/dpx.h"

#include "core/base/bytes.h"
#include "metadata/images/photoreader.h"
#include "metadata/readers/plaintext.h"

static constexpr qsizetype dpxGenericSize = 1664, dpxFilmSize = 256, dpxTelevisionSize = 128;

static QString makeTimeCodeString(quint32 code)
{
    if (code == 0 || code == 0xFFFFFFFF)
        return {};
    return QString::asprintf(
        "SMPTE Timecode: %02x:%02x:%02x.%02x", code >> 24, code >> 16 & 0xFF, code >> 8 & 0xFF, code & 0xFF);
}

std::optional<DpxHeader> DpxHeader::decode(QByteArrayView firstBytes)
{
    const bool isBigEndian = firstBytes.startsWith("SDPX");
    if (firstBytes.size() < dpxGenericSize || (!isBigEndian && !firstBytes.startsWith("XPDS")))
        return {};
    ByteReader reader(firstBytes, isBigEndian ? ByteReader::BigEndian : ByteReader::LittleEndian);
    const auto numberAt = [&](qsizetype position) {
        reader.seek(position);
        return reader.i32();
    };
    DpxHeader header{{numberAt(772), numberAt(776)}};
    const qint32 industrySize = numberAt(28);
    const qsizetype television = dpxGenericSize + (industrySize == dpxTelevisionSize ? 0 : dpxFilmSize);
    // Files without industry headers may have pixels there instead.
    const bool hasTelevision = industrySize != dpxFilmSize && quint32(numberAt(4)) > television;
    if (hasTelevision && firstBytes.size() > television + dpxTelevisionSize)
        header.timeCodeString = makeTimeCodeString(quint32(numberAt(television)));
    return header.size.isEmpty() ? std::nullopt : std::optional(header);
}

std::optional<cgSimpleResult> dpxRecords(const QString &path, quint32 thumbSize)
{
    constexpr quint32 enough = 4096;
    const std::optional<DpxHeader> header = DpxHeader::decode(firstBytesOf(path, enough));
    if (!header)
        return {};
    cgSimpleResult result;
    result.mediaInfo = mediaInfoOf({.size = header->size});
    result.mediaInfo.tmmiType = MediaType::Dpx;
    if (!header->timeCodeString.isNull())
        result.extraDataDictionary.insert(QLatin1String("comment"), header->timeCodeString);
    if (const auto source = thumbSize ? ImageSource::open(path) : nullptr)
        result.visualThumbnail = thumbnailData(*source, thumbSize);
    return result;
}
