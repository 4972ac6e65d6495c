/*
 * Lets the metadata readers loose on song files on disk and compares the media info, texts,
 * thumbnails, previews and checksums they deliver. SongFolder makes the files with ffmpeg or from
 * bytes, and its read() runs caHandleMetaInfo on one of them with the settings, scan and helper of
 * the fixture. Settings therefore have to be changed before read() is called. The last test works
 * with a Workbench instead and follows a song through updates of a catalog.
 */
#include "catalog/media/mediatexts.h"
#include "catalog/records/contentchecksum.h"
#include "cataloging/workbench/workbench.h"
#include "core/files/fileengine.h"
#include "metadata/audio/songsamples.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"
#include "support/fuzz.h"
#include "support/pictures.h"
#include "support/quietscan.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace {
// Tests the whole way from the readers of a cataloging run to Glintwick and back.
class SongFolder : public testing::Test {
protected:
    QString path(const QString &name) const { return m_folder.filePath(name); }

    // Makes all files in one run of ffmpeg: 2.4 seconds of stereo with the usual tags.
    void encode(const QMap<QString, QString> &optionsByName)
    {
        // Input 0 is the tone of encodeSong, so the cover becomes input 1, which is what -map 1
        // refers to.
        QStringList options = {"-i", path("cover.png")};
        writeFile(path("cover.png"), m_cover);
        for (const auto &[name, own] : optionsByName.asKeyValueRange()) {
            // ffmpeg applies such options to the next output alone, so they are repeated for each
            // name.
            options << QString("-map 0 -ac 2 -metadata title=Café -metadata artist=Band -metadata date=1999")
                           .split(' ');
            // The options may be empty or begin with a space, and an empty part would become an
            // argument of its own.
            options << own.split(' ', Qt::SkipEmptyParts) << path(name);
        }
        encodeSong(options.takeLast(), 2.4, options);
    }

    ReaderResult read(const QString &name, quint32 type = 0)
    {
        FileReading reading{{path(name), name}, m_settings, m_scan, *m_helper};
        reading.record.setSize(feGetFileSize(path(name)));
        reading.record.type = type;
        caHandleMetaInfo(reading);
        return reading.result;
    }

    // An AMR frame lasts 20 ms, so 50 frames of 32 bytes make one second.
    static QByteArray speech(int seconds) { return "#!AMR\n" + ('\x3C' + zeros(31)).repeated(50 * seconds); }

    const QTemporaryDir m_folder;
    const QByteArray m_cover = savedAs(quarteredPicture(1280, 640), "png");
    ReaderSettings m_settings;
    QuietScan m_scan;
    // Shared by the reads of one test, so a song that breaks it could also affect the next one.
    const CrashGuard m_helper = crashGuardSimpleInit();
};
}

TEST_F(SongFolder, EveryFormatHasItsValuesTagsCoverAndPreview)
{
    const QString cover = " -map 1 -c:v copy -disposition:v attached_pic";
    // The header of the fragmented m.m4a describes no samples, so its length has to be found
    // elsewhere. In Ogg, the picture block goes without its 4 bytes of header and as Base64 text.
    encode({{"a.mp3", "-b:a 64k" + cover}, {"b.m4a", "-b:a 64k" + cover}, {"c.M4B", "-c:a alac -f ipod"},
        {"d.aac", "-b:a 64k"}, {"m.m4a", "-b:a 64k -movflags empty_moov+frag_keyframe"},
        {"e.aif", "-write_id3v2 1" + cover}, {"f.wav", "-c:a pcm_s24le"}, {"g.flac", cover}, {"h.caf", ""},
        {"i.wma", "-b:a 64k"},
        {"j.ogg", "-b:a 96k -metadata METADATA_BLOCK_PICTURE=" + flacPicture(m_cover).sliced(4).toBase64()}});
    writeFile(path("k.dsf"), dsfSong(2, titleTag("Caf\xE9")));
    writeFile(path("l.AMR"), speech(65));
    // media is a regular expression for the whole text, and a coverWidth of 0 means that no
    // thumbnail is expected.
    const struct {
        const char *name;
        const char *media;
        const char *tags; // title, artist, year
        int coverWidth;
        bool hasPreview;
    } cases[] = {
        {"a.mp3", "0:02 .*64.*48,000.*", "Café Band 1999", 640, true},
        {"b.m4a", "0:02 AAC (64|72) .*", "Café Band 1999", 640, true},
        {"c.M4B", "0:02 Apple Lossless", "Café Band 1999", 0, false},
        {"d.aac", "0:02 AAC 2 channels", "", 0, true},
        {"e.aif", "0:02 AIFF 2 channels 16 bit 48,000 Hz", "Café Band 1999", 640, true},
        {"f.wav", "0:02 WAV 2 channels 24 bit 48,000 Hz", "Café Band 1999", 0, true},
        {"g.flac", "0:02 FLAC 2 channels 48,000 Hz", "Café Band 1999", 640, true},
        {"h.caf", "0:02 CAF 2 channels 'lpcm' 48,000 Hz", "Café Band", 0, true},
        {"i.wma", "0:02 WMA, 2 channels, 64 kbps, 48000 Hz", "Café Band 1999", 0, false},
        {"j.ogg", "0:02 OGG, 2 channels, 96 kbps, 48000 Hz", "Café Band 1999", 128, true},
        {"k.dsf", "0:02 DSF 2 channels, 1 bit, 2,822 kHz", "Café", 0, false},
        {"l.AMR", "1:05 AMR mono", "", 0, true},
        {"m.m4a", "0:02 AAC (64|72) .*", "Café Band 1999", 0, true},
    };
    m_settings.audioPreviewSeconds = 1;
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        const ReaderResult found = read(c.name);
        const auto tag = [&](auto which) {
            return mp3GetStringRef(found.values.value(ItemField::Id3), which);
        };
        EXPECT_THAT(shown({found.mediaInfo.value_or(tmMediaInfo())}), testing::MatchesRegex(c.media));
        EXPECT_EQ(
            QStringList({tag(Id3Text::Title), tag(Id3Text::Artist), tag(Id3Text::Year)}).join(' ').trimmed(),
            c.tags);
        const QImage thumbnail = QImage::fromData(found.thumbnail);
        EXPECT_EQ(thumbnail.width(), c.coverWidth);
        // The colors of the quarters tell the right picture from another one, which the width
        // alone cannot.
        EXPECT_EQ(quarterColors(thumbnail), c.coverWidth ? "rgbw" : "no picture");
        EXPECT_EQ(!found.audioPreview.isEmpty(), c.hasPreview);
    }
}

TEST_F(SongFolder, LyricsAndOtherTextsHaveTheirOwnFields)
{
    const QByteArray comments =
        flacComments({"ISRC=DEA123", "TEMPO=120", "DISCNUMBER=1/2", "ALBUMARTIST=Band"});
    // 70,000 seconds are 19:26:40. That is beyond the 65,535 of the media info, so the text below
    // needs the details too.
    writeFile(path("long.flac"), flacSong(44100ull * 70'000, comments));
    // The sidecar with the full file name has to win over this one, which may belong to another
    // file.
    writeFile(path("long.vtag"), R"({"author": "of long.mp4"})");
    writeFile(path("long.flac.vtag"), R"({"author": "Somebody", "tags": ["birds", 2026]})");
    const ReaderResult found = read("long.flac");
    ASSERT_TRUE(found.mediaInfo);
    EXPECT_THAT(miGetMediaInfoStringRef(*found.mediaInfo, found.details).toStdString(),
        testing::StartsWith("19:26:40"));
    EXPECT_EQ(found.values.value(ItemField::Isrc), "DEA123");
    EXPECT_EQ(found.details.number(ItemDetail::BeatsPerMinute), 120);
    // The count 2 is in the upper 16 bits, the number 1 in the lower.
    EXPECT_EQ(found.details.number(ItemDetail::DiskNumber), 0x20001);
    EXPECT_EQ(found.details.text(ItemDetail::AlbumArtist), "Band");
    EXPECT_EQ(found.details.text(ItemDetail::SidecarAuthor), "Somebody");
    EXPECT_EQ(found.details.text(ItemDetail::SidecarTags), "birds\n2026");
    EXPECT_EQ(found.audioPreview, "");
}

// By this checksum, an update knows which song it is.
TEST_F(SongFolder, TheChecksumStaysTheSameWhenAProgramWritesOtherTags)
{
    const QString cover = " -map 1 -c:v copy -disposition:v attached_pic";
    const QMap<QString, QString> kinds = {{"mp3", "-q:a 4" + cover}, {"m4a", cover}, {"flac", cover},
        {"ogg", ""}, {"opus", ""}, {"wav", ""}, {"aif", ""}, {"caf", ""}, {"wma", ""}, {"aac", ""}};
    QMap<QString, QString> songs;
    QStringList sources, copies;
    for (const auto &[kind, options] : kinds.asKeyValueRange()) {
        songs.insert("a." + kind, options);
        // The same tags and length with a different sound have to give another checksum.
        songs.insert("other." + kind, "-af tremolo " + options);
        sources << "-i" << path("a." + kind);
        // Input 0 is again the tone of encodeSong. sources has two entries per song, so the first
        // song is input 1. copy keeps the encoded sound as it is, while the longer title can move
        // it within the file.
        copies << "-map" << QString::number(sources.size() / 2) << "-c"
               << "copy"
               << "-metadata"
               << "title=A much longer title" << path("new." + kind);
    }
    encode(songs);
    const QString last = copies.takeLast();
    encodeSong(last, 1, sources + copies);
    for (const QString &kind : kinds.keys()) {
        SCOPED_TRACE(qPrintable(kind));
        const auto checksumOf = [&](const QString &name) {
            return read(name + '.' + kind).details.number(contentChecksum);
        };
        // Two missing checksums would be equal as well.
        EXPECT_NE(checksumOf("a"), 0);
        EXPECT_EQ(checksumOf("a"), checksumOf("new"));
        EXPECT_NE(checksumOf("a"), checksumOf("other"));
    }
}

TEST_F(SongFolder, FilesAreRecognizedByTypeSuffixAndSize)
{
    const QByteArray mpeg4 = mpeg4Song(movieHeader(44100), {});
    // The smallest sizes accepted are 500 bytes for mp3 and 6000 for m4a. The type is enough
    // without a suffix, and the mp3 suffix is enough despite another type, but an mp3 stream named
    // ogg or opus is not recognized.
    const struct {
        const char *name;
        quint32 type;
        QByteArray content;
        quint16 found;
    } cases[] = {
        {"a.mp3", 0, mpegSound(500), MediaType::Mp3},
        {"b.mp3", 0, mpegSound(499), 0},
        {"c.m4a", 0, mpeg4.leftJustified(6000, 0), MediaType::Aac},
        {"d.m4a", 0, mpeg4.leftJustified(5999, 0), 0},
        {"e", fileCode("MPG3"), mpegSound(), MediaType::Mp3},
        {"f.mp3", fileCode("AIFF"), mpegSound(), MediaType::Mp3},
        {"g.ogg", 0, mpegSound(), 0},
        {"h.opus", 0, mpegSound(), 0},
    };
    for (const auto &c : cases) {
        writeFile(path(c.name), c.content);
        EXPECT_EQ(read(c.name, c.type).mediaInfo.value_or(tmMediaInfo()).tmmiType, c.found) << c.name;
    }
}

TEST_F(SongFolder, ADamagedSongDoesNotAffectOthers)
{
    // faststart puts the header of the m4a at the front, where the damage is done.
    encode({{"a.ogg", ""}, {"a.wma", ""}, {"a.aac", ""}, {"a.mp3", ""}, {"a.m4a", "-movflags faststart"}});
    writeFile(path("a.amr"), speech(2));
    writeFile(path("a.flac"), flacSong(44100, flacPicture(savedAs(quarteredPicture(64, 64), "jpeg"))));
    const QStringList suffixes = {".ogg", ".wma", ".aac", ".mp3", ".m4a", ".amr", ".flac"};
    m_settings.audioPreviewSeconds = 1;
    Fuzzer fuzzer;
    while (fuzzer.goesOn()) {
        const QString &suffix = suffixes[fuzzer.upTo(quint32(suffixes.size()))];
        QByteArray whole;
        ASSERT_EQ(feLoadFile(path("a" + suffix), &whole), 0);
        // Damage is limited to the first 1000 bytes, and the rest follows unchanged. The copy has
        // its own name, so a.amr stays whole and can show afterwards that reading still works.
        writeFile(path("damaged" + suffix), fuzzer.damaged(whole.left(1000)).toByteArray() + whole.mid(1000));
        read("damaged" + suffix);
        ASSERT_TRUE(read("a.amr").mediaInfo);
    }
}

TEST(SongUpdate, ReadsOnlySongsWithoutValues)
{
    Workbench bench;
    const QByteArray song = titleTag() + mpegSound();
    const auto titleAfterUpdate = [&](const CatalogRef &catalog, const QByteArray &content) {
        bench.write("a.mp3", content); // with the same size and date
        const CatalogRef updated = CatalogList::singleton().find(bench.update(catalog).catalog);
        return mp3GetStringRef(fieldAt(updated, "a.mp3", ItemField::Id3), Id3Text::Title);
    };
    // Zeros of the same size enter the catalog without values, so the first update has to read the
    // song although size and date are unchanged.
    bench.write("a.mp3", zeros(song.size()));
    const CatalogRef catalog = bench.catalog();
    EXPECT_EQ(fieldAt(catalog, "a.mp3", ItemField::MediaInfo), "");
    EXPECT_EQ(titleAfterUpdate(catalog, song), "Title");
    // "Other" has as many letters as "Title", so the size is the same again. Now the catalog has
    // values, and the new title must not be read.
    EXPECT_EQ(titleAfterUpdate(catalog, titleTag("Other") + mpegSound()), "Title");
}
