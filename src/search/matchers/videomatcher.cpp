/*
 * Builds the matchers for conditions on videos. Codecs and aspect ratios come from the media
 * information, and makeInfoMatcher() only lets videos through to these tests. Subtitles, time
 * codes and audio tracks come from the item's details, which can be missing. Conditions with "is
 * not" reverse the matcher for "is", but limit it to movies, because otherwise they would also
 * find songs, documents and folders.
 */
#include "search/matchers/metadatamatchers.h"

#include "catalog/media/codecnames.h"
#include "catalog/media/mediatexts.h"
#include "core/base/bytes.h"
#include "search/matchers/mediakind.h"

#include <algorithm>

namespace {
// People search for whole numbers. For 29.97, the media information has 29 or 30, depending on how the video
// was read.
qint64 frameRate(const FindItem &item)
{
    constexpr float highest = 1'000'000; // a damaged catalog can contain any number
    const tmMediaInfo info = item.mediaInfo();
    if (!miIsVideoMediaInfo(info))
        return 0;
    const float exact = item.details().decimal(ItemDetail::FramesPerSecond);
    // 23.976 becomes 24. The limits also reject infinity and values that aren't numbers, and keep
    // the result within the range of qRound(). In all these cases, the number from the media
    // information is used.
    return exact > 0 && exact < highest ? qRound(exact) : info.tmmiValue1;
}

qint64 videoBitRate(const FindItem &item)
{
    return qint64(item.details().number(ItemDetail::VideoBitRate));
}

// For bit rates, "more" and "less" include the number itself, so a video with exactly the wanted
// rate fulfills both. For frame rates they don't: 25 is not more than 25.
constexpr NumberCondition videoConditions[] = {
    {FindVideo::FramesPerSecondIs, frameRate, Relation::Is},
    {FindVideo::FramesPerSecondLess, frameRate, Relation::Less},
    {FindVideo::FramesPerSecondMore, frameRate, Relation::More},
    {FindVideo::BitRateIs, videoBitRate, Relation::Is},
    {FindVideo::BitRateMore, videoBitRate, Relation::AtLeast},
    {FindVideo::BitRateLess, videoBitRate, Relation::AtMost},
};

// The test gets the media information of a video.
template <typename Test>
RowMatcherRef makeInfoMatcher(Test test)
{
    return makeMatcher([=](const FindItem &item) {
        const tmMediaInfo info = item.mediaInfo();
        return miIsVideoMediaInfo(info) && test(info);
    });
}

RowMatcherRef makeCodecMatcher(const QString &codec, LetterRules rules)
{
    // The short code must match as a whole, but for the readable name, a part is enough. Both
    // patterns are created once and not for each item.
    const TextPattern code(codec, FindText::Is, rules), name(codec, FindText::Contains, rules);
    return makeInfoMatcher([=](const tmMediaInfo &info) {
        // The code is four letters packed into a number, with the first in the highest byte:
        // 0x61766331 becomes "avc1". Another byte order would reverse them.
        const QByteArray letters = ByteWriter(ByteReader::BigEndian).u32(info.tmmiValue2).result();
        return code.matches(letters) || name.matches(miGetVideoString(VideoText::Codec, info));
    });
}

template <typename Test>
RowMatcherRef makeDetailsMatcher(Test test)
{
    return makeMatcher([=](const FindItem &item) { return test(item.details()); });
}

template <typename Test>
RowMatcherRef makeTrackMatcher(Test test)
{
    // One suitable track is enough. An item without tracks is never found.
    return makeDetailsMatcher(
        [=](const ItemDetails &details) { return std::ranges::any_of(details.audioTracks(), test); });
}

// Without details, the video's tracks were never checked.
bool isSilentVideo(const FindItem &item)
{
    return miIsVideoMediaInfo(item.mediaInfo()) && !item.field(ItemField::Details).isEmpty()
        && item.details().audioTracks().isEmpty();
}

bool hasCaptureRate(const ItemDetails &details)
{
    const float captured = details.decimal(ItemDetail::SecondFrameRate);
    // A second rate only counts if it differs from the normal one: a video captured at 120 and
    // played at 30 frames is found, but not one with 30 for both.
    return captured > 0 && captured != details.decimal(ItemDetail::FramesPerSecond);
}
}

RowMatcherRef makeVideoMatcher(const findQueryRow &row, const FindSettings &settings)
{
    const TextPattern text(row.value, FindText::Contains, settings.letters());
    switch (row.comparison) {
    case FindVideo::CodecIs:
        return makeCodecMatcher(row.value, settings.letters());
    case FindVideo::CodecIsNot:
        // Also finds movies whose codec is unknown, since they don't fulfill the condition for
        // "is".
        return makeOppositeMatcher(makeCodecMatcher(row.value, settings.letters()), isMovie);
    case FindVideo::FramesPerSecondIsNot: {
        findQueryRow same = row;
        same.comparison = FindVideo::FramesPerSecondIs;
        // makeOppositeMatcher() uses its matcher without checking for null. That works because
        // FramesPerSecondIs is in the table. Movies with an unknown frame rate are found, too.
        return makeOppositeMatcher(makeNumberMatcher(videoConditions, same), isMovie);
    }
    case FindVideo::AspectRatioIs: // also "2.39:1" for "2.39:1 (Cinemascope)"
        return makeInfoMatcher([ratio = TextPattern(row.value, FindText::Is)](const tmMediaInfo &info) {
            const QString shown = miGetVideoString(VideoText::AspectRatio, info);
            return ratio.matches(shown) || ratio.matches(shown.section(' ', 0, 0));
        });
    case FindVideo::HasSubtitles:
        return makeDetailsMatcher(
            [](const ItemDetails &details) { return details.has(ItemDetail::Subtitles); });
    case FindVideo::HasTimeCode:
        return makeDetailsMatcher(
            [](const ItemDetails &details) { return details.has(ItemDetail::TimeCode); });
    case FindVideo::HasCaptureRate:
        return makeDetailsMatcher(hasCaptureRate);
    case FindVideo::HasNoAudio:
        return makeMatcher(isSilentVideo);
    case FindVideo::HasOneAudio:
        // Counts tracks, not channels: a single track with 6 channels is one.
        return makeDetailsMatcher(
            [](const ItemDetails &details) { return details.audioTracks().size() == 1; });
    case FindVideo::HasMultipleAudio:
        return makeDetailsMatcher(
            [](const ItemDetails &details) { return details.audioTracks().size() > 1; });
    case FindVideo::HasAudio51:
        // Five channels and one for low frequencies, so the track must have exactly 6.
        return makeTrackMatcher([](const AudioTrack &track) { return track.channels == 5 + 1; });
    case FindVideo::HasAudio71:
        return makeTrackMatcher([](const AudioTrack &track) { return track.channels == 7 + 1; });
    case FindVideo::AudioCodecIs:
        return makeTrackMatcher(
            [=](const AudioTrack &track) { return text.matches(miAVCopyAudioCodecString(track.codec)); });
    default:
        // Handles the remaining comparisons of frame and bit rates, and returns null for unknown
        // ones.
        return makeNumberMatcher(videoConditions, row);
    }
}
