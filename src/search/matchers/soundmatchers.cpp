// Conditions on durations and songs. For an audio CD, they can find its catalog, which counts as the album.
#include "search/matchers/metadatamatchers.h"

#include "catalog/media/mediatexts.h"
#include "catalog/records/audiodisc.h"
#include "catalog/records/id3record.h"
#include "core/text/strings.h"
#include "search/matchers/mediakind.h"

namespace {
bool isAudioCD(const CatalogContents &catalog)
{
    return catalog.block.mVolumeType == VolumeType::AudioCD;
}

// Prefers the duration in the item's details and falls back on the media information. Unlike the
// numbers for makeNumberMatcher(), 0 is a real value here: a sound of 0 seconds is shorter than
// 10, while an unknown duration fulfills no condition.
std::optional<qint64> durationOf(const FindItem &item)
{
    // The highest 16-bit number, about 18 hours in seconds, doesn't count as a duration.
    // Otherwise, such an item would seem to last exactly that long.
    constexpr quint16 tooLong = 0xFFFF;
    const ItemDetails details = item.details();
    if (details.has(ItemDetail::Duration))
        return details.number(ItemDetail::Duration);
    const tmMediaInfo info = item.mediaInfo();
    // For photos, the same field has the bits per pixel, so it must not be read as seconds.
    const bool lasts = miIsAudioMediaInfo(info) || miIsVideoMediaInfo(info);
    return lasts && info.tmmiSortValue1 != tooLong ? std::optional<qint64>(info.tmmiSortValue1)
                                                   : std::nullopt;
}

mp3CompressedTags tagsOf(const FindItem &item)
{
    // Missing or unreadable tags become default ones, so callers can read any value without
    // checking first.
    return mp3CompressedTags::decodeNumbers(item.field(ItemField::Id3)).value_or(mp3CompressedTags());
}

template <AudioValue::Code selector>
qint64 audioValue(const FindItem &item)
{
    // Must begin with 0, which makeNumberMatcher() takes as unknown, in case miGetAudioInfo()
    // doesn't set it.
    quint32 value = 0;
    miGetAudioInfo(selector, item.mediaInfo(), &value);
    return value;
}

template <AudioValue::Code selector, quint32 mp3CompressedTags::*tag>
qint64 rate(const FindItem &item)
{
    const quint32 ofTags = tagsOf(item).*tag;
    // The tags win if they have a value: with 320 in the tags and 256 in the media information,
    // the result is 320.
    return ofTags != 0 ? ofTags : audioValue<selector>(item);
}
constexpr auto bitRate = rate<AudioValue::BitRate, &mp3CompressedTags::bitRate>;
constexpr auto sampleRate = rate<AudioValue::SampleRate, &mp3CompressedTags::sampleRate>;
constexpr auto sampleSize = audioValue<AudioValue::BitsPerSample>;

qint64 year(const FindItem &item)
{
    return tagsOf(item).year;
}

// The media information of MP3 files always says two, and the tags of other formats don't have this value.
qint64 channels(const FindItem &item)
{
    const qint64 count = audioValue<AudioValue::Channels>(item);
    // The media information isn't enough if it has no number, or if it comes from an MP3 file.
    const bool isInTags = count == 0 || item.mediaInfo().tmmiType == MediaType::Mp3;
    // Without tags, there is nothing better than the media information. The result can then be 0,
    // for unknown.
    if (!isInTags || item.field(ItemField::Id3).isEmpty())
        return count;
    // Only the first track counts, even if others have more channels.
    if (const QList<AudioTrack> tracks = item.details().audioTracks(); !tracks.isEmpty()) // for a video
        return tracks.first().channels;
    // Every mode except mono has two channels.
    return tagsOf(item).channelMode == mp3CompressedTags::Mono ? 1 : 2;
}

constexpr NumberCondition soundConditions[] = {
    {FindMp3::BitRateIs, bitRate, Relation::Is},
    {FindMp3::BitRateAtMost, bitRate, Relation::AtMost},
    {FindMp3::BitRateAtLeast, bitRate, Relation::AtLeast},
    {FindMp3::SampleRateIs, sampleRate, Relation::Is},
    {FindMp3::SampleRateAtMost, sampleRate, Relation::AtMost},
    {FindMp3::SampleRateAtLeast, sampleRate, Relation::AtLeast},
    {FindMp3::SampleSizeIs, sampleSize, Relation::Is},
    {FindMp3::SampleSizeAtMost, sampleSize, Relation::AtMost},
    {FindMp3::SampleSizeAtLeast, sampleSize, Relation::AtLeast},
    {FindMp3::YearIs, year, Relation::Is},
    {FindMp3::YearBefore, year, Relation::Less},
    {FindMp3::YearAfter, year, Relation::More},
};

// Beginning with FindMp3::Title.
constexpr Id3Text::Code textSelectors[] = {Id3Text::Title, Id3Text::Artist, Id3Text::Album, Id3Text::Comment,
    Id3Text::Encoder, Id3Text::Genre, Id3Text::Composer, Id3Text::Lyrics};

// For FindAmount, and for the years beginning with FindMp3::YearIs.
constexpr Relation sameLessMore[] = {Relation::Is, Relation::Less, Relation::More};

// Compares one text from the tags. The pattern also runs on the empty text of an item without
// tags, so canHaveSongTags() must confirm that the item could have had some. Otherwise, a search
// for a missing artist would find documents and folders.
RowMatcherRef makeTagTextMatcher(Id3Text::Code selector, const FieldPattern &pattern)
{
    return makeMatcher([=](const FindItem &item) {
        // On an audio CD, the name of an item serves as the title of the song, in the encoding of
        // names.
        if (selector == Id3Text::Title && isAudioCD(item.catalog()))
            return pattern.matches({item.field(ItemField::Name), item.encodingOf(ItemField::Name)});
        const QByteArrayView packed = item.field(ItemField::Id3);
        // Depends on the item's own record, so songs in the same catalog can have different
        // encodings.
        const TextEncoding encoding = mp3TextsAreUtf8(packed) ? TextEncoding::Utf8 : TextEncoding::MacRoman;
        return pattern.matches({mp3StoredText(packed, selector), encoding}) && canHaveSongTags(item);
    });
}

RowMatcherRef makeSongMatcher(const findQueryRow &row, const FindSettings &settings)
{
    // The text comparisons are indexes into textSelectors, so both must keep the same order. The
    // other comparisons must have higher numbers, or they would never get to the switch.
    if (row.comparison < std::size(textSelectors))
        return makeTagTextMatcher(textSelectors[row.comparison], {row.value, settings.letters()});
    switch (row.comparison) {
    case FindMp3::IsMono:
        // An unknown number of channels is 0, and so neither mono nor stereo.
        return makeMatcher([](const FindItem &item) { return channels(item) == 1; });
    case FindMp3::IsStereo:
        // Includes surround sound, such as 6 channels.
        return makeMatcher([](const FindItem &item) { return channels(item) > 1; });
    case FindMp3::IsrcIs:
        return makeMatcher([code = TextPattern(row.value, FindText::Is)](
                               const FindItem &item) { return item.matches(ItemField::Isrc, code); });
    case FindMp3::HasIsrc:
        return makeMatcher([](const FindItem &item) { return !item.field(ItemField::Isrc).isEmpty(); });
    default:
        return makeNumberMatcher(soundConditions, row);
    }
}

// Checks the CD as a whole, with the fields of its catalog in place of tags: the catalog's name is
// the album. Conditions that only make sense for single songs, such as the title or bit rate,
// never find the disc.
bool discFits(const CatalogContents &disc, const findQueryRow &row, LetterRules rules)
{
    switch (row.comparison) {
    case FindMp3::Album:
        return FieldPattern(row.value, rules)
            .matches({disc.fields.value(CatalogField::Name), textEncoding(disc)});
    case FindMp3::Genre:
        // The genre must be the same as a whole, apart from differences that the letter rules
        // ignore.
        return TextPattern(row.value, FindText::Is, rules)
            .matches(disc.fields.value(CatalogField::Genre), TextEncoding::MacRoman);
    case FindMp3::YearIs:
    case FindMp3::YearBefore:
    case FindMp3::YearAfter: {
        // The catalog has the year as text. If no number can be read from it, the disc fulfills no
        // condition on years, not even "before".
        const std::optional<qint64> made =
            leadingNumber(QString::fromLatin1(disc.fields.value(CatalogField::Year)));
        // Relies on the three comparisons being consecutive and in the order of sameLessMore:
        // YearAfter is YearIs + 2, which gives Relation::More.
        return made && holds(*made, sameLessMore[row.comparison - FindMp3::YearIs], row.number);
    }
    default:
        return false;
    }
}

// A condition on items that can also match an audio CD as a whole.
class SoundMatcher : public RowMatcher {
public:
    // Takes over the matcher for items, which must not be null. It also must not need
    // forCatalog(), because this class doesn't pass that call on.
    SoundMatcher(RowMatcherRef items, std::function<bool(const CatalogContents &)> disc)
        : m_items(std::move(items))
        , m_disc(std::move(disc))
    {
    }
    bool matches(const FindItem &item) const override { return m_items->matches(item); }
    bool matchesCatalog(const CatalogContents &catalog, const ItemRecord &) const override
    {
        // The check for an audio CD comes first, since otherwise the name of any catalog could
        // match as an album.
        return isAudioCD(catalog) && m_disc(catalog);
    }

private:
    RowMatcherRef m_items;
    std::function<bool(const CatalogContents &)> m_disc;
};
}

RowMatcherRef makeDurationMatcher(const findQueryRow &row, const FindSettings &)
{
    if (row.comparison >= std::size(sameLessMore))
        return nullptr;
    // Items and discs share this test. It has its own copies of the relation and number because
    // the matcher can outlive the row.
    const auto fits = [relation = sameLessMore[row.comparison], wanted = row.number](
                          std::optional<qint64> seconds) {
        return seconds && holds(*seconds, relation, wanted);
    };
    return std::make_unique<SoundMatcher>(
        makeMatcher([=](const FindItem &item) { return fits(durationOf(item)); }),
        [=](const CatalogContents &disc) {
            const QByteArray record = disc.fields.value(CatalogField::AudioDisc);
            // A disc without this record has an unknown duration, so there is nothing to decode.
            return !record.isEmpty() && fits(AudioDisc::decode(record).seconds);
        });
}

RowMatcherRef makeMp3Matcher(const findQueryRow &row, const FindSettings &settings)
{
    RowMatcherRef songs = makeSongMatcher(row, settings);
    // Loses no discs: each comparison that discFits() knows also has a matcher for songs.
    if (!songs)
        return nullptr;
    // The row is copied because the disc is only checked later, during the search.
    return std::make_unique<SoundMatcher>(
        std::move(songs), [row, rules = settings.letters()](const CatalogContents &disc) {
            return discFits(disc, row, rules);
        });
}
