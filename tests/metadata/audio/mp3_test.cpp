/*
 * Composes MPEG streams and ID3 tags from bytes and compares what mp3GetFileInfo makes of them.
 * Tag tests mainly go through tagsOf: the variant with three arguments wraps a single frame into a
 * tag, the other puts the tag before a short sound and returns the parsed tags. Where the stream
 * itself or a tag at the end matters, the tests build the whole file and call the parser directly.
 */
#include "core/preferences/pref.h"
#include "metadata/audio/songsamples.h"

#include <gtest/gtest.h>

static mp3TagsData tagsOf(const QByteArray &tag)
{
    return parsed(mp3GetFileInfo, tag + mpegSound(600)).tags;
}

static mp3TagsData tagsOf(int version, const QByteArray &id, const QByteArray &data)
{
    return tagsOf(id3Tag(version, id3Frame(version, id, data)));
}

TEST(Mp3, HasTheValuesOfItsStream)
{
    // Writes a Xing header with a frame count at offset, leaving size bytes from there on. The
    // offset is 4 bytes of frame header plus the side information: 32 for MPEG 1 stereo, 17 for
    // MPEG 1 mono and MPEG 2 stereo, 9 for MPEG 2 mono.
    const auto variable = [](quint32 header, int offset, quint32 frames, qsizetype size) {
        return mpegSound(offset + size, header).replace(offset, 12, "Xing" + big32(1) + big32(frames));
    };
    const QByteArray frames = mpegSound(417).repeated(120);
    // After the first number, info has seconds, kbit/s, Hz and whether the rate varies: 48,000
    // bytes at 128 kbit/s last 3 seconds. With a frame count of 0, the length comes from the bit
    // rate of the frame, 96,036 * 8 / 128,000 = 6. The bytes that look like a frame have no second
    // frame at the place where the first would end.
    const struct {
        const char *name;
        QByteArray file;
        tmMediaInfo info;
    } cases[] = {
        {"constant", mpegSound(48'000), {1, 3, 128, 44100, 0}},
        {"behind a tag and rubbish", titleTag() + zeros(8190) + mpegSound(48'000), {1, 3, 128, 44100, 0}},
        {"layer II", mpegSound(48'000, 0xFFFDA400), {1, 2, 192, 48000, 0}},
        {"MPEG 2.5", mpegSound(48'000, 0xFFE318C0), {1, 48, 8, 8000, 0}},
        {"variable", variable(0xFFFB9440, 36, 500, 96'000), {1, 11, 64, 48000, 1}},
        {"variable, mono", variable(0xFFFB94C0, 21, 500, 96'000), {1, 11, 64, 48000, 1}},
        {"variable, MPEG 2", variable(0xFFF39440, 21, 500, 96'000), {1, 11, 64, 24000, 1}},
        {"variable, MPEG 2 mono", variable(0xFFF394C0, 13, 500, 96'000), {1, 11, 64, 24000, 1}},
        {"behind a slower frame that describes it",
            mpegSound(208, 0xFFFB5040).replace(36, 4, "Info") + mpegSound(48'000), {1, 3, 128, 44100, 0}},
        {"behind bytes that look like a frame", big32(0xFFF34840) + QByteArray(300, 'p') + frames,
            {1, 3, 128, 44100, 0}},
        {"no frames counted", variable(0xFFFB9440, 36, 0, 96'000), {1, 6, 128, 48000, 0}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(parsed(mp3GetFileInfo, c.file).info.encode().toHex(), c.info.encode().toHex()) << c.name;
    const QByteArray packed = mp3Compress(parsed(mp3GetFileInfo, mpegSound()).tags);
    EXPECT_EQ(mp3GetStringRef(packed, Id3Text::Version), "MPEG 1, Layer III");
    const QByteArray shortAndMono = mp3Compress(parsed(mp3GetFileInfo, mpegSound(1000, 0xFFFB90C0)).tags);
    EXPECT_EQ(mp3CompressedTags::decodeNumbers(shortAndMono)->channelMode, mp3CompressedTags::Mono);
}

TEST(Mp3, IsRefusedWithoutAFrame)
{
    // The header announces frames of 417 bytes, but the next one comes after 100, so the chain
    // breaks.
    const QByteArray otherSound = (big32(0xFFFB9040) + QByteArray(96, 's')).repeated(100);
    for (const QByteArray &bytes :
        {titleTag() + zeros(600), mpegSound(600, 0xFFFF9040), otherSound, QByteArray()}) {
        SongFile file(bytes);
        EXPECT_FALSE(mp3GetFileInfo(file));
    }
}

TEST(Id3, TextsAreDecodedByTheirEncoding)
{
    // The first byte names the encoding: 0 is Latin-1, 1 is UTF-16 with a byte order mark, 2 is
    // big-endian UTF-16 without one, 3 is UTF-8. Texts marked 0 may hold something else, namely
    // the euro sign of Windows-1252, UTF-8 or a byte order mark with UTF-16, and still have to
    // come out right. One literal is split because \xFEC would be a single escape.
    const QByteArray texts[] = {raw("\0Caf\xE9 \x80"), raw("\0Caf\xC3\xA9 \xE2\x82\xAC\0"),
        raw("\1\xFF\xFE"
            "C\0a\0f\0\xE9\0 \0\xAC\x20\0\0"),
        raw("\0\xFE\xFF\0C\0a\0f\0\xE9\0 \x20\xAC"), raw("\1\xFE\xFF\0C\0a\0f\0\xE9\0 \x20\xAC"),
        raw("\2\0C\0a\0f\0\xE9\0 \x20\xAC"), raw("\3Caf\xC3\xA9 \xE2\x82\xAC")};
    for (const QByteArray &text : texts) {
        // Encodings 2 and 3 belong to version 2.4, but have to work in the older tags too.
        EXPECT_EQ(tagsOf(2, "TT2", text).title, "Café €") << text.toHex().data();
        EXPECT_EQ(tagsOf(3, "TIT2", text).title, "Café €") << text.toHex().data();
        EXPECT_EQ(tagsOf(4, "TIT2", text).title, "Café €") << text.toHex().data();
    }
    // In 2.4 a zero separates several values, in 2.3 it ends the text.
    EXPECT_EQ(tagsOf(4, "TPE1", raw("\3One\0Two\0")).artist, "One/Two");
    EXPECT_EQ(tagsOf(3, "TPE1", raw("\0One\0rubbish")).artist, "One");
}

TEST(Id3, EveryFrameSetsItsField)
{
    QByteArray frames;
    for (const char *frame : {"TIT2one", "TIT2two", "TPE1artist", "TPE2band", "TALBalbum", "TCOMcomposer",
             "TENCperson", "TSRCDEA123", "TRCK5/12", "TPOS1/2", "TDRC2019-05-01", "TBPM120", "PRIVnothing"})
        frames += id3Frame(4, QByteArray(frame, 4), '\3' + QByteArray(frame + 4));
    const mp3TagsData tags = tagsOf(id3Tag(4, frames + id3Frame(4, "USLT", raw("\3deuverse\0la la"))));
    EXPECT_EQ(QStringList({tags.title, tags.artist, tags.albumArtist, tags.album, tags.composer, tags.isrc,
                  tags.lyrics, mp3GetStringRef(mp3Compress(tags), Id3Text::Encoder)}),
        QStringList({"one two", "artist", "band", "album", "composer", "DEA123", "la la", "person"}));
    EXPECT_EQ(
        QList<int>({tags.track, tags.trackCount, tags.discNumber, tags.discCount, tags.year, tags.tempo}),
        QList<int>({5, 12, 1, 2, 2019, 120}));
    // An octal escape has at most three digits, so this is a zero and the text 5. A slash without
    // a count behind it makes the whole value invalid.
    EXPECT_EQ(tagsOf(3, "TRCK", raw("\0005")).track, 5);
    EXPECT_EQ(tagsOf(3, "TRCK", raw("\0005/")).track, 0);
}

TEST(Id3, GenreNumbersBecomeNames)
{
    // Text behind a number in brackets wins over the number, as with (4)Eurodisco. An unknown
    // number in brackets gives nothing, while 1999 without brackets stays as text.
    const std::pair<QByteArray, QString> cases[] = {{"(17)", "Rock"}, {"(125)", "Dance Hall"},
        {"(0)", "Blues"}, {"17", "Rock"}, {"0", "Blues"}, {"(17)Rock", "Rock"}, {"(4)Eurodisco", "Eurodisco"},
        {"(52)(53)", "Electronic, Pop-Folk"}, {"1999", "1999"}, {"(200)", ""}, {"(200)Odd", "Odd"},
        {"(live)", "(live)"}, {"1980s (pop)", "1980s (pop)"}};
    for (const auto &[stated, name] : cases)
        EXPECT_EQ(tagsOf(3, "TCON", '\0' + stated).genre, name);
    // The literal is split because \352 would be a single octal escape.
    EXPECT_EQ(tagsOf(4, "TCON",
                  raw("\3"
                      "52\0Own\0"))
                  .genre,
        "Electronic, Own");
}

TEST(Id3, CommentsOfPlayersAreIgnored)
{
    // The comment described as iTunNORM is dropped. A TXXX frame adds its description and value,
    // or just the value if the description is "comment".
    const QByteArray tag = id3Tag(3,
        id3Frame(3, "COMM", raw("\0eng\0first")) + id3Frame(3, "COMM", raw("\0engiTunNORM\0 0000"))
            + id3Frame(3, "COMM", raw("\1deu\xFF\xFE\0\0\xFF\xFEz\0w\0o\0"))
            + id3Frame(3, "TXXX", raw("\0mood\0calm")) + id3Frame(3, "TXXX", raw("\3comment\0studio\0")));
    EXPECT_EQ(tagsOf(tag).comment, "first\nzwo\nmood calm\nstudio");
    const Pref<bool> extended{"readID3ExtendedTags", true};
    extended.set(false);
    EXPECT_EQ(tagsOf(tag).comment, "first\nzwo");
    // A later test expects a TXXX text as well, so the preference must not stay off.
    extended.reset();
}

TEST(Id3, FramesOfUnusualTagsAreFound)
{
    // With the encoding byte, the text has 201 bytes. Sizes below 128 look the same in both
    // versions, but 201 is written as 0xC9 in 2.3 and as 0x01 0x49 in 2.4, which is 329 if read
    // the wrong way. Such a mistake would miss the frame behind.
    const QByteArray words(200, 'w'), text = '\0' + words;
    const auto album = [](int version, quint8 flags = 0, const QByteArray &before = {}) {
        return id3Frame(version, "TALB", before + raw("\0album"), flags);
    };
    const QByteArray title3 = id3Frame(3, "TIT2", text), title4 = id3Frame(4, "TIT2", text);
    // In the last two cases, frames marked as compressed or encrypted precede the album that
    // counts. That one has a group byte before its text, and in 2.4 also the length 6.
    const std::pair<const char *, QByteArray> cases[] = {
        {"sizes of 2.4 in 2.3", id3Tag(3, title4 + album(3))},
        {"sizes of 2.3 in 2.4", id3Tag(4, title3 + album(4))},
        {"a long last frame in 2.4", id3Tag(4, album(4) + title4)},
        {"a long last frame of 2.4 in 2.3", id3Tag(3, album(3) + title4)},
        {"a stray zero", id3Tag(4, title4 + zeros(1) + album(4))},
        {"an empty frame", id3Tag(3, id3Frame(3, "WCOM", {}) + title3 + album(3))},
        {"extended header of 2.3", id3Tag(3, big32(6) + zeros(6) + title3 + album(3), 0x40)},
        {"extended header of 2.4", id3Tag(4, big32(6) + raw("\1\0") + title4 + album(4), 0x40)},
        {"compressed, encrypted in 2.3",
            id3Tag(3, album(3, 0x80) + album(3, 0x40) + title3 + album(3, 0x20, "g"))},
        {"compressed, encrypted in 2.4",
            id3Tag(4, album(4, 0x08) + album(4, 0x04) + title4 + album(4, 0x41, "g" + sevenBit(6)))},
    };
    for (const auto &[name, tag] : cases) {
        const mp3TagsData tags = tagsOf(tag);
        EXPECT_EQ(tags.title, words) << name;
        EXPECT_EQ(tags.album, "album") << name;
    }
}

TEST(Id3, TheFirstPictureIsTheCover)
{
    // The picture contains FF 00 itself, so undoing the unsynchronization where no flag asks for
    // it would drop a zero.
    const QByteArray picture = raw("\xFF\xD8\xFF\xE0\xFF\0") + QByteArray(300, 'p');
    const QByteArray plain = raw("\0image/jpeg\0\3front\0") + picture;
    const auto unsynchronized = [](QByteArray bytes) { return bytes.replace("\xFF", raw("\xFF\0")); };
    // A first picture cut to 99 bytes gives way to the next one, but of two whole ones the first
    // counts.
    const QByteArray cases[] = {
        id3Tag(2, id3Frame(2, "PIC", raw("\0JPG\0\0") + picture)),
        id3Tag(3, id3Frame(3, "APIC", plain) + id3Frame(3, "APIC", plain + "second")),
        id3Tag(3, id3Frame(3, "APIC", plain.first(99)) + id3Frame(3, "APIC", plain)),
        id3Tag(3,
            id3Frame(3, "APIC",
                raw("\1image/jpeg\0\0\xFF\xFE"
                    "a\0\0\0")
                    + picture)),
        id3Tag(3, id3Frame(3, "APIC", raw("\1image/jpeg\0\3front\0") + picture)),
        id3Tag(3, unsynchronized(id3Frame(3, "APIC", plain)), 0x80),
        id3Tag(4, id3Frame(4, "APIC", unsynchronized(plain), 0x02)),
    };
    for (const QByteArray &tag : cases)
        EXPECT_EQ(tagsOf(tag).cover, picture) << &tag - cases;
}

TEST(Id3, Version1IsUsedIfVersion2HasNoValue)
{
    // These are 3 + 30 + 60 + 4 + 29 + 2 = 128 bytes. The title is padded with spaces, the other
    // texts with zeros, and the last two bytes are track 7 and genre 17, octal 21.
    const QByteArray old = "TAG" + QByteArray("Caf\xE9").leftJustified(30)
        + QByteArray("Artist").leftJustified(60, 0) + "1999" + QByteArray("Comment").leftJustified(29, 0)
        + "\7\21";
    const mp3TagsData tags = parsed(mp3GetFileInfo, mpegSound() + old).tags;
    EXPECT_EQ(QStringList({tags.title, tags.artist, tags.album, tags.comment, tags.genre}),
        QStringList({"Café", "Artist", "", "Comment", "Rock"}));
    EXPECT_EQ(tags.year, 1999);
    EXPECT_EQ(tags.track, 7);
    // A title in the version 2 tag is enough to ignore the old tag, but a replaygain text alone is
    // not; it just replaces the old comment.
    EXPECT_EQ(parsed(mp3GetFileInfo, titleTag() + mpegSound() + old).tags.artist, "");
    const QByteArray loudness = id3Tag(3, id3Frame(3, "TXXX", raw("\0replaygain\0-9 dB")));
    const mp3TagsData both = parsed(mp3GetFileInfo, loudness + mpegSound() + old).tags;
    EXPECT_EQ(QStringList({both.title, both.comment}), QStringList({"Café", "replaygain -9 dB"}));
}
