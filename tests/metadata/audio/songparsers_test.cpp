/*
 * Feeds MPEG-4, AIFF, WAV, CAF, DSF and FLAC files made of bytes to their parsers and compares the
 * stream values, texts and covers that come back. The files are composed from the inside out:
 * helpers make atoms or chunks, and a function for the format wraps them into a song. Where a
 * refusal is expected, the test calls the parser on a SongFile of its own. At the end, such files
 * are damaged at random, and the results still have to be consistent.
 */
#include "catalog/media/mediatexts.h"
#include "core/base/bytes.h"
#include "metadata/audio/songsamples.h"
#include "support/fuzz.h"

#include <gtest/gtest.h>

TEST(Mpeg4Song, HasLengthAndBitRate)
{
    const QByteArray tenSeconds = movieHeader(441'000);
    // The version byte 1 announces 64-bit times. The length of 44,100 * 100,000 = 4.41 billion
    // units does not fit into 32 bits.
    const QByteArray longHeader =
        atom("mvhd", big32(1 << 24) + zeros(16) + big32(44100) + big64(44100ull * 100'000));
    // 163,840 bytes in 10 seconds are 128 * 1024 bit/s. Slightly more, 129 * 1024, has to give
    // 136, so the rate is not exact but moves in steps.
    EXPECT_EQ(
        parsed(aacGetFileInfo, mpeg4Song(tenSeconds, {}, "mp4a", 163'840)).info, (tmMediaInfo{6, 10, 128}));
    EXPECT_EQ(
        parsed(aacGetFileInfo, mpeg4Song(tenSeconds, {}, "mp4a", 165'120)).info, (tmMediaInfo{6, 10, 136}));
    EXPECT_EQ(shown(parsed(aacGetFileInfo, mpeg4Song(tenSeconds, {}, "alac", 9000))), "0:10 Apple Lossless");
    EXPECT_EQ(parsed(aacGetFileInfo, mpeg4Song(longHeader, {})).seconds, 100'000);

    // A size of 1 means that the real one follows in 64 bits. The ftyp atom takes 12 bytes, so
    // adding 2^64 - 12 at that offset wraps around to 0, and a parser that trusts the sum would
    // start over endlessly.
    SongFile wrapping(
        atom("ftyp", "M4A ") + big32(1) + "free" + big64(quint64(-12)) + atom("moov", tenSeconds));
    EXPECT_FALSE(aacGetFileInfo(wrapping));
}

TEST(Mpeg4Song, EveryItemSetsItsField)
{
    const QByteArray picture(200, 'p');
    const QByteArray items = listItem("\251nam", "Café") + listItem("soar", "A, The")
        + listItem("\251ART", "The A") + listItem("soal", "Album, An") + listItem("aART", "band")
        + listItem("\251cmt", "iTunNORM 000") + listItem("cprt", "mine") + listItem("\251gen", "own")
        + listItem("gnre", big16(18)) + listItem("\251day", "2019-05-01T10:00") + listItem("covr", picture)
        + listItem("trkn", big32(5) + big16(12)) + listItem("disk", big32(1) + big16(2))
        + listItem("tmpo", big16(120)) + listItem("ISRC", "DEA123");
    const mp3TagsData tags = parsed(aacGetFileInfo, mpeg4Song(movieHeader(0), items)).tags;
    EXPECT_EQ(QStringList({tags.title, tags.artist, tags.album, tags.albumArtist, tags.comment, tags.genre,
                  tags.isrc}),
        QStringList({"Café", "The A", "Album, An", "band", "mine", "Rock", "DEA123"}));
    EXPECT_EQ(
        QList<int>({tags.track, tags.trackCount, tags.discNumber, tags.discCount, tags.year, tags.tempo}),
        QList<int>({5, 12, 1, 2, 2019, 120}));
    EXPECT_EQ(tags.cover, picture);
}

TEST(Mpeg4Song, TheNumberOfChannelsComesFromTheDecoderSettings)
{
    // The part of a sound description behind its atom header, with the number of channels at
    // offset 16.
    const auto stated = [](quint16 channels) { return zeros(16) + big16(channels) + zeros(10); };
    // Descriptors of the stream, the decoder and the sound, each with a type and a size.
    const auto forDecoder = [](const char *sound) {
        const QByteArray config = QByteArray::fromHex(sound);
        // A descriptor size takes one byte or several, where a set top bit says that another
        // follows: 80 80 80 20 is just 32.
        return atom("esds",
            zeros(4) + raw("\3\x80\x80\x80\x20") + zeros(3) + raw("\4\x18") + zeros(13) + "\5"
                + char(config.size()) + config);
    };
    // Byte 13 of the content is the channel count for the lossless decoder.
    const QByteArray lossless = atom("alac", zeros(13) + '\1' + zeros(14));
    // The decoder settings win over the stated 2. 0x1210 starts with the bits 00010 0100 0010,
    // which are type 2, rate index 4 and 2 channels; 0x1208 has a 1 there and 0x1230 a 6. 0xeb
    // starts with type 29, which makes stereo from one channel. If the descriptor is damaged, here
    // by a size that does not end, the stated number counts.
    const struct {
        const char *name;
        const char *format;
        QByteArray description;
        const char *channels;
        std::string text;
    } cases[] = {
        {"stereo", "mp4a", stated(2) + forDecoder("1210"), "2", "0:10 AAC"},
        {"mono, though it says 2", "mp4a", stated(2) + forDecoder("1208"), "1", "0:10 AAC mono"},
        {"5.1", "mp4a", stated(2) + forDecoder("1230"), "6", "0:10 AAC 6 channels"},
        {"stereo made of one channel", "mp4a", stated(2) + forDecoder("eb098800"), "2", "0:10 AAC"},
        {"no more said", "mp4a", stated(1), "1", "0:10 AAC mono"},
        {"damaged", "mp4a", stated(2) + atom("esds", zeros(4) + raw("\3\xFF\xFF")), "2", "0:10 AAC"},
        {"lossless mono", "alac", stated(2) + lossless, "1", "0:10 Apple Lossless"},
    };
    for (const auto &c : cases) {
        const Song song =
            parsed(aacGetFileInfo, mpeg4Song(movieHeader(441'000), {}, c.format, 0, c.description));
        EXPECT_EQ(shown(song), c.text) << c.name;
        EXPECT_EQ(miGetAudioString(AudioText::Channels, song.info), c.channels) << c.name;
    }
}

TEST(Aiff, HasTheValuesOfItsStream)
{
    // The layout in CHAN wins over the 2 channels stated before. An ima4 file counts packets of 64
    // samples: 14,705 * 64 / 44,100 is 21.3 seconds, shown as 0:22, while single samples would
    // last a third of a second.
    const std::pair<QByteArray, const char *> cases[] = {
        {aiffSong("AIFF", aiffChunk("NAME", "odd") + aiffCommon(441'000, 16) + zeros(64)),
            "0:10 AIFF 2 channels 16 bit 44,100 Hz"},
        {aiffSong("AIFF", aiffCommon(441'000, 16) + aiffChunk("CHAN", big32(0x790006))),
            "0:10 AIFF 5.1 channels 16 bit 44,100 Hz"},
        {aiffSong("AIFC", aiffCommon(441'000, 24, "sowt"), 2'646'000),
            "0:10 AIFF 2 channels 24 bit 44,100 Hz"},
        {aiffSong("AIFC", aiffCommon(14'705, 16, "ima4"), 1'000'000),
            "0:22 AIFF 2 channels 16 bit 44,100 Hz"},
        {aiffSong("AIFC", aiffCommon(441'000, 8, "alaw"), 882'000), "0:10 AIFF 2 channels 8 bit 44,100 Hz"},
    };
    for (const auto &[file, text] : cases)
        EXPECT_EQ(shown(parsed(miGetAIFFInfo, file)), text);
    const QByteArray tagged = aiffSong("AIFF", aiffCommon(441'000, 16) + aiffChunk("ID3 ", titleTag()));
    EXPECT_EQ(parsed(miGetAIFFInfo, tagged).tags.title, "Title");
    const QByteArray texts = aiffChunk("NAME", "Name") + aiffChunk("AUTH", "Somebody");
    // The first ID3 chunk keeps its title against NAME and the later tag, and AUTH fills in the
    // artist it lacks.
    const mp3TagsData both =
        parsed(miGetAIFFInfo, tagged + texts + aiffChunk("id3 ", titleTag("Another"))).tags;
    EXPECT_EQ(QStringList({both.title, both.artist}), QStringList({"Title", "Somebody"}));
}

TEST(Wav, HasTheValuesOfItsStream)
{
    const QByteArray plain = waveFormat(1, 1, 8000, 8000, 8), second = waveChunk("data", zeros(8000));
    // 0xFFFFFFFF is no real size, so the 16,000 bytes present count and make 2 seconds. In RF64,
    // the size comes from ds64, and its 8000 wins over them.
    const QByteArray endless = "data" + little32(0xFFFFFFFF) + zeros(16'000);
    const auto rf64 = [&](quint64 size) {
        return "RF64" + little32(0xFFFFFFFF) + "WAVE"
            + waveChunk("ds64", ByteWriter().u64(0).u64(size).u64(0).result()) + plain + endless;
    };
    // The fourth number has kbit/s in the upper 16 bits and channels in the lower: 576,000 * 8 /
    // 1000 = 4608. 12,000 bytes at 8000 a second are 1.5 seconds, rounded to 2. The cut file keeps
    // the length that its chunk states. For compressed sound, the 24,000 samples in fact make 3
    // seconds, where the byte rate would give 4.
    const struct {
        const char *name;
        QByteArray file;
        tmMediaInfo info;
    } cases[] = {
        {"studio", waveSong(waveFormat(1, 2, 96000, 576'000, 24)), {4, 0, 96000, 4608 << 16 | 2, 24}},
        {"large other chunk", waveSong(plain + second + waveChunk("JUNK", zeros(50'001))),
            {4, 1, 8000, 64 << 16 | 1, 8}},
        {"rounded", waveSong(waveChunk("odd ", "x") + plain + waveChunk("data", zeros(12'000))),
            {4, 2, 8000, 64 << 16 | 1, 8}},
        {"cut", waveSong(plain + waveChunk("data", zeros(80'000))).left(100), {4, 10, 8000, 64 << 16 | 1, 8}},
        {"from a pipe", "RIFF" + little32(0xFFFFFFFF) + "WAVE" + plain + endless,
            {4, 2, 8000, 64 << 16 | 1, 8}},
        {"RF64", rf64(8000), {4, 1, 8000, 64 << 16 | 1, 8}},
        {"no byte rate", waveSong(waveFormat(1, 1, 8000, 0, 8) + second), {4, 1, 8000, 64 << 16 | 1, 8}},
        {"ADPCM", waveSong(waveFormat(2, 1, 8000, 4096, 4) + second), {4, 2, 8000, 32 << 16 | 1, 4}},
        {"compressed",
            waveSong(waveFormat(0x2000, 2, 8000, 2000, 16) + waveChunk("fact", little32(24'000)) + second),
            {4, 3, 8000, 16 << 16 | 2, 16}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(parsed(miGetWAVInfo, c.file).info.encode().toHex(), c.info.encode().toHex()) << c.name;
    // There is no data chunk here, so the missing 4 bytes belong to the format, which is refused
    // when incomplete.
    SongFile cutFormat(waveSong(plain).chopped(4));
    EXPECT_FALSE(miGetWAVInfo(cutFormat));
}

static QByteArray broadcastWave(const QByteArray &xmpType)
{
    ByteWriter broadcast;
    // Date and time take 10 and 8 characters and have no separator between them.
    broadcast.field("Birds", 256).field("Recorder", 32).field("", 32).bytes("2020-01-0203:04:05").zeros(300);
    const QByteArray xmp = "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
                           "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description "
                           "xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmp:Rating='4' "
                           "xmlns:xmpRights='http://ns.adobe.com/xap/1.0/rights/' "
                           "xmpRights:WebStatement='a.b/c'/></rdf:RDF></x:xmpmeta>";
    // Offset 288 lies behind the description and the recorder, 256 + 32, where the field for the
    // unique ID starts.
    return waveSong(waveFormat(1, 1, 8000, 8000, 8) + waveChunk("ID3 ", titleTag())
        + waveChunk("bext", broadcast.result().replace(288, 2, "U1"))
        + waveChunk("axml", "<a><dc:identifier>isrc:DEA123</dc:identifier></a>") + waveChunk(xmpType, xmp));
}

TEST(Wav, HasTheValuesOfItsOtherChunks)
{
    for (const char *xmpType : {"_PMX", "XMP_"}) {
        const Song song = parsed(miGetWAVInfo, broadcastWave(xmpType));
        EXPECT_EQ(song.tags.title, "Title");
        EXPECT_EQ(song.tags.comment,
            "Description: Birds\nSoftware: Recorder\nUnique-ID: U1\nDate: 2020-01-02\nTime: 03:04:05\n");
        EXPECT_EQ(song.tags.isrc, "DEA123");
        EXPECT_EQ(song.tags.bitRate, 64);
        EXPECT_EQ(song.tags.channelMode, mp3CompressedTags::Mono);
        EXPECT_EQ(song.iptc.rating, 4);
        EXPECT_EQ(song.details.text(ItemDetail::CopyrightUrl), "a.b/c");
    }
}

TEST(Wav, EveryKindOfTagIsRead)
{
    const QByteArray sound = waveFormat(1, 1, 8000, 8000, 8) + waveChunk("data", zeros(8000));
    const QByteArray info = waveChunk("LIST",
        "INFO" + waveChunk("INAM", raw("Of list\0")) + waveChunk("IART", "Band") + waveChunk("IPRD", "Album")
            + waveChunk("ICRD", "1999-05-01") + waveChunk("ITRK", "5/12") + waveChunk("IGNR", "Jazz"));
    const QByteArray small = waveChunk("id3 ", titleTag("Small")),
                     large = waveChunk("ID3 ", titleTag("Large"));
    // "ID3 " wins over "id3 ", and both win over the list, in whichever order they come. The tags
    // hold just a title, so the other values have to come from the list.
    const std::pair<QByteArray, QString> cases[] = {{info, "Of list"}, {info + small, "Small"},
        {info + small + large, "Large"}, {large + small + info, "Large"}};
    for (const auto &[chunks, title] : cases) {
        const mp3TagsData tags = parsed(miGetWAVInfo, waveSong(sound + chunks)).tags;
        EXPECT_EQ(QStringList({tags.title, tags.artist, tags.album, tags.genre}),
            QStringList({title, "Band", "Album", "Jazz"}));
        EXPECT_EQ(QList<int>({tags.year, tags.track, tags.trackCount}), QList<int>({1999, 5, 12}));
    }
}

static QByteArray taggedCaf()
{
    const QByteArray uuid = QByteArray::fromHex("29819273b5bf4aefb78d62d1ef90bb2c");
    // The uuid chunk claims 9 entries and holds one, so reading has to stop at its end. The 80,000
    // frames in pakt make 10 seconds at 8000 Hz.
    return cafSong(cafChunk("info", big32(3) + raw("tempo\0fast\0title\0Title\0copyright\0Mine\0"))
        + cafChunk("uuid", uuid + big32(9) + raw("genre\0Jazz\0"))
        + cafChunk("pakt", zeros(8) + big64(80'000) + zeros(8)));
}

TEST(Caf, HasTheValuesOfItsStreamAndTags)
{
    // A size of -1 means that the data goes on to the end of the file. Behind 4 bytes of edit
    // count, 48,000 bytes make 3 seconds.
    const Song plain = parsed(miGetCAFInfo, cafSong("data" + big64(quint64(-1)) + zeros(4 + 48'000)));
    EXPECT_EQ(shown(plain), "0:03 CAF mono 'lpcm' 8,000 Hz");
    EXPECT_EQ(mp3Compress(plain.tags), "");
    const Song tagged = parsed(miGetCAFInfo, taggedCaf());
    EXPECT_EQ(tagged.tags.duration, 10);
    EXPECT_EQ(QStringList({tagged.tags.title, tagged.tags.comment, tagged.tags.genre}),
        QStringList({"Title", "Mine", "Jazz"}));
}

TEST(Dsf, HasTheValuesOfItsStreamAndTags)
{
    const Song song = parsed(miGetDSFInfo, dsfSong(65, titleTag()));
    EXPECT_EQ(shown(song), "1:05 DSF 2 channels, 1 bit, 2,822 kHz");
    EXPECT_EQ(song.tags.title, "Title");
}

TEST(Flac, TheFirstTextAndTheFrontCoverCount)
{
    // Upper and lower case do not matter in the names, and the first of two titles wins. The album
    // behind the entry without an equals sign is expected to be lost.
    const QByteArray comments =
        flacComments({"LYRICS=" + QByteArray(5000, 'l'), "title=first", "TITLE=second", "Date=20190501",
            "DISCNUMBER=1/2", "TRACKNUMBER=5", "TRACKTOTAL=12", "no tag", "ALBUM=lost"});
    // (2^32 + 44,100) / 44,100 is 97,392 seconds, but a count cut to 32 bits would give 1. info
    // stops at 65535, so the full length is in song.seconds.
    const QByteArray file = flacSong((1ull << 32) + 44100,
        comments + flacPicture("disc", 6) + flacPicture("front") + flacPicture("back", 4));
    const Song song = parsed(flacGetOwnFileInfo, file);
    const mp3TagsData &tags = song.tags;
    EXPECT_EQ(song.info, (tmMediaInfo{7, 65535, 1411, 44100, 2}));
    EXPECT_EQ(song.seconds, 97392);
    EXPECT_EQ(tags.lyrics.size(), 5000);
    EXPECT_EQ(QStringList({tags.title, tags.album, tags.cover}), QStringList({"first", "", "front"}));
    EXPECT_EQ(QList<int>({tags.track, tags.trackCount, tags.discNumber, tags.discCount, tags.year}),
        QList<int>({5, 12, 1, 2, 2019}));

    // Without a front cover, the first picture is taken, here the disc.
    const QByteArray withoutFront = flacPicture("disc", 6) + flacPicture("back", 4);
    EXPECT_EQ(parsed(flacGetOwnFileInfo, flacSong(44100, withoutFront)).tags.cover, "disc");

    // The tag and 3 stray zeros before the stream are stepped over, and the title of the tag beats
    // that of the comments.
    const Song behindId3 = parsed(flacGetOwnFileInfo, titleTag() + zeros(3) + file);
    EXPECT_EQ(behindId3.tags.title, "Title");
    EXPECT_EQ(behindId3.seconds, 97392);
}

// The sanitizers find everything else.
TEST(SongParsers, NeverReadBeyondADamagedFile)
{
    const QByteArray picture(120, 'p'), sound = mpegSound(200).replace(36, 12, "Xing" + big32(1) + big32(9));
    const auto frames = [&](int version) {
        return id3Frame(version, "TIT2", raw("\1\xFF\xFEt\0")) + id3Frame(version, "COMM", raw("\0eng\0c"))
            + id3Frame(version, "APIC", raw("\0image/png\0\3\0") + picture, 1)
            + id3Frame(version, "TCON", raw("\0(9)"));
    };
    // Small files with many kinds of content, so that a random change is likely to hit something
    // that a parser uses.
    const std::pair<SongParserFunction, QByteArray> songs[] = {
        {mp3GetFileInfo, id3Tag(2, id3Frame(2, "TRK", raw("\0001/2")) + id3Frame(2, "PIC", picture)) + sound},
        {mp3GetFileInfo, id3Tag(3, big32(6) + zeros(6) + frames(3), 0xC0) + sound},
        {mp3GetFileInfo, id3Tag(4, frames(4)) + sound},
        {mp3GetFileInfo, sound + "TAG" + QByteArray(125, 't')},
        {aacGetFileInfo,
            mpeg4Song(movieHeader(90'000),
                listItem("\251nam", "t") + listItem("trkn", zeros(8)) + listItem("covr", picture))},
        {miGetAIFFInfo,
            aiffSong("AIFC",
                aiffCommon(9, 16, "ima4") + aiffChunk("CHAN", zeros(4)) + aiffChunk("ID3 ", titleTag()))},
        {miGetWAVInfo, broadcastWave("none")},
        {miGetWAVInfo,
            waveSong(
                waveChunk("ds64", zeros(24)) + waveFormat(2, 1, 8000, 4096, 4) + waveChunk("data", "dd"))},
        {miGetCAFInfo, taggedCaf() + cafChunk("data", zeros(9))},
        {miGetDSFInfo, dsfSong(9, titleTag())},
        {flacGetOwnFileInfo,
            titleTag() + flacSong(9, flacComments({"ALBUM=a", "DISCNUMBER=1/2"}) + flacPicture(picture))},
    };
    Fuzzer fuzzer;
    while (fuzzer.goesOn()) {
        const auto &[parse, whole] = songs[fuzzer.upTo(std::size(songs))];
        QByteArray bytes = fuzzer.damaged(whole).toByteArray();
        // An empty file has no position to write to.
        if (!bytes.isEmpty() && fuzzer.upTo(4) == 0) // an absurd size, or one that overflows
            bytes.replace(fuzzer.upTo(quint32(bytes.size())), 8, big64(quint64(-1) - fuzzer.upTo(32)));
        SongFile file(bytes);
        // A refusal is a valid answer to damage; the checks then run on an empty song.
        const Song song = parse(file).value_or(Song());
        // A cover is part of its file, so a larger one means that a damaged size was believed.
        ASSERT_LE(song.tags.cover.size(), bytes.size()) << bytes.toHex().data();
        // Tags without values pack into an empty array. Anything else has to be readable again.
        const QByteArray packed = mp3Compress(song.tags);
        ASSERT_TRUE(packed.isEmpty() || mp3CompressedTags::decode(packed)) << bytes.toHex().data();
    }
}
