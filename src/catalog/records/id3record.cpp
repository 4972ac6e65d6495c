/*
 * Packs the tags of a song into one block of bytes and reads them back, whole or one value at a
 * time. A fixed head holds the numbers and eight text lengths; the texts follow without
 * separators, so each one starts where the lengths before it end. Writing and reading both walk
 * id3Texts, whose order must therefore match the stored layout. For a single value,
 * mp3GetStringRef() decodes the numbers, then formats one of them or fetches one text.
 */
#include "catalog/records/id3record.h"

#include "catalog/records/records.texts.h"
#include "core/base/bytes.h"
#include "core/base/format.h"
#include "core/text/strings.h"
#include "core/text/textformats.h"

#include <numeric>

namespace {
constexpr char id3Magic[] = "BB";
constexpr qsizetype numbersOffset = 4;
constexpr qsizetype id3LengthsOffset = 24;
constexpr qsizetype encodingOffset = 40;
constexpr qsizetype id3HeadSize = 42;
constexpr qsizetype largestID3Texts = 65535;
constexpr size_t textCount = mp3CompressedTags::storedTexts;

// In the order in which they are stored.
constexpr struct {
    Id3Text::Code selector;
    QString mp3CompressedTags::*text;
} id3Texts[textCount] = {
    {Id3Text::Title, &mp3CompressedTags::title},
    {Id3Text::Artist, &mp3CompressedTags::artist},
    {Id3Text::Album, &mp3CompressedTags::album},
    {Id3Text::Comment, &mp3CompressedTags::comment},
    {Id3Text::Genre, &mp3CompressedTags::genre},
    {Id3Text::Encoder, &mp3CompressedTags::encoder},
    {Id3Text::Composer, &mp3CompressedTags::composer},
    {Id3Text::Lyrics, &mp3CompressedTags::lyrics},
};

// The size check covers the whole head, so code that runs after it can read at fixed offsets below
// 42 without further checks.
bool isPackedId3(QByteArrayView packed)
{
    return packed.size() >= id3HeadSize && packed.startsWith(id3Magic);
}

// Expects a packed record. The byte order is in doubt only if the head and all texts together
// would be longer than the record.
std::array<quint16, textCount> lengthsOf(QByteArrayView packed)
{
    std::array<quint16, textCount> lengths;
    ByteReader reader(packed, ByteReader::BigEndian);
    reader.seek(id3LengthsOffset);
    for (quint16 &length : lengths)
        length = reader.u16();
    if (std::accumulate(lengths.begin(), lengths.end(), id3HeadSize) <= packed.size())
        return lengths;
    // In some catalogs, the lengths of artist and composer are little-endian.
    constexpr quint16 longestName = 1024;
    for (size_t i = 0; i < textCount; ++i) {
        const Id3Text::Code selector = id3Texts[i].selector;
        // Example: a length of 12 stored as 0C 00 reads as 3072, which is above 1024, and swapping
        // makes it 12 again. Shorter lengths stay as they are.
        if ((selector == Id3Text::Artist || selector == Id3Text::Composer) && lengths[i] > longestName)
            lengths[i] = qbswap(lengths[i]);
    }
    return lengths;
}

QString id3Text(QByteArrayView packed, Id3Text::Code selector)
{
    const QByteArrayView bytes = mp3StoredText(packed, selector);
    return mp3TextsAreUtf8(packed) ? PMRStringFromUTF8(bytes) : PMRStringFromMacRoman(bytes);
}

// 0 stands for "unknown" in the record, so it gives a null string instead of "0".
QString numberText(quint32 number)
{
    return number == 0 ? QString() : QString::number(number);
}

// Track 3 with a count of 12 gives both numbers, track 3 without a count gives "3", and a count
// without a track gives null.
QString trackText(const mp3CompressedTags &tags)
{
    if (tags.track == 0 || tags.trackCount == 0)
        return numberText(tags.track);
    return Text::TrackOfCount(tags.track, tags.trackCount);
}

QString bitRateText(const mp3CompressedTags &tags)
{
    if (tags.bitRate == 0)
        return {};
    return numberText(tags.bitRate)
        + (tags.variableBitRate ? Text::VariableBitRateUnit() : Text::BitRateUnit());
}

QString sampleRateText(const mp3CompressedTags &tags)
{
    if (tags.sampleRate == 0)
        return {};
    return Text::Hertz(PMRStringMakeGroupedNumberString(tags.sampleRate));
}

QString channelModeText(const mp3CompressedTags &tags)
{
    constexpr TextID byMode[] = {Text::Stereo, Text::JointStereo, Text::DualChannel, Text::Mono};
    // Stereo is 0, the same as a field that was never set. A duration is therefore required before
    // the mode is believed.
    const bool isKnown = tags.duration != 0 && tags.channelMode < std::size(byMode);
    return isKnown ? byMode[tags.channelMode]() : QString();
}

// Version 1 and layer 0 have no name. If either name is missing, the result is null rather than
// half a description.
QString versionText(const mp3CompressedTags &tags)
{
    constexpr TextID byVersion[] = {Text::Mpeg25, {}, Text::Mpeg2, Text::Mpeg1};
    constexpr TextID byLayer[] = {{}, Text::MpegLayer3, Text::MpegLayer2, Text::MpegLayer1};
    const TextID version = tags.version < std::size(byVersion) ? byVersion[tags.version] : TextID();
    const TextID layer = tags.layer < std::size(byLayer) ? byLayer[tags.layer] : TextID();
    return version && layer ? formatText("%@, %@", {version(), layer()}) : QString();
}
}

QByteArray mp3CompressedTags::encode() const
{
    QByteArray texts;
    ByteWriter lengths(ByteReader::BigEndian);
    for (const auto &row : id3Texts) {
        // The total must fit into 16 bits, so each text gets only what the earlier ones left over.
        // After a title of 100 bytes, the artist can have at most 65,435.
        const QByteArray text =
            cutUtf8(PMRStringGetUTF8Bytes(this->*row.text), largestID3Texts - texts.size());
        lengths.u16(quint16(text.size()));
        texts += text;
    }
    ByteWriter writer(ByteReader::BigEndian);
    // The order and width of these calls make up the layout, and decodeNumbers() has to read the
    // same sequence. They fill 24 bytes, which is where the lengths must begin.
    writer.bytes(id3Magic).u16(quint16(texts.size())).u32(bitRate).u32(sampleRate).u16(duration);
    writer.u8(channelMode).u8(version).u8(layer).u8(variableBitRate).u16(year).u16(track).u16(trackCount);
    // Eight lengths take bytes 24 to 39. The 1 at offset 40 marks the texts as UTF-8, which is how
    // they were converted above.
    return writer.bytes(lengths.result()).u16(1).bytes(texts).zeros(2).result();
}

std::optional<mp3CompressedTags> mp3CompressedTags::decodeNumbers(QByteArrayView packed)
{
    if (!isPackedId3(packed))
        return std::nullopt;
    ByteReader reader(packed, ByteReader::BigEndian);
    // Skips the magic and the total size of the texts, which the readers don't use: they rely on
    // the single lengths.
    reader.seek(numbersOffset);
    mp3CompressedTags tags;
    tags.bitRate = reader.u32();
    tags.sampleRate = reader.u32();
    tags.duration = reader.u16();
    tags.channelMode = reader.u8();
    tags.version = reader.u8();
    tags.layer = reader.u8();
    tags.variableBitRate = reader.u8() != 0;
    tags.year = reader.u16();
    tags.track = reader.u16();
    tags.trackCount = reader.u16();
    return tags;
}

std::optional<mp3CompressedTags> mp3CompressedTags::decode(QByteArrayView packed)
{
    std::optional<mp3CompressedTags> tags = decodeNumbers(packed);
    if (!tags)
        return tags;
    for (const auto &row : id3Texts)
        (*tags).*row.text = id3Text(packed, row.selector);
    return tags;
}

// The results are views into `packed` and must not outlive its bytes. For anything but a packed
// record, all of them are empty.
std::array<QByteArrayView, textCount> mp3StoredTexts(QByteArrayView packed)
{
    std::array<QByteArrayView, textCount> texts;
    if (!isPackedId3(packed))
        return texts;
    ByteReader reader(packed.sliced(id3HeadSize));
    const std::array<quint16, textCount> lengths = lengthsOf(packed);
    // Each take() moves the reader on to the next text, so none can be left out, even if only a
    // later one is wanted.
    for (size_t i = 0; i < textCount; ++i)
        texts[i] = reader.take(lengths[i]);
    return texts;
}

// The codes don't follow the stored order: Title is 3 but comes first. That is why the table is
// searched. Codes made from numbers, such as Year, have no row and give an empty view.
QByteArrayView mp3StoredText(QByteArrayView packed, Id3Text::Code selector)
{
    for (size_t i = 0; i < textCount; ++i) {
        if (id3Texts[i].selector == selector)
            return mp3StoredTexts(packed)[i];
    }
    return {};
}

bool mp3TextsAreUtf8(QByteArrayView packed)
{
    return isPackedId3(packed) && qFromBigEndian<quint16>(packed.data() + encodingOffset) != 0;
}

QString mp3GetStringRef(QByteArrayView packed, Id3Text::Code selector)
{
    const std::optional<mp3CompressedTags> tags = mp3CompressedTags::decodeNumbers(packed);
    if (!tags)
        return {};
    switch (selector) {
    case Id3Text::CommentInOneLine:
        return id3Text(packed, Id3Text::Comment).replace(u'\r', u' ');
    case Id3Text::Year:
        return numberText(tags->year);
    case Id3Text::Duration:
        return tags->duration == 0 ? QString() : PMRStringMakeDurationString(tags->duration);
    case Id3Text::TrackOfCount:
        return trackText(*tags);
    case Id3Text::BitRate:
        return bitRateText(*tags);
    case Id3Text::SampleRate:
        return sampleRateText(*tags);
    case Id3Text::ChannelMode:
        return channelModeText(*tags);
    case Id3Text::Version:
        return versionText(*tags);
    case Id3Text::Track:
        return numberText(tags->track);
    default:
        // The stored texts end up here. A code without a row in id3Texts gets no bytes.
        return id3Text(packed, selector);
    }
}
