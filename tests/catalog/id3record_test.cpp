/*
 * Checks the packed form of song tags: its exact bytes, the texts read from it by selector, and
 * how records with swapped lengths, another text encoding or missing bytes are read.
 */
#include "catalog/records/id3record.h"

#include <gtest/gtest.h>

static mp3CompressedTags song()
{
    return {192, 44100, 185, mp3CompressedTags::JointStereo, 3, 1, true, 1999, 3, 12, "Café", "Björk B",
        "Post", "one\rtwo", "Pop", "coder", "Writer", "la la"};
}

TEST(Id3Record, HasTheLayoutUsedInCatalogs)
{
    mp3CompressedTags tags = {128, 48000, 2, mp3CompressedTags::Mono, 3, 1, false, 2001, 4, 5, "T"};
    tags.lyrics = "LL";
    // 24 bytes of numbers are followed by eight 16-bit lengths, a 16-bit 1, the texts and two zero
    // bytes.
    EXPECT_EQ(tags.encode().toHex().toStdString(),
        "42420003000000800000bb8000020303010007d100040005"
        "00010000000000000000000000000002"
        "0001544c4c0000");
    EXPECT_EQ(mp3CompressedTags::decode(song().encode())->encode(), song().encode());
}

TEST(Id3Record, Texts)
{
    const std::pair<Id3Text::Code, const char *> cases[] = {{Id3Text::Title, "Café"},
        {Id3Text::Artist, "Björk B"}, {Id3Text::Lyrics, "la la"}, {Id3Text::CommentInOneLine, "one two"},
        {Id3Text::Year, "1999"}, {Id3Text::TrackOfCount, "3 of 12"},
        {Id3Text::BitRate, "192 kbit/s (variable)"}, {Id3Text::ChannelMode, "Joint stereo"},
        {Id3Text::Version, "MPEG 1, Layer III"}, {Id3Text::Track, "3"}, {Id3Text::Code(0), ""}};
    for (const auto &[selector, text] : cases) {
        EXPECT_EQ(mp3GetStringRef(song().encode(), selector).toStdString(), text);
        EXPECT_TRUE(mp3GetStringRef(mp3CompressedTags().encode(), selector).isNull()) << selector;
    }
}

TEST(Id3Record, OldAndDamagedRecords)
{
    QByteArray swapped = song().encode();
    // Bytes 26 and 27 hold the artist's length. Swapped, 8 reads as 2048, more than the record
    // holds, and must be taken as 8 again. The lyrics come last and are found only if that
    // succeeds.
    std::swap(swapped[26], swapped[27]);
    EXPECT_EQ(mp3GetStringRef(swapped, Id3Text::Artist), "Björk B");
    EXPECT_EQ(mp3GetStringRef(swapped, Id3Text::Lyrics), "la la");

    mp3CompressedTags choir;
    // A length that is truly large must not be mistaken for a swapped one.
    choir.artist = QString(1100, 'x');
    EXPECT_EQ(mp3GetStringRef(choir.encode(), Id3Text::Artist), choir.artist);

    choir.artist = "Bjork";
    // 0x9A is "ö" in Mac Roman. Clearing the number after the lengths marks the texts as not being
    // UTF-8.
    QByteArray macRoman = choir.encode().replace('o', '\x9A');
    macRoman[41] = 0;
    EXPECT_EQ(mp3GetStringRef(macRoman, Id3Text::Artist), "Björk");

    EXPECT_TRUE(mp3GetStringRef(song().encode().chopped(3), Id3Text::Lyrics).isNull());
    // The part before the texts takes 42 bytes, so 41 are too few.
    EXPECT_FALSE(mp3CompressedTags::decode(song().encode().first(41)));
}
