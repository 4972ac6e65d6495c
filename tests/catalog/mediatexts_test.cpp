/*
 * Checks the texts and numbers that are made from media records: one-line descriptions, single
 * audio and photo values, aspect ratios, and the names of codecs, tracks and subtitles. Each
 * format arranges the numbers of its record in its own way, so the tables cover the formats row by
 * row, including records with missing values. Details can replace numbers that the short record
 * can't express. The expected texts are exact, down to double spaces and the order of the parts.
 */
#include "catalog/media/codecnames.h"
#include "catalog/media/mediatexts.h"

#include <gtest/gtest.h>

namespace {
// Packs a size as the records store it, with the width in the upper half, and keeps the tables
// below readable.
constexpr quint32 size(quint16 width, quint16 height)
{
    return quint32(width) << 16 | height;
}

// The first character goes into the highest byte. The casts to quint8 keep characters above 127
// from becoming negative and setting the bits of the others. The array has five elements because
// of the final null.
constexpr quint32 code(const char (&c)[5])
{
    return quint32(quint8(c[0])) << 24 | quint32(quint8(c[1])) << 16 | quint32(quint8(c[2])) << 8
        | quint8(c[3]);
}
}

TEST(MediaTexts, OneLineForEveryKind)
{
    // PDF and EPS sizes are in points: 595 / 72 * 25.4 is about 210 mm. TIFF multiplies the depth,
    // so 8 bits become 24 bit RGB. In AIFF, 0x0501 means 5.1 channels, and in WAV the channels are
    // the lower half of the third number. Parts whose value is 0 are mostly left out, while a PDF
    // without pages has no text at all.
    const struct {
        tmMediaInfo info;
        const char *text;
    } cases[] = {
        {{MediaType::Mp3, 65, 192, 44100, 0}, "1:05  MP3 192 kbit/s 44,100 Hz"},
        {{MediaType::Mp3, 65, 192, 44100, 1}, "1:05  MP3 192 kbit/s (variable) 44,100 Hz"},
        {{MediaType::Aiff, 65, 48000, 1, 16}, "1:05  AIFF mono 16 bit 48,000 Hz"},
        {{MediaType::Aiff, 65, 48000, 0x0501, 24}, "1:05  AIFF 5.1 channels 24 bit 48,000 Hz"},
        {{MediaType::Wav, 65, 44100, 1411 << 16 | 2, 16}, "1:05  WAV 2 channels 16 bit 44,100 Hz"},
        {{MediaType::AudioCdTrack, 3601}, "1:00:01"},
        {{MediaType::Aac, 65, 128, 2}, "1:05  AAC 2 channels  128 kbit/s"},
        {{MediaType::Aac, 65, 64, 1}, "1:05  AAC mono  64 kbit/s"},
        {{MediaType::Aac, 65}, "1:05  AAC"},
        {{MediaType::Flac, 65, 900, 96000, 2}, "1:05  FLAC 2 channels 96,000 Hz"},
        {{MediaType::AppleLossless, 65}, "1:05  Apple Lossless"},
        {{MediaType::SoundDesigner2, 65, 44100, 1, 16}, "1:05  SD2 16 bit, 44100 Hz, 1 channel"},
        {{MediaType::Caf, 0, code("mcpl"), 1, 8000}, "0:00  CAF mono 'lpcm' 8,000 Hz"},
        {{MediaType::Dsf, 65, 2822400, 2, 1}, "1:05  DSF 2 channels, 1 bit, 2,822 kHz"},
        {{MediaType::Amr, 65, 0, 1}, "1:05  AMR mono"},
        {{MediaType::OggVorbis, 65, 160, 44100, 2}, "1:05 OGG, 2 channels, 160 kbps, 44100 Hz"},
        {{MediaType::OggOpus, 65}, ""},
        {{MediaType::Wma, 65}, "1:05 WMA"},

        {{MediaType::Jpeg, 8, size(4000, 3000)}, "JPEG, 4000 x 3000, 8 bit"},
        {{MediaType::JpegXl, 8, size(4000, 3000), 0, 1}, "JPEG, 4000 x 3000, 8 bit, CMYK"},
        {{MediaType::Pict, 0, size(64, 32), 72}, "64 x 32 72 dpi PICT"},
        {{MediaType::Pict}, "PICT"},
        {{MediaType::Tiff, 8, size(6000, 4000), 300 << 16 | 300}, "6000 x 4000 300 dpi, 24 bit RGB , TIFF"},
        {{MediaType::Tiff, 8, size(600, 400)}, "600 x 400, 24 bit RGB , TIFF"},
        {{MediaType::Tiff, 4, size(600, 400), 72 << 16}, "600 x 400 72 dpi, TIFF"},
        {{MediaType::Jpeg, 0, size(4000, 3000)}, "JPEG, 4000 x 3000"},
        {{MediaType::Pict, 0, size(64, 32)}, "64 x 32 PICT"},
        {{MediaType::Fits}, "FITS"},
        {{MediaType::Flac, 65}, "1:05  FLAC"},
        {{MediaType::Bmp, 24, size(64, 32), 96}, "64 x 32  96 dpi, 24 bit BMP"},
        {{MediaType::Eps, 0, size(595, 842)}, "210 x 297 mm, EPS"},
        {{MediaType::Photoshop, 8, size(640, 480)}, "PSD, 640 x 480"},
        {{MediaType::Fits, 0, 0, 4096, 2048}, "4096 x 2048 FITS"},
        {{MediaType::WebP, 8, size(640, 480)}, ""},

        {{MediaType::QuickTime, 65, size(1920, 1080), 25, code("avc1")},
            "1:05, 1920 x 1080, MOV, (H.264), 25 fps"},
        {{2011, 0, 0, 25}, "25 fps"},

        {{MediaType::Pdf, 12, size(595, 842)}, "12 pages, 210 x 297 mm, PDF"},
        {{MediaType::Pdf, 0, size(595, 842)}, ""},
        {{MediaType::InDesign}, "Adobe InDesign"},
        {{MediaType::Pdf, 1, size(595, 842)}, "1 page, 210 x 297 mm, PDF"},
        {{MediaType::ComicCbr, 1, size(800, 1200)}, "CBR 1 page, 800 x 1200"},
        {{MediaType::ComicCbz, 24, size(800, 1200)}, "CBZ 24 pages, 800 x 1200"},
        {{MediaType::Epub}, ""},
        {{}, ""},
    };
    // The number of the type is printed on failure, since many rows differ in little else.
    for (const auto &c : cases)
        EXPECT_EQ(miGetMediaInfoStringRef(c.info, {}).toStdString(), c.text) << c.info.tmmiType;
}

TEST(MediaTexts, DetailsCompleteTheMediaInformation)
{
    ItemDetails details;
    // 70000 seconds are 19 hours, 26 minutes and 40 seconds, more than the 16-bit field of the
    // record can hold.
    details.setNumber(ItemDetail::Duration, 70000);
    details.setDecimal(ItemDetail::FramesPerSecond, 29.97f);
    // The full field tells that the length has to come from the details.
    const tmMediaInfo longSong{MediaType::AppleLossless, 65535};
    // Its length of 65 seconds fits, so 1:05 is kept even though the details have another
    // duration. The frame rate does come from them, because the record has just the rounded 30.
    const tmMediaInfo movie{MediaType::Matroska, 65, 0, 30};
    EXPECT_EQ(miGetDuration(longSong, details), 70000u);
    EXPECT_EQ(miGetMediaInfoStringRef(longSong, details), "19:26:40  Apple Lossless");
    EXPECT_EQ(miGetMediaInfoStringRef(movie, details), "1:05, Matroska, 29.97 fps");
}

TEST(MediaTexts, AudioValuesOfEachFormat)
{
    // Marks a value that the format doesn't provide. It differs from 0, which a call can return
    // successfully, as for the bit rate of AMR.
    constexpr quint32 none = ~0u;
    // Two bytes of an AIFF layout are added up: 0x0801 has 8 + 1 = 9 channels. Where the record
    // has no channel count, AAC is taken as stereo and AMR as mono.
    const struct {
        tmMediaInfo info;
        quint32 bitRate, sampleRate, bits, channels;
    } cases[] = {
        {{MediaType::Mp3, 65, 192, 44100, 0}, 192, 44100, none, 2},
        {{MediaType::Aiff, 65, 48000, 0x0801, 24}, none, 48000, 24, 9},
        {{MediaType::Wav, 65, 44100, 1411 << 16 | 2, 16}, none, 44100, 16, 2},
        {{MediaType::AudioCdTrack}, 1411, 44100, 16, 2},
        {{MediaType::Aac, 65, 128}, 128, none, none, 2},
        {{MediaType::Flac, 65, 900, 96000, 6}, none, 96000, none, 6},
        {{MediaType::SoundDesigner2, 65, 44100, 1, 16}, none, 44100, 16, 1},
        {{MediaType::Caf, 65, 0, 1, 8000}, 0, 8000, none, 1},
        {{MediaType::Amr, 65}, 0, 0, none, 1},
        {{MediaType::OggVorbis, 65, 160, 44100, 2}, 160, 44100, none, 2},
        {{MediaType::Wma, 65, 128, 48000, 1}, 128, 48000, none, 1},
        {{MediaType::AppleLossless, 65, 0, 1}, 0, none, none, 1},
        {{MediaType::Jpeg, 8, 1, 2, 3}, none, none, none, none},
    };
    for (const auto &c : cases) {
        const quint32 expected[] = {c.bitRate, c.sampleRate, c.bits, c.channels};
        // The selectors 1 to 4 follow the order of the expected array: bit rate, sample rate, bits
        // and channels. A change in that enumeration would break the pairing.
        for (int selector = 1; selector <= 4; ++selector) {
            // Preset to a number that no row expects, so a call that reports success without
            // writing a value is noticed.
            quint32 value = 77;
            const int result = miGetAudioInfo(AudioValue::Code(selector), c.info, &value);
            EXPECT_EQ(result == 0 ? value : none, expected[selector - 1])
                << c.info.tmmiType << ' ' << selector;
        }
    }
}

TEST(MediaTexts, SingleAudioAndPhotoTexts)
{
    const tmMediaInfo song{MediaType::Mp3, 65, 192, 44100};
    EXPECT_EQ(miGetAudioString(AudioText::Duration, song), "1:05");
    EXPECT_EQ(miGetAudioString(AudioText::BitRate, song), "192 kbit/s");
    EXPECT_EQ(miGetAudioString(AudioText::SampleRate, song), "44,100 Hz");
    EXPECT_EQ(miGetAudioString(AudioText::Channels, song), "2");
    // A missing bit rate gives a null text, whereas a duration of zero is still a text. Callers
    // can tell the two cases apart by isNull().
    EXPECT_TRUE(miGetAudioString(AudioText::BitRate, {MediaType::Amr}).isNull());
    EXPECT_FALSE(miGetAudioString(AudioText::Duration, {MediaType::Mp3}).isNull());

    // JPEG reports its resolution separately, but TIFF has it inside the format text and leaves
    // the third text empty. A TIFF depth code of 6 means 32 bit CMYK, and the code 10 gives no
    // format at all.
    const struct {
        tmMediaInfo info;
        const char *pixelSize, *format, *resolution;
    } photos[] = {
        {{MediaType::Jpeg, 8, size(4000, 3000), 300 << 16 | 300}, "4,000 x 3,000", "JPEG, 8 Bit", "300 dpi"},
        {{MediaType::Jpeg}, "", "JPEG", ""},
        {{MediaType::Tiff, 8}, "", "TIFF, 24 Bit RGB", ""},
        {{MediaType::JpegXl, 8, 0, 0, 1}, "", "JPEG XL, 8 Bit CMYK", ""},
        {{MediaType::Tiff, 6, size(10, 20), 300 << 16}, "10 x 20", "TIFF, 300 dpi, 32 Bit CMYK", ""},
        {{MediaType::Tiff, 10}, "", "", ""},
        {{MediaType::AffinityPhoto}, "", "Affinity Photo", ""},
        {{MediaType::Fits, 0, 0, 4096, 2048}, "4096 x 2048", "FITS", ""},
    };
    for (const auto &c : photos) {
        EXPECT_EQ(miGetPhotoInfo(c.info, PhotoText::PixelSize).toStdString(), c.pixelSize) << c.info.tmmiType;
        EXPECT_EQ(miGetPhotoInfo(c.info, PhotoText::Format).toStdString(), c.format) << c.info.tmmiType;
        EXPECT_EQ(miGetPhotoInfo(c.info, PhotoText::Resolution).toStdString(), c.resolution)
            << c.info.tmmiType;
    }
}

TEST(MediaTexts, AspectRatios)
{
    // The sides are ordered first, so an upright video has the same ratio as a wide one. Ratios
    // without a familiar name are shown with two decimals: 4096 / 1716 is 2.387 and becomes 2.39.
    // A height of 0 must give an empty text and no division.
    const struct {
        quint32 width, height;
        const char *text;
    } cases[] = {
        {1920, 1080, "16:9"},
        {1080, 1920, "16:9"},
        {1280, 1024, "5:4"},
        {640, 480, "4:3"},
        {4096, 1716, "2.39:1 (Cinemascope)"},
        {2760, 1000, "2.76:1 (70 mm)"},
        {3000, 1000, "3.00:1"},
        {1000, 1000, "1:1"},
        {1000, 0, ""},
    };
    for (const auto &c : cases)
        EXPECT_EQ(miVideoAspectRatioString(c.width, c.height).toStdString(), c.text) << c.width;
}

TEST(CodecNames, TracksAndSubtitles)
{
    EXPECT_EQ(miGetVideoCodecString(code("hvc1")), "HEVC (H.265)");
    // An unknown code is shown by its own four characters.
    EXPECT_EQ(miGetVideoCodecString(code("DIV3")), "DIV3");
    // This code is padded with a null byte and must still be recognized as the same format as
    // ac-3.
    EXPECT_EQ(miAVCopyAudioCodecString(code("ac3\0")), "AC-3");

    // Two channels are called stereo, six are 5.1, and three have no name and become 3ch. A
    // language that is empty or und is left out together with its brackets.
    const QList<AudioTrack> tracks = {
        {code("aac "), "eng", 2, 48000}, {code("ac-3"), "und", 6, 48000}, {code("lpcm"), "", 3, 8000}};
    EXPECT_EQ(miAVVideoChannelDisplayString(tracks, "\n"),
        "AAC, stereo, 48,000 Hz (eng)\nAC-3, 5.1, 48,000 Hz\nLPCM, 3ch, 8,000 Hz");

    // The number is the count of subtitle tracks, one per line. An undetermined language is
    // counted but not named, and the line feed at the end doesn't add another track.
    const struct {
        const char *languages, *text;
    } subtitles[] = {{"", ""}, {"und", "1"}, {"eng", "1 (eng)"}, {"eng\nfra\n", "2 (eng, fra)"}};
    for (const auto &c : subtitles)
        EXPECT_EQ(miAVSubtitleDisplayStringFromCatalogString(c.languages).toStdString(), c.text);
}
