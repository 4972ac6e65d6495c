/*
 * Checks how search conditions read media records: songs, durations, audio CDs, photos,
 * resolutions and videos. Most tests encode small records by hand, put them into a catalog as
 * named items, and list for each condition the names it must find. The names are the whole result,
 * so an item that should stay out matters as much as one that should match. Values often sit
 * exactly on a limit to show whether the limit itself counts.
 */
#include "metadatarows.h"

#include "catalog/media/mediainfo.h"
#include "catalog/records/id3record.h"
#include "catalog/storage/token.h"
#include "core/base/bytes.h"

#include <QSize>
#include <gtest/gtest.h>

// Width and height share one number, the width in the upper 16 bits: 2000 by 1000 becomes
// 0x07D003E8. A height above 65535 would spill into the width.
static QByteArray picture(quint16 type, quint32 width, quint32 height, quint16 depth = 0)
{
    return tmMediaInfo{type, depth, width << 16 | height}.encode();
}

TEST(MediaMatchers, SongsAndDurations)
{
    using namespace FindMp3;
    // The text values differ from each other, so a condition that reads the wrong one finds
    // nothing.
    const mp3CompressedTags tags = {192, 44100, 200, mp3CompressedTags::Mono, 3, 1, false, 1999, 0, 0,
        "Tïtle", "Artist", "Album", "Remark", "Jazz", "Coder", "Writer", "Words"};
    // The film's media info holds 0xFFFF and its details hold 70,000, which is more than 16 bits
    // can carry. The CD track has the same 0xFFFF without details and is not found by duration, so
    // the film's hit comes from here.
    ItemDetails longer;
    longer.setNumber(ItemDetail::Duration, 70'000);
    // The single channel is what makes the film count as mono.
    longer.setAudioTracks({{ItemClass::code("lpcm"), "", 1}});
    const auto info = [](const tmMediaInfo &values) { return values.encode(); };
    FindCatalogs catalogs;
    // What the numbers after the duration mean depends on the type: 192 is the bit rate of the
    // MP3, while 48000 in the same place is the sample rate of the WAV.
    catalogs.add("Disk",
        {
            file("none", {}),
            file("mp3",
                {{ItemField::Id3, tags.encode()}, {ItemField::Isrc, "DE123"},
                    {ItemField::MediaInfo, info({MediaType::Mp3, 200, 192, 44100})}}),
            file("flac",
                {{ItemField::Id3, mp3CompressedTags{.year = 2005}.encode()},
                    {ItemField::MediaInfo, info({MediaType::Flac, 100, 0, 96000, 1})}}),
            file("wav", {{ItemField::MediaInfo, info({MediaType::Wav, 300, 48000, 2, 24})}}),
            file("track", {{ItemField::MediaInfo, info({MediaType::AudioCdTrack, 0xFFFF})}}),
            file("film",
                {{ItemField::MediaInfo, info({MediaType::QuickTime, 0xFFFF})},
                    {ItemField::Id3, mp3CompressedTags{}.encode()}, {ItemField::Details, longer.encode()}}),
            file("photo", {{ItemField::MediaInfo, picture(MediaType::Jpeg, 1, 1, 24)}}),
        });
    const Rows row = {FindKind::Mp3Info}, duration = {FindKind::Duration};
    // The track's record holds no rates, yet it matches as stereo with 44100 and 16 bits, the
    // values of CD audio. "At most" and "at least" include the limit, whereas "before" and "after"
    // leave out the year itself: before 2005 finds 1999 but not 2005. A title is not replaced by
    // the file name, so "track" finds nothing, and an ISRC must match as a whole, though not in
    // case.
    catalogs.checkEveryComparison({
        {row(Title, "tïtle"), "mp3"},
        {row(Title, "##"), "flac wav track film"},
        {row(Title, "track"), ""},
        {row(Artist, "==artist"), "mp3"},
        {row(Album, "album"), "mp3"},
        {row(Comment, "remark"), "mp3"},
        {row(CreatedBy, "coder"), "mp3"},
        {row(Genre, "jazz"), "mp3"},
        {row(Composer, "writer"), "mp3"},
        {row(Lyrics, "words"), "mp3"},
        {row(IsMono), "mp3 flac film"},
        {row(IsStereo), "wav track"},
        {row(BitRateIs, 192), "mp3"},
        {row(BitRateAtMost, 192), "mp3"},
        {row(BitRateAtLeast, 192), "mp3 track"},
        {row(SampleRateIs, 44100), "mp3 track"},
        {row(SampleRateAtMost, 48000), "mp3 wav track"},
        {row(SampleRateAtLeast, 48000), "flac wav"},
        {row(SampleSizeIs, 24), "wav"},
        {row(SampleSizeAtMost, 16), "track"},
        {row(SampleSizeAtLeast, 16), "wav track"},
        {row(YearIs, 1999), "mp3"},
        {row(YearBefore, 2005), "mp3"},
        {row(YearAfter, 1999), "flac"},
        {row(IsrcIs, "de123"), "mp3"},
        {row(IsrcIs, "de12"), ""},
        {row(HasIsrc), "mp3"},
        {duration(FindAmount::Same, 200), "mp3"},
        {duration(FindAmount::Less, 200), "flac"},
        {duration(FindAmount::More, 200), "wav film"},
    });
}

TEST(MediaMatchers, CatalogsAndAudioCDs)
{
    FindCatalogs catalogs;
    // Gives both catalogs the same song fields, so that only the volume type and the location can
    // make a difference.
    const auto describe = [](const CatalogRef &catalog, quint32 type, const QByteArray &location) {
        EXPECT_EQ(catalog->editFields([&](dbmemCatBlock &block, CatalogFields &fields) {
            block.mVolumeType = type;
            // The disc record is 24 bytes long: 2700 in big-endian order, then 20 zeros. The
            // duration condition below has to get its number from it.
            fields.insert({{CatalogField::Genre, "Jazz"}, {CatalogField::Year, "1959"},
                {CatalogField::Location, location},
                {CatalogField::AudioDisc, ByteWriter(ByteReader::BigEndian).u32(2700).zeros(20).result()}});
            return 0;
        }),
            0);
    };
    // "Blue" is also the start of "Blueprints" and "Green" the start of "Greenhouse", so the
    // second catalog would show up in the song cases if its type were ignored.
    describe(catalogs.add("Blue", {{"Green"}}), VolumeType::AudioCD, "shelf");
    describe(catalogs.add("Blueprints", {{"Greenhouse"}}), 0, "cellar");
    const Rows song = {FindKind::Mp3Info}, any = {FindKind::AnyText};
    // The title leads to the item, while album, genre, year and duration lead to the catalog
    // itself.
    const FindCase cases[] = {
        {song(FindMp3::Title, "green"), "Green"},
        {song(FindMp3::Album, "blue"), "Blue"},
        {song(FindMp3::Genre, "JAZZ"), "Blue"},
        {song(FindMp3::YearBefore, 1960), "Blue"},
        {song(FindMp3::YearAfter, 1959), ""},
        {numberRow(FindKind::Duration, FindAmount::More, 2000), "Blue"},
        {any(FindText::Contains, "cellar"), "Blueprints"},
    };
    for (const FindCase &test : cases)
        EXPECT_EQ(catalogs.find(queryOf({test.row})).join(' ').toStdString(), test.found.toStdString());
}

TEST(MediaMatchers, PhotosAndResolutions)
{
    const auto photo = [](const QString &name, const QByteArray &info, quint32 flags = 0) {
        return file(name, {{ItemField::MediaInfo, info}}, flags);
    };
    FindCatalogs catalogs;
    // "wide" is exactly twice as wide as high and no panorama, but "wider" with 1999 by 999 is
    // just above 2 and is one. The last number of a picture is read together with its type: 8
    // means 8 bits for the PNG and 24 bits for the TIFF.
    catalogs.add("Disk",
        {photo("unknown", picture(MediaType::Jpeg, 0, 0)), photo("pdf", picture(MediaType::Pdf, 5, 9, 8)),
            photo("wide", picture(MediaType::Jpeg, 2000, 1000, 24), ItemFlag::HasBlocks),
            photo("wider", picture(MediaType::Tiff, 1999, 999, 8)),
            photo("tall", picture(MediaType::Tiff, 480, 640, 7)),
            photo("square", picture(MediaType::Png, 100, 100, 8)),
            photo("fax", picture(MediaType::Tiff, 200, 300, 1)),
            photo("film", picture(MediaType::QuickTime, 1920, 1080, 24))});
    const Rows row = {FindKind::Photo}, resolution = {FindKind::Resolution};
    // The limits are strict: a height above 999 leaves out "wider", a width above 1920 leaves out
    // the film. The PDF has a size of 5 by 9 and still does not count as portrait. A preview
    // depends on the HasBlocks flag alone.
    catalogs.checkEveryComparison({
        {row(FindPhoto::IsLandscape), "wide wider film"},
        {row(FindPhoto::IsPortrait), "tall fax"},
        {row(FindPhoto::IsSquare), "square"},
        {row(FindPhoto::IsPanorama), "wider"},
        {row(FindPhoto::HeightIs, 640), "tall"},
        {row(FindPhoto::HeightLess, 640), "square fax"},
        {row(FindPhoto::HeightMore, 999), "wide film"},
        {row(FindPhoto::WidthIs, 480), "tall"},
        {row(FindPhoto::WidthLess, 200), "square"},
        {row(FindPhoto::WidthMore, 1920), "wide wider"},
        {row(FindPhoto::BlackAndWhite), "fax"},
        {row(FindPhoto::Bits8), "square"},
        {row(FindPhoto::Bits16), "tall"},
        {row(FindPhoto::Bits24), "wide wider"},
        {row(FindPhoto::HasPreview), "wide"},
        {row(FindPhoto::HasNoPreview), "unknown pdf wider tall square fax film"},
    });
    // "tall" with 480 by 640 appears for both 1 and 2, so it lies within both ranges. These rows
    // use check because the other resolutions are covered in the next test.
    catalogs.check({
        {resolution(FindResolution::Medium, 1), "wide wider tall film"},
        {resolution(FindResolution::Medium, 2), "tall square fax"},
        {resolution(FindResolution::Medium, 3), ""},
    });
}

TEST(MediaMatchers, EveryResolution)
{
    // The position in this list is the number of the comparison, so the order must follow the
    // enumeration. The empty entry is an invalid size and marks a comparison that must find
    // nothing.
    const QSize sizes[] = {{2000, 1000}, {2000, 2000}, {3000, 2000}, {4000, 2000}, {5000, 2000}, {4000, 3000},
        {5000, 3000}, {5000, 4000}, {8000, 4000}, {}, {320, 240}, {640, 480}, {768, 576}, {1280, 720},
        {1920, 1080}, {3840, 2160}, {7680, 4320}};
    for (quint16 comparison = 0; comparison < std::size(sizes); ++comparison) {
        const quint32 wide = quint32(sizes[comparison].width()), high = quint32(sizes[comparison].height());
        const auto photo = [](const QString &name, quint32 width, quint32 height) {
            return file(name, {{ItemField::MediaInfo, picture(MediaType::Jpeg, width, height)}});
        };
        // Up to Megapixels32 a size is a minimum, so one more pixel in width still matches; after
        // that the size must be exact. A picture turned upright counts in both cases.
        const char *found = comparison <= FindResolution::Megapixels32 ? "it upright larger" : "it upright";
        EXPECT_EQ(matchesAt({}, numberRow(FindKind::Resolution, comparison, 0),
                      {photo("smaller", wide - 1, high), photo("it", wide, high),
                          photo("upright", high, wide), photo("larger", wide + 1, high)}),
            sizes[comparison].isValid() ? found : "")
            << comparison;
    }
}

TEST(MediaMatchers, Videos)
{
    using namespace FindVideo;
    const auto code = ItemClass::code;
    // The width is always 1920, so the height alone sets the shape: 1080 gives 16:9, and 804 gives
    // 2.388, which counts as 2.39:1.
    const auto video = [](const QString &name, quint32 height, quint32 rate, quint32 codec,
                           const ItemDetails &details) {
        Fields fields = {{ItemField::MediaInfo,
            tmMediaInfo{MediaType::QuickTime, 9, 1920 << 16 | height, rate, codec}.encode()}};
        // "unread" gets no details field at all. That keeps it apart from "silent", whose details
        // were read and list no audio.
        if (!details.encode().isEmpty())
            fields.insert(ItemField::Details, details.encode());
        return file(name, fields);
    };
    ItemDetails cinema, phone, silent;
    // Six channels stand for 5.1 and eight for 7.1, so this one film answers both conditions as
    // well as the one for several tracks.
    cinema.setAudioTracks({{code("ac-3"), "en", 6}, {code("lpcm"), "de", 8}});
    cinema.setText(ItemDetail::Subtitles, "en");
    cinema.setText(ItemDetail::TimeCode, "01:00:00:00");
    cinema.setNumber(ItemDetail::VideoBitRate, 9000);
    cinema.setDecimal(ItemDetail::FramesPerSecond, 24);
    // Both rates are equal here, so the film has no separate capture rate; the phone's 240 against
    // 29.97 is one.
    cinema.setDecimal(ItemDetail::SecondFrameRate, 24);
    phone.setAudioTracks({{code("lpcm"), "", 2}});
    phone.setNumber(ItemDetail::VideoBitRate, 2000);
    // The media info says 29 for this video, but a search for 30 must find it, so the decimal rate
    // is used and rounded.
    phone.setDecimal(ItemDetail::FramesPerSecond, 29.97F);
    phone.setDecimal(ItemDetail::SecondFrameRate, 240);
    silent.setDecimal(ItemDetail::FramesPerSecond, 60);
    FindCatalogs catalogs;
    catalogs.add("Disk",
        {video("cinema", 804, 24, code("hvc1"), cinema), video("phone", 1080, 29, code("avc1"), phone),
            video("silent", 1080, 60, code("avc1"), silent), video("unread", 0, 0, 0, {}),
            file("photo",
                {{ItemField::MediaInfo, tmMediaInfo{MediaType::Jpeg, 8, 1, 24}.encode()},
                    {ItemField::Details, silent.encode()}})});
    const Rows row = {FindKind::Video};
    // The bit rate limits include the value itself, 9000 for the cinema and 2000 for the phone,
    // while the frame rate limits do not. A codec may be given by its code or by a common name, as
    // "h.265" for hvc1. The photo carries a frame rate in its details but is never a hit, because
    // it is no video.
    catalogs.checkEveryComparison({
        {row(CodecIs, "avc1"), "phone silent"},
        {row(CodecIs, "h.265"), "cinema"},
        {row(CodecIsNot, "H.264"), "cinema unread"},
        {row(AspectRatioIs, "16:9"), "phone silent"},
        {row(AspectRatioIs, "2.39:1"), "cinema"},
        {row(FramesPerSecondIs, 24), "cinema"},
        {row(FramesPerSecondIs, 30), "phone"},
        {row(FramesPerSecondIsNot, 24), "phone silent unread"},
        {row(FramesPerSecondLess, 30), "cinema"},
        {row(FramesPerSecondMore, 30), "silent"},
        {row(BitRateIs, 2000), "phone"},
        {row(BitRateMore, 9000), "cinema"},
        {row(BitRateLess, 2000), "phone"},
        {row(HasSubtitles), "cinema"},
        {row(HasTimeCode), "cinema"},
        {row(HasCaptureRate), "phone"},
        {row(HasNoAudio), "silent"},
        {row(HasOneAudio), "phone"},
        {row(HasMultipleAudio), "cinema"},
        {row(HasAudio51), "cinema"},
        {row(HasAudio71), "cinema"},
        {row(AudioCodecIs, "ac-3"), "cinema"},
    });
}
