#pragma once

#include <QByteArray>
#include <QString>
#include <array>
#include <optional>

// What mp3GetStringRef() can return. Artist to Lyrics are stored as texts; the rest is made from the record's
// numbers.
namespace Id3Text {
enum Code : int {
    Artist = 1,
    Album,
    Title,
    Comment,
    Genre,
    Encoder,
    Composer,
    Lyrics,
    CommentInOneLine,

    Year = 66,
    Duration,
    TrackOfCount, // 3 of 12
    BitRate,
    SampleRate,
    ChannelMode,
    Version, // MPEG 1, Layer III
    Track,
};
}

// The tags of a song, packed under ItemField::Id3. Big-endian:
//    0  "BB"                         17  u8   1 = variable bit rate
//    2  u16  bytes of all texts      18  u16  year    20  u16  track    22  u16  tracks
//    4  u32  bit rate in kbit/s      24  8 x u16  lengths of: title, artist, album, comment, genre,
//    8  u32  sample rate in Hz                    encoder, composer, lyrics
//   12  u16  duration in seconds     40  u16  1 = the texts are UTF-8, 0 = MacRoman
//   14  u8   channel mode            42  the texts in the order of their lengths, and two zeros
//   15  u8   MPEG version    16  u8  layer
struct mp3CompressedTags {
    enum ChannelMode : quint8 { Stereo, JointStereo, DualChannel, Mono };
    static constexpr int storedTexts = 8;

    quint32 bitRate = 0;
    quint32 sampleRate = 0;
    quint16 duration = 0;
    quint8 channelMode = Stereo;
    quint8 version = 0; // 0 MPEG 2.5, 2 MPEG 2, 3 MPEG 1
    quint8 layer = 0; // 1 Layer III, 2 Layer II, 3 Layer I
    bool variableBitRate = false;
    quint16 year = 0;
    quint16 track = 0;
    quint16 trackCount = 0;
    QString title, artist, album, comment, genre, encoder, composer, lyrics;

    // If the texts exceed 65,535 bytes in total, the last ones are shortened, beginning with the lyrics.
    QByteArray encode() const;
    static std::optional<mp3CompressedTags> decode(QByteArrayView packed);
    // Skips the texts, which take the most time to decode.
    static std::optional<mp3CompressedTags> decodeNumbers(QByteArrayView packed);
};

// Return stored texts without unpacking the record. Empty if they are missing or their length is wrong. Check
// mp3TextsAreUtf8() for their encoding.
QByteArrayView mp3StoredText(QByteArrayView packed, Id3Text::Code selector);
std::array<QByteArrayView, mp3CompressedTags::storedTexts> mp3StoredTexts(QByteArrayView packed);
bool mp3TextsAreUtf8(QByteArrayView packed);

QString mp3GetStringRef(QByteArrayView packed, Id3Text::Code selector); // null if there is no value
