#include "search/windows/queryvocabulary.h"

#include "core/text/common.texts.h"
#include "core/values/conversions.h"
#include "core/values/dates.h"
#include "search/query/findquery.h"
#include "search/windows/query.texts.h"

#include <QtMath>
#include <algorithm>

// Each title describes what the matcher actually compares. The names in stored searches can differ.

namespace {
constexpr QueryComparison separator;

constexpr QueryComparison commentComparisons[] = {
    {FindText::Contains, Text::Contains, textInput},
    {FindText::BeginsWith, Text::BeginsWith, textInput},
    {FindText::EndsWith, Text::EndsWith, textInput},
    {FindText::Is, Text::Is, textInput},
    {FindText::IsNot, Text::IsNot, textInput},
    {FindText::DoesntContain, Text::DoesNotContain, textInput},
    {FindText::Regex, Text::MatchesExpression, textInput},
    separator,
    {FindText::HasComment, Text::IsPresent, noInput},
    {FindText::HasNoComment, Text::IsMissing, noInput},
};

constexpr QueryComparison contentComparisons[] = {
    {FindContent::Contains, Text::Contains, textInput},
    {FindContent::DoesntContain, Text::DoesNotContain, textInput},
    {FindContent::Regex, Text::MatchesExpression, textInput},
    separator,
    {FindContent::HasContent, Text::IsPresent, noInput},
};

constexpr QueryComparison kindComparisons[] = {
    {FindChoice::Is, Text::Is, fileKindInput},
    {FindChoice::IsNot, Text::IsNot, fileKindInput},
};

constexpr QueryComparison labelComparisons[] = {
    {FindChoice::Is, Text::Is, labelInput},
    {FindChoice::IsNot, Text::IsNot, labelInput},
};

constexpr QueryComparison ratingComparisons[] = {
    {FindRating::Is, Text::Is, ratingInput},
    {FindRating::IsNot, Text::IsNot, ratingInput},
    {FindRating::Less, Text::IsLessThan, ratingInput},
    {FindRating::More, Text::IsMoreThan, ratingInput},
};

constexpr QueryComparison sizeComparisons[] = {
    {FindAmount::Same, Text::Is, sizeInput},
    {FindAmount::Less, Text::IsLessThan, sizeInput},
    {FindAmount::More, Text::IsMoreThan, sizeInput},
};

constexpr QueryComparison durationComparisons[] = {
    {FindAmount::Same, Text::Is, durationInput},
    {FindAmount::Less, Text::IsShorterThan, durationInput},
    {FindAmount::More, Text::IsLongerThan, durationInput},
};

constexpr QueryComparison tagComparisons[] = {
    {FindTags::OneIs, Text::OneTagIs, keywordInput},
    {FindTags::OneContains, Text::OneTagContains, keywordInput},
    {FindTags::NoneIs, Text::NoTagIs, keywordInput},
    {FindTags::NoneContains, Text::NoTagContains, keywordInput},
    separator,
    {FindTags::HasTags, Text::ArePresent, noInput},
    {FindTags::HasNoTags, Text::AreMissing, noInput},
};

constexpr QueryComparison peopleComparisons[] = {
    {FindPeople::OneIs, Text::OnePersonIs, personInput},
    {FindPeople::OneContains, Text::OneNameContains, personInput},
    {FindPeople::NoneIs, Text::NoPersonIs, personInput},
    {FindPeople::NoneContains, Text::NoNameContains, personInput},
    separator,
    {FindPeople::HasPeople, Text::ArePresent, noInput},
    {FindPeople::HasNoPeople, Text::AreMissing, noInput},
};

constexpr QueryComparison annotationComparisons[] = {
    {FindAnnotation::AnyContains, Text::ContainAnywhere, textInput},
    {FindAnnotation::AnyIs, Text::SayAnywhere, textInput},
    {FindAnnotation::HasAnnotations, Text::ArePresent, noInput},
    separator,
    {FindAnnotation::OneContains, Text::Contain, annotationInput},
    {FindAnnotation::OneDoesntContain, Text::DoNotContain, annotationInput},
    {FindAnnotation::OneIs, Text::Say, annotationInput},
    {FindAnnotation::OneIsNot, Text::DoNotSay, annotationInput},
    {FindAnnotation::BeginsWith, Text::BeginWith, annotationInput},
    {FindAnnotation::EndsWith, Text::EndWith, annotationInput},
    separator,
    {FindAnnotation::IsEmpty, Text::LackTheField, annotationNameInput},
    {FindAnnotation::NotEmpty, Text::HaveTheField, annotationNameInput},
};

constexpr QueryComparison dateComparisons[] = {
    {FindDate::Is, Text::Is, dayInput},
    {FindDate::IsNot, Text::IsNot, dayInput},
    {FindDate::IsBefore, Text::IsBefore, dayInput},
    {FindDate::IsAfter, Text::IsAfter, dayInput},
    {FindDate::AnyYear, Text::IsOnThisDay, dayInput},
    {FindDate::InYear, Text::IsInTheYear, yearInput},
    {FindDate::InMonth, Text::IsInTheMonth, monthInput},
    {FindDate::InMonthAndYear, Text::IsInTheMonthAndYear, monthAndYearInput},
    {FindDate::InRecentDays, Text::IsInTheLast, periodInput},
    {FindDate::OnWeekday, Text::IsOnA, weekdayInput},
    separator,
    {FindDate::TimeBefore, Text::TimeIsBefore, timeInput},
    {FindDate::TimeAfter, Text::TimeIsAfter, timeInput},
};

constexpr QueryComparison pathComparisons[] = {
    {FindPath::Contains, Text::Contains, textInput},
    {FindPath::DoesntContain, Text::DoesNotContain, textInput},
    {FindPath::FolderIs, Text::OneFolderIsNamed, textInput},
    {FindPath::FolderBeginsWith, Text::OneFolderNameBeginsWith, textInput},
    {FindPath::FolderEndsWith, Text::OneFolderNameEndsWith, textInput},
    {FindPath::Regex, Text::MatchesExpression, textInput},
    separator,
    {FindPath::DepthIs, Text::FolderDepthIs, numberInput},
    {FindPath::DepthIsLess, Text::FolderDepthIsLessThan, numberInput},
    {FindPath::DepthIsMore, Text::FolderDepthIsMoreThan, numberInput},
};

constexpr QueryComparison taggerComparisons[] = {
    {FindTagger::Description, Text::DescriptionContains, textInput},
    {FindTagger::Tags, Text::TagsContain, textInput},
    {FindTagger::Transcription, Text::TranscriptionContains, textInput},
    {FindTagger::Speakers, Text::SpeakersContain, textInput},
};

constexpr QueryComparison mp3Comparisons[] = {
    {FindMp3::Title, Text::TitleContains, patternInput},
    {FindMp3::Artist, Text::ArtistContains, patternInput},
    {FindMp3::Album, Text::AlbumContains, patternInput},
    {FindMp3::Comment, Text::CommentContains, patternInput},
    {FindMp3::CreatedBy, Text::EncoderContains, patternInput},
    {FindMp3::Genre, Text::GenreContains, patternInput},
    {FindMp3::Composer, Text::ComposerContains, patternInput},
    {FindMp3::Lyrics, Text::LyricsContain, patternInput},
    separator,
    {FindMp3::IsMono, Text::IsMono, noInput},
    {FindMp3::IsStereo, Text::IsStereo, noInput},
    separator,
    {FindMp3::BitRateIs, Text::BitRateIs, numberInput, Text::KilobitsPerSecond},
    {FindMp3::BitRateAtMost, Text::BitRateIsAtMost, numberInput, Text::KilobitsPerSecond},
    {FindMp3::BitRateAtLeast, Text::BitRateIsAtLeast, numberInput, Text::KilobitsPerSecond},
    separator,
    {FindMp3::SampleRateIs, Text::SampleRateIs, numberInput, Text::Hertz},
    {FindMp3::SampleRateAtMost, Text::SampleRateIsAtMost, numberInput, Text::Hertz},
    {FindMp3::SampleRateAtLeast, Text::SampleRateIsAtLeast, numberInput, Text::Hertz},
    separator,
    {FindMp3::SampleSizeIs, Text::SampleSizeIs, numberInput, Text::Bits},
    {FindMp3::SampleSizeAtMost, Text::SampleSizeIsAtMost, numberInput, Text::Bits},
    {FindMp3::SampleSizeAtLeast, Text::SampleSizeIsAtLeast, numberInput, Text::Bits},
    separator,
    {FindMp3::YearIs, Text::YearIs, numberInput},
    {FindMp3::YearBefore, Text::YearIsBefore, numberInput},
    {FindMp3::YearAfter, Text::YearIsAfter, numberInput},
    separator,
    {FindMp3::IsrcIs, Text::IsrcIs, textInput},
    {FindMp3::HasIsrc, Text::HasIsrc, noInput},
};

constexpr QueryComparison photoComparisons[] = {
    {FindPhoto::IsLandscape, Text::IsLandscape, noInput},
    {FindPhoto::IsPortrait, Text::IsPortrait, noInput},
    {FindPhoto::IsSquare, Text::IsSquare, noInput},
    {FindPhoto::IsPanorama, Text::IsPanorama, noInput},
    separator,
    {FindPhoto::HeightMore, Text::HeightIsMoreThan, numberInput},
    {FindPhoto::HeightLess, Text::HeightIsLessThan, numberInput},
    {FindPhoto::HeightIs, Text::HeightIs, numberInput},
    separator,
    {FindPhoto::WidthMore, Text::WidthIsMoreThan, numberInput},
    {FindPhoto::WidthLess, Text::WidthIsLessThan, numberInput},
    {FindPhoto::WidthIs, Text::WidthIs, numberInput},
    separator,
    {FindPhoto::BlackAndWhite, Text::IsBlackAndWhite, noInput},
    {FindPhoto::Bits8, Text::Has8BitColor, noInput},
    {FindPhoto::Bits16, Text::Has16BitColor, noInput},
    {FindPhoto::Bits24, Text::Has24BitColor, noInput},
    separator,
    {FindPhoto::HasPreview, Text::HasThumbnail, noInput},
    {FindPhoto::HasNoPreview, Text::HasNoThumbnail, noInput},
};

constexpr QueryComparison resolutionComparisons[] = {
    {FindResolution::Megapixels2, Text::Megapixels2, noInput},
    {FindResolution::Megapixels4, Text::Megapixels4, noInput},
    {FindResolution::Megapixels6, Text::Megapixels6, noInput},
    {FindResolution::Megapixels8, Text::Megapixels8, noInput},
    {FindResolution::Megapixels10, Text::Megapixels10, noInput},
    {FindResolution::Megapixels12, Text::Megapixels12, noInput},
    {FindResolution::Megapixels15, Text::Megapixels15, noInput},
    {FindResolution::Megapixels20, Text::Megapixels20, noInput},
    {FindResolution::Megapixels32, Text::Megapixels32, noInput},
    separator,
    {FindResolution::Small, Text::Pixels320, relationInput},
    {FindResolution::Medium, Text::Pixels640, relationInput},
    {FindResolution::Large, Text::Pixels768, relationInput},
    {FindResolution::Hd, Text::PixelsHd, relationInput},
    {FindResolution::FullHd, Text::PixelsFullHd, relationInput},
    {FindResolution::Uhd4K, Text::Pixels4K, relationInput},
    {FindResolution::Uhd8K, Text::Pixels8K, relationInput},
};

constexpr QueryComparison videoComparisons[] = {
    {FindVideo::CodecIs, Text::CodecIs, textInput},
    {FindVideo::CodecIsNot, Text::CodecIsNot, textInput},
    separator,
    {FindVideo::FramesPerSecondIs, Text::FrameRateIs, numberInput},
    {FindVideo::FramesPerSecondIsNot, Text::FrameRateIsNot, numberInput},
    {FindVideo::FramesPerSecondLess, Text::FrameRateIsLessThan, numberInput},
    {FindVideo::FramesPerSecondMore, Text::FrameRateIsMoreThan, numberInput},
    separator,
    {FindVideo::HasSubtitles, Text::HasSubtitles, noInput},
    separator,
    {FindVideo::BitRateIs, Text::BitRateIs, numberInput, Text::KilobitsPerSecond},
    {FindVideo::BitRateMore, Text::BitRateIsAtLeast, numberInput, Text::KilobitsPerSecond},
    {FindVideo::BitRateLess, Text::BitRateIsAtMost, numberInput, Text::KilobitsPerSecond},
    separator,
    {FindVideo::HasNoAudio, Text::HasNoAudio, noInput},
    {FindVideo::HasOneAudio, Text::HasOneAudio, noInput},
    {FindVideo::HasMultipleAudio, Text::HasSeveralAudio, noInput},
    {FindVideo::HasAudio51, Text::HasAudio51, noInput},
    {FindVideo::HasAudio71, Text::HasAudio71, noInput},
    {FindVideo::AudioCodecIs, Text::AudioCodecIs, audioCodecInput},
    {FindVideo::HasTimeCode, Text::HasTimeCode, noInput},
    separator,
    {FindVideo::HasCaptureRate, Text::HasCaptureRate, noInput},
};

constexpr QueryComparison iptcComparisons[] = {
    {FindIptc::AnyContains, Text::AnyFieldContains, textInput},
    {FindIptc::Caption, Text::CaptionContains, patternInput},
    {FindIptc::CaptionWriter, Text::CaptionWriterContains, patternInput},
    {FindIptc::Headline, Text::HeadlineContains, patternInput},
    {FindIptc::ObjectName, Text::TitleContains, patternInput},
    separator,
    {FindIptc::Keyword, Text::KeywordsContain, keywordPatternInput},
    {FindIptc::Category, Text::CategoriesContain, patternInput},
    separator,
    {FindIptc::Author, Text::CreatorContains, patternInput},
    {FindIptc::AuthorTitle, Text::CreatorsJobContains, patternInput},
    {FindIptc::Credit, Text::CreditContains, patternInput},
    {FindIptc::Source, Text::SourceContains, patternInput},
    {FindIptc::UsageTerms, Text::UsageTermsContain, patternInput},
    separator,
    {FindIptc::AltText, Text::AltTextContains, patternInput},
    {FindIptc::ExtendedDescription, Text::LongDescriptionContains, patternInput},
    separator,
    {FindIptc::Instructions, Text::InstructionsContain, patternInput},
    {FindIptc::DateIs, Text::DateIs, dayInput},
    {FindIptc::DateBefore, Text::DateIsBefore, dayInput},
    {FindIptc::DateAfter, Text::DateIsAfter, dayInput},
    {FindIptc::Location, Text::LocationContains, patternInput},
    {FindIptc::City, Text::CityContains, patternInput},
    {FindIptc::State, Text::StateOrProvinceContains, patternInput},
    {FindIptc::Country, Text::CountryContains, patternInput},
    separator,
    {FindIptc::Reference, Text::JobIdContains, patternInput},
    {FindIptc::Copyright, Text::CopyrightContains, patternInput},
    {FindIptc::PriorityIs, Text::UrgencyIs, numberInput},
    separator,
    {FindIptc::HasIptc, Text::ArePresent, noInput},
    {FindIptc::HasNoXmp, Text::AreMissing, noInput},
};

constexpr QueryComparison exifComparisons[] = {
    {FindExif::AnyContains, Text::AnyFieldContains, textInput},
    separator,
    {FindExif::Maker, Text::CameraMakerContains, patternInput},
    {FindExif::Camera, Text::CameraModelContains, patternInput},
    {FindExif::LensName, Text::LensContains, patternInput},
    {FindExif::Software, Text::SoftwareContains, patternInput},
    {FindExif::UserComment, Text::UserCommentContains, patternInput},
    {FindExif::UniqueId, Text::ImageIdContains, patternInput},
    separator,
    {FindExif::Flash, Text::Flash, flashInput},
    {FindExif::Iso, Text::IsoIs, isoInput},
    {FindExif::IsoLower, Text::IsoIsLessThan, isoInput},
    {FindExif::IsoHigher, Text::IsoIsMoreThan, isoInput},
    separator,
    {FindExif::CreatedIs, Text::DateIs, dayInput},
    {FindExif::CreatedBefore, Text::DateIsBefore, dayInput},
    {FindExif::CreatedAfter, Text::DateIsAfter, dayInput},
    {FindExif::CreatedInYear, Text::DateIsInTheYear, yearInput},
    {FindExif::CreatedInMonth, Text::DateIsInTheMonth, monthInput},
    {FindExif::CreatedAnyYear, Text::DateIsOnThisDay, dayInput},
    {FindExif::CreatedInWinter, Text::DateIsInWinter, noInput},
    {FindExif::CreatedInSpring, Text::DateIsInSpring, noInput},
    {FindExif::CreatedInSummer, Text::DateIsInSummer, noInput},
    {FindExif::CreatedInAutumn, Text::DateIsInAutumn, noInput},
    {FindExif::CreatedOnThisDay, Text::DateIsOnTodaysDay, noInput},
    {FindExif::HasNoDate, Text::DateIsMissing, noInput},
    {FindExif::CreatedInRecentDays, Text::DateIsInTheLast, periodInput},
    {FindExif::CreatedOnWeekday, Text::DateIsOnA, weekdayInput},
    {FindExif::CreatedTimeBefore, Text::TimeIsBefore, timeInput},
    {FindExif::CreatedTimeAfter, Text::TimeIsAfter, timeInput},
    separator,
    {FindExif::ExposureIs, Text::ExposureTimeIs, exposureInput, Text::Seconds},
    {FindExif::ExposureLess, Text::ExposureTimeIsLessThan, exposureInput, Text::Seconds},
    {FindExif::ExposureMore, Text::ExposureTimeIsMoreThan, exposureInput, Text::Seconds},
    {FindExif::FStopIs, Text::FNumberIs, fNumberInput},
    {FindExif::FStopLess, Text::FNumberIsLessThan, fNumberInput},
    {FindExif::FStopMore, Text::FNumberIsMoreThan, fNumberInput},
    {FindExif::FocalLengthIs, Text::FocalLengthIs, focalLengthInput, Text::Millimetres},
    {FindExif::FocalLengthLess, Text::FocalLengthIsLessThan, focalLengthInput, Text::Millimetres},
    {FindExif::FocalLengthMore, Text::FocalLengthIsMoreThan, focalLengthInput, Text::Millimetres},
    separator,
    {FindExif::HasExif, Text::IsPresent, noInput},
    {FindExif::HasPosition, Text::HasPosition, noInput},
    {FindExif::HasNoPosition, Text::HasNoPosition, noInput},
};

constexpr auto textComparisons = std::span(commentComparisons).first<7>();

const QueryField fields[] = {
    {FindKind::AnyText, Text::AnyText, textComparisons},
    {FindKind::Kind, Text::Kind, kindComparisons},
    {FindKind::Name, Text::Name, textComparisons},
    {FindKind::Rating, Text::Rating, ratingComparisons},
    {FindKind::Tags, Text::Tags, tagComparisons},
    {FindKind::People, Text::People, peopleComparisons},
    {FindKind::Annotations, Text::Annotations, annotationComparisons},
    {},
    {FindKind::Duration, Text::Duration, durationComparisons},
    {FindKind::Mp3Info, Text::AudioTags, mp3Comparisons},
    {FindKind::Photo, Text::Photo, photoComparisons},
    {FindKind::Iptc, Text::XmpAndIptc, iptcComparisons},
    {FindKind::Exif, Text::Exif, exifComparisons},
    {FindKind::Video, Text::Video, videoComparisons},
    {FindKind::Resolution, Text::Resolution, resolutionComparisons},
    {},
    {FindKind::Comment, Text::Comment, commentComparisons},
    {FindKind::Content, Text::TextInFile, contentComparisons},
    {FindKind::Size, Text::Size, sizeComparisons},
    {FindKind::CreationDate, Text::CreationDate, dateComparisons},
    {FindKind::ModificationDate, Text::ModificationDate, dateComparisons},
    {FindKind::Path, Text::Path, pathComparisons},
    {FindKind::VeridaneTagger, Text::VeridaneTagger, taggerComparisons},
    {},
    {FindKind::Label, Text::Label, labelComparisons},
};
}

std::span<const QueryField> queryFields()
{
    return fields;
}

const QueryField *queryField(quint16 kind)
{
    const auto field = std::ranges::find_if(
        fields, [&](const QueryField &entry) { return entry.title && entry.kind == kind; });
    return field == std::end(fields) ? nullptr : field;
}

const QueryComparison *queryComparison(quint16 kind, quint16 comparison)
{
    const QueryField *field = queryField(kind);
    if (!field)
        return nullptr;
    const auto entry = std::ranges::find_if(field->comparisons,
        [&](const QueryComparison &each) { return each.title && each.code == comparison; });
    return entry == field->comparisons.end() ? nullptr : &*entry;
}

static QString nearPosition(const findQueryRow &row)
{
    return Text::IsNearPosition(row.number,
        convGetCoordinateString(qRadiansToDegrees(row.latitude), qRadiansToDegrees(row.longitude)));
}

static QString describeComparison(const findQueryRow &row)
{
    switch (row.kind) {
    case FindKind::Tags: {
        const TextID titles[] = {
            Text::HasFinderTags, Text::HasNoFinderTags, Text::HasKeywords, Text::HasNoKeywords};
        const size_t index = size_t(row.comparison) - FindTags::HasFinderTags;
        return index < std::size(titles) ? titles[index]() : QString();
    }
    case FindKind::Video:
        return Text::AspectRatioIs(row.value);
    case FindKind::Iptc:
        return Text::DateIsDayOfAnyYear(convTMLongDateTimeToNSDate(row.packedDate).toString("MM-dd"));
    default:
        return nearPosition(row);
    }
}

QString describeUnlistedRow(const findQueryRow &row)
{
    const QueryField *field = queryField(row.kind);
    return (field ? field->title() + ' ' : QString()) + describeComparison(row);
}
