/*
 * Reads and writes the tagged values in an item's buffer, and converts audio tracks to and from
 * their 16-byte records. The readers for text, numbers and tracks all go through view(), where a
 * missing tag is an empty view; they turn that into an empty text, 0 or an empty list. The setters
 * first remove what is stored under the tag and then append the new value.
 */
#include "catalog/records/itemdetails.h"

#include "core/base/bytes.h"
#include "core/base/results.h"
#include "core/stores/stringfields.h"
#include "core/text/strings.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {
constexpr qsizetype trackSize = 16;
constexpr qsizetype languageSize = 4;

// This matters only for writing, as number() accepts any size. A tag whose values can exceed 32
// bits needs a case here, or setNumber() drops their upper bytes.
qsizetype numberSize(quint16 tag)
{
    switch (tag) {
    case ItemDetail::BeatsPerMinute:
        return 2;
    case ItemDetail::Duration:
    case ItemDetail::MoreFlags:
    case ItemDetail::CaptureDate:
        return 8;
    default:
        return 4;
    }
}

// The lowest bytes come first, so cutting the end off keeps small values intact: 300 in two bytes
// is 2C 01.
QByteArray littleEndian(quint64 value, qsizetype size)
{
    return ByteWriter().u64(value).result().first(size);
}
}

QByteArray AudioTrack::encode() const
{
    // The language always fills four bytes: "en" gets two spaces, longer texts are cut, and an
    // empty one becomes four zero bytes.
    return ByteWriter()
        .u32(codec)
        .bytes(language.leftJustified(language.isEmpty() ? 0 : languageSize, ' ', true))
        .zeros(language.isEmpty() ? languageSize : 0)
        .u32(channels)
        .u32(sampleRate)
        .result();
}

AudioTrack AudioTrack::decode(QByteArrayView bytes)
{
    ByteReader reader(bytes);
    AudioTrack track;
    track.codec = reader.u32();
    track.language = reader.take(languageSize).toByteArray();
    // In some catalogs, the letters are in reverse order.
    if (track.language.startsWith(' '))
        std::reverse(track.language.begin(), track.language.end());
    // Removes both kinds of filling that encode() writes, so an unknown language is empty again.
    track.language = track.language.replace('\0', "").trimmed();
    track.channels = reader.u32();
    track.sampleRate = reader.u32();
    return track;
}

QByteArrayView ItemDetails::view(quint16 tag) const
{
    quint32 length = 0;
    const char *data = nullptr;
    if (memGetMiniFDAInfo(m_buffer, tag, &length, &data) != Result::Ok)
        return {};
    return {data, qsizetype(length)};
}

QString ItemDetails::text(quint16 tag) const
{
    return PMRStringFromUTF8(view(tag));
}

quint64 ItemDetails::number(quint16 tag) const
{
    const QByteArrayView bytes = view(tag);
    // Zeros fill the missing upper bytes, so values of any size up to 8 bytes read correctly, and
    // a missing one gives 0. Of longer data, only the first 8 bytes count.
    std::array<char, sizeof(quint64)> padded = {};
    std::copy_n(bytes.begin(), qMin(size_t(bytes.size()), padded.size()), padded.begin());
    return qFromLittleEndian<quint64>(padded.data());
}

float ItemDetails::decimal(quint16 tag) const
{
    // The number holds the bits of the float, as setDecimal() stores them, and is not converted.
    return std::bit_cast<float>(quint32(number(tag)));
}

QList<AudioTrack> ItemDetails::audioTracks() const
{
    QList<AudioTrack> tracks;
    QByteArrayView rest = view(ItemDetail::Channels);
    // Each call decodes the first record of the rest. An incomplete record at the end is ignored:
    // 40 bytes give two tracks.
    for (; rest.size() >= trackSize; rest = rest.sliced(trackSize))
        tracks.append(AudioTrack::decode(rest));
    return tracks;
}

int ItemDetails::setData(quint16 tag, QByteArrayView data)
{
    if (data.size() > std::numeric_limits<quint16>::max())
        return Result::BadParameter;
    // The size check comes first, so data that is too long leaves the old value in place. `data`
    // must not be a view into this same buffer, because removing changes the buffer before the
    // data is copied.
    remove(tag);
    return data.isEmpty() ? int(Result::Ok)
                          : memAppendMiniFDAData(m_buffer, tag, quint64(data.size()), data.data());
}

int ItemDetails::setText(quint16 tag, const QString &text)
{
    remove(tag);
    return text.isEmpty() ? int(Result::Ok) : PMRStringStoreInMiniFDA(text, m_buffer, tag);
}

int ItemDetails::setNumber(quint16 tag, quint64 value)
{
    return setData(tag, littleEndian(value, numberSize(tag)));
}

int ItemDetails::setDecimal(quint16 tag, float value)
{
    return setData(tag, littleEndian(std::bit_cast<quint32>(value), sizeof(float)));
}

int ItemDetails::setAudioTracks(const QList<AudioTrack> &tracks)
{
    QByteArray records;
    for (const AudioTrack &track : tracks)
        records += track.encode();
    return setData(ItemDetail::Channels, records);
}

void ItemDetails::remove(quint16 tag)
{
    // Each call deletes one item, and a tag may occur more than once.
    while (memDeleteOneMiniFDAItem(m_buffer, tag) == Result::Ok) { }
}
