/*
 * Translates the numbers that describe a search to the names in stored searches, and back. Each
 * vocabulary is a constant table of pairs, and nameOf and codeOf search such a table in either
 * direction. Comparisons have a table for each group of kinds, which comparisonsOf selects,
 * because a number such as 2 means something different for a rating than for a size. The two
 * directions fail differently: an unknown number gives a null string, but an unknown name gives 0,
 * which often is a valid number. Since stored searches contain these names, changing one makes
 * existing searches read as something else.
 */
#include "search/query/findvocabulary.h"

#include "search/query/findcodes.h"

#include <algorithm>
#include <span>

namespace {
// The code is an int so that one type serves both the signed numbers of sources and file kinds and
// the unsigned ones of the rest.
struct Name {
    int code;
    const char *name;
};
using Names = std::span<const Name>;

// Entries are found by their code and not by their position, so gaps in the numbers do no harm. If
// a code or name occurred twice in a table, the first entry would win.
constexpr Name kinds[] = {
    {FindKind::AnyText, "AnyText"},
    {FindKind::Kind, "Kind"},
    {FindKind::Name, "Name"},
    {FindKind::Rating, "Rating"},
    {FindKind::Tags, "Tags"},
    {FindKind::People, "People"},
    {FindKind::Annotations, "Annotations"},
    {FindKind::Duration, "Duration"},
    {FindKind::Mp3Info, "MP3Info"},
    {FindKind::Photo, "Photo"},
    {FindKind::Iptc, "IPTC"},
    {FindKind::Exif, "EXIF"},
    {FindKind::Video, "Video"},
    {FindKind::Resolution, "Resolution"},
    {FindKind::Comment, "Comment"},
    {FindKind::Content, "Content"},
    {FindKind::Size, "Size"},
    {FindKind::CreationDate, "CreationDate"},
    {FindKind::ModificationDate, "ModificationDate"},
    {FindKind::Path, "Path"},
    {FindKind::VeridaneTagger, "VeridaneTagger"},
    {FindKind::Label, "Label"},
};

// Only the first label has a constant, and the others count up from it. Label1 is 5, so "label15"
// is 5 + 14 = 19, directly below FoundItems with 20. There is no room for another label in
// between.
constexpr Name sources[] = {
    {FindSource::All, "all"},
    {FindSource::CurrentSelection, "currentSelection"},
    {FindSource::CatalogMetadata, "catalogMetadata"},
    {FindSource::NoLabel, "nolabel"},
    {FindSource::Label1, "label1"},
    {FindSource::Label1 + 1, "label2"},
    {FindSource::Label1 + 2, "label3"},
    {FindSource::Label1 + 3, "label4"},
    {FindSource::Label1 + 4, "label5"},
    {FindSource::Label1 + 5, "label6"},
    {FindSource::Label1 + 6, "label7"},
    {FindSource::Label1 + 7, "label8"},
    {FindSource::Label1 + 8, "label9"},
    {FindSource::Label1 + 9, "label10"},
    {FindSource::Label1 + 10, "label11"},
    {FindSource::Label1 + 11, "label12"},
    {FindSource::Label1 + 12, "label13"},
    {FindSource::Label1 + 13, "label14"},
    {FindSource::Label1 + 14, "label15"},
    {FindSource::FoundItems, "foundItems"},
};

// The blank in "disk image" belongs to the name. Number 16 has no entry and gives a null name.
// Values of label conditions pass through this table too once they have been read, so the numbers
// matter beyond kinds of files.
constexpr Name fileKindNames[] = {
    {FindFileKind::Folder, "folder"},
    {FindFileKind::Media, "media"},
    {FindFileKind::Song, "song"},
    {FindFileKind::Photo, "photo"},
    {FindFileKind::Raw, "raw"},
    {FindFileKind::Movie, "movie"},
    {FindFileKind::Document, "document"},
    {FindFileKind::Text, "text"},
    {FindFileKind::Font, "font"},
    {FindFileKind::AudioTrack, "audioTrack"},
    {FindFileKind::Archive, "archive"},
    {FindFileKind::Zip, "ZIP"},
    {FindFileKind::DiskImage, "disk image"},
    {FindFileKind::Application, "application"},
    {FindFileKind::Alias, "alias"},
    {FindFileKind::Email, "Email"},
    {FindFileKind::Invisible, "invisible"},
};

// These numbers start at 234, so the 0 for an unknown name matches no class. readValue uses this
// to reject the condition.
constexpr Name valueClasses[] = {
    {FindValue::String, "string"},
    {FindValue::Date, "date"},
    {FindValue::Number, "number"},
    {FindValue::Rational, "rational"},
    {FindValue::Coordinate, "coordinate"},
    {FindValue::KindList, "kindlist"},
    {FindValue::LabelList, "labellist"},
};

// Unlike in the other tables, the order matters here, because anyTextNames takes the entries from
// the front.
constexpr Name textNames[] = {
    {FindText::Contains, "contains"},
    {FindText::BeginsWith, "beginsWith"},
    {FindText::EndsWith, "endsWith"},
    {FindText::Is, "is"},
    {FindText::IsNot, "isnot"},
    {FindText::DoesntContain, "doesntContain"},
    {FindText::Regex, "regex"},
    // Only for comments.
    {FindText::HasComment, "hasComment"},
    {FindText::HasNoComment, "hasNoComment"},
};
// The first seven end with "regex". A new comparison that all text kinds share must go before
// "hasComment", and the 7 must grow with it. For AnyText and Name, "hasComment" is not found and
// reads as 0, which is Contains.
constexpr Names anyTextNames = Names(textNames).first<7>();

// The spelling differs between tables: "isnt" here, "isnot" for texts and "isNot" for dates.
// Ignoring case makes the last two equal, but "isnt" matches neither.
constexpr Name choiceNames[] = {{FindChoice::Is, "is"}, {FindChoice::IsNot, "isnt"}};

// The first two entries equal those of choiceNames. The table is separate so that "less" and
// "more" are unknown to Kind and Label.
constexpr Name ratingNames[] = {
    {FindRating::Is, "is"},
    {FindRating::IsNot, "isnt"},
    {FindRating::Less, "less"},
    {FindRating::More, "more"},
};

// Number 4 is unused, so "hasTags" is 5 and the last entry is 10.
constexpr Name tagNames[] = {
    {FindTags::OneIs, "oneTagIs"},
    {FindTags::OneContains, "oneTagContains"},
    {FindTags::NoneIs, "noTagIs"},
    {FindTags::NoneContains, "noTagContains"},
    {FindTags::HasTags, "hasTags"},
    {FindTags::HasNoTags, "hasNoTags"},
    {FindTags::HasFinderTags, "hasFinderTags"},
    {FindTags::HasNoFinderTags, "hasNoFinderTags"},
    {FindTags::HasKeywords, "hasXMPKeywords"},
    {FindTags::HasNoKeywords, "hasNoXMPKeywords"},
};

// The numbers match those for tags up to 6, but the names don't. "noTagIs" is 2 for tags, yet in a
// People condition it isn't found and reads as 0, which is OneIs.
constexpr Name peopleNames[] = {
    {FindPeople::OneIs, "onePeopleIs"},
    {FindPeople::OneContains, "onePeopleContains"},
    {FindPeople::NoneIs, "noPeopleIs"},
    {FindPeople::NoneContains, "noPeopleContains"},
    {FindPeople::HasPeople, "hasPeople"},
    {FindPeople::HasNoPeople, "hasNoPeople"},
};

// "beginsWith" is 8 here but 1 in textNames, which shows why a name can't be read without its
// kind.
constexpr Name annotationNames[] = {
    {FindAnnotation::AnyContains, "anyContains"},
    {FindAnnotation::AnyIs, "anyIs"},
    {FindAnnotation::HasAnnotations, "hasAnnotations"},
    {FindAnnotation::OneContains, "oneContains"},
    {FindAnnotation::OneDoesntContain, "oneDoesntContain"},
    {FindAnnotation::OneIs, "oneIs"},
    {FindAnnotation::OneIsNot, "oneIsNOT"},
    {FindAnnotation::IsEmpty, "isEmpty"},
    {FindAnnotation::NotEmpty, "notEmpty"},
    {FindAnnotation::BeginsWith, "beginsWith"},
    {FindAnnotation::EndsWith, "endsWith"},
};

// Duration and Size share the numbers of FindAmount but not the names: 1 is "shorterDuration" here
// and "sizeLess" in the next table.
constexpr Name durationNames[] = {
    {FindAmount::Same, "sameDuration"},
    {FindAmount::Less, "shorterDuration"},
    {FindAmount::More, "longerDuration"},
};

constexpr Name sizeNames[] = {
    {FindAmount::Same, "sameSize"},
    {FindAmount::Less, "sizeLess"},
    {FindAmount::More, "sizeMore"},
};

// Number 3 is unused, so "hasContent" is 4.
constexpr Name contentNames[] = {
    {FindContent::Contains, "contentContains"},
    {FindContent::DoesntContain, "contentDoesntContain"},
    {FindContent::Regex, "contentRegex"},
    {FindContent::HasContent, "hasContent"},
};

// This serves both the creation and the modification date. Dates in EXIF and IPTC conditions have
// numbers and names of their own, so "isBefore" is unknown there.
constexpr Name dateNames[] = {
    {FindDate::Is, "is"},
    {FindDate::IsNot, "isNot"},
    {FindDate::IsBefore, "isBefore"},
    {FindDate::IsAfter, "isAfter"},
    {FindDate::AnyYear, "anyYear"},
    {FindDate::InYear, "isInYear"},
    {FindDate::InMonth, "isInMonth"},
    {FindDate::InMonthAndYear, "isInMonthAnyYear"},
    {FindDate::InRecentDays, "fdIsInRecentDays"},
    {FindDate::OnWeekday, "fdCreatedOnWeekday"},
    {FindDate::TimeBefore, "fdTimeBefore"},
    {FindDate::TimeAfter, "fdTimeAfter"},
};

// Names are compared whole and without trimming, so "pathRegex" without its blank would not be
// found and would read as 0, which is Contains. "doesntContain" is 1 here but 5 in textNames.
constexpr Name pathNames[] = {
    {FindPath::Contains, "contains"},
    {FindPath::DoesntContain, "doesntContain"},
    {FindPath::FolderIs, "fPathOneFolderNameIs"},
    {FindPath::FolderEndsWith, "fPathOneFolderNameEndsWith"},
    {FindPath::FolderBeginsWith, "fPathOneFolderNameBeginsWith"},
    {FindPath::Regex, " pathRegex"}, // the space is part of the name
    {FindPath::DepthIs, "fldDepthIs"},
    {FindPath::DepthIsLess, "fldDepthIsLess"},
    {FindPath::DepthIsMore, "fldDepthIsMore"},
};

// For this kind the comparison selects the field to look in, not a way of comparing.
constexpr Name taggerNames[] = {
    {FindTagger::Description, "VeriDescContain"},
    {FindTagger::Tags, "VeriTagsContain"},
    {FindTagger::Transcription, "VeriTranscrContain"},
    {FindTagger::Speakers, "VeriSpeakContain"},
};

// For height and width the numbers run from more to less to exact, so "photoHeightMore" is 5 and
// "photoHeightIs" is 7. The table lists them the other way round, which makes no difference to the
// lookup.
constexpr Name photoNames[] = {
    {FindPhoto::IsLandscape, "photoIsLandscape"},
    {FindPhoto::IsPortrait, "photoIsPortrait"},
    {FindPhoto::IsSquare, "photoIsSquare"},
    {FindPhoto::IsPanorama, "photoIsPanorama"},
    {FindPhoto::HeightIs, "photoHeightIs"},
    {FindPhoto::HeightLess, "photoHeightLess"},
    {FindPhoto::HeightMore, "photoHeightMore"},
    {FindPhoto::WidthIs, "photoWidthIs"},
    {FindPhoto::WidthLess, "photoWidthLess"},
    {FindPhoto::WidthMore, "photoWidthMore"},
    {FindPhoto::BlackAndWhite, "photoBlackAndWhite"},
    {FindPhoto::Bits8, "photo8Bit"},
    {FindPhoto::Bits16, "photo16Bit"},
    {FindPhoto::Bits24, "photo24Bit"},
    {FindPhoto::HasPreview, "photoHasPreview"},
    {FindPhoto::HasNoPreview, "photoHasNoPreview"},
};

// From "resolutionSmall" on, a name gives just the size, and the condition's number says how to
// compare. At least full HD is therefore "resolutionFullHD", code 14, with the number 1.
constexpr Name resolutionNames[] = {
    {FindResolution::Megapixels2, "resolution2mp"},
    {FindResolution::Megapixels4, "resolution4mp"},
    {FindResolution::Megapixels6, "resolution6mp"},
    {FindResolution::Megapixels8, "resolution8mp"},
    {FindResolution::Megapixels10, "resolution10mp"},
    {FindResolution::Megapixels12, "resolution12mp"},
    {FindResolution::Megapixels15, "resolution15mp"},
    {FindResolution::Megapixels20, "resolution20mp"},
    {FindResolution::Megapixels32, "resolution32mp"},
    {FindResolution::Small, "resolutionSmall"},
    {FindResolution::Medium, "resolutionMedium"},
    {FindResolution::Large, "resolutionLarge"},
    {FindResolution::Hd, "resolutionHD"},
    {FindResolution::FullHd, "resolutionFullHD"},
    {FindResolution::Uhd4K, "resolutionUHD4K"},
    {FindResolution::Uhd8K, "resolution8K"},
};

// Less and more are not in the same order everywhere: for frames per second less is 5 and more is
// 6, but for bit rates more is 11 and less is 12. Don't derive one group from the other.
constexpr Name videoNames[] = {
    {FindVideo::CodecIs, "videoCodecIs"},
    {FindVideo::CodecIsNot, "videoCodecIsNot"},
    {FindVideo::AspectRatioIs, "videoAspectRatioIs"},
    {FindVideo::BitRateIs, "videoBitrateIs"},
    {FindVideo::BitRateMore, "videoBitrateIsMore"},
    {FindVideo::BitRateLess, "videoBitrateIsLess"},
    {FindVideo::HasSubtitles, "videoHasSubtitles"},
    {FindVideo::HasNoAudio, "videoHasNoAudio"},
    {FindVideo::HasOneAudio, "videoHasOneAudio"},
    {FindVideo::HasMultipleAudio, "videoHasMultipleAudio"},
    {FindVideo::HasAudio51, "videoHas51"},
    {FindVideo::HasAudio71, "videoHas71"},
    {FindVideo::AudioCodecIs, "videoOneAudioCodecIs"},
    {FindVideo::FramesPerSecondIs, "videoFPSIs"},
    {FindVideo::FramesPerSecondIsNot, "videoFPSIsNot"},
    {FindVideo::FramesPerSecondLess, "videoFPSIsLessThan"},
    {FindVideo::FramesPerSecondMore, "videoFPSIsMoreThan"},
    {FindVideo::HasCaptureRate, "fHasCaptureFPS"},
    {FindVideo::HasTimeCode, "fVideoHasTimecode"},
};

// "photoHasNoXMP" belongs to this kind in spite of its prefix. In a Photo condition it would not
// be found and would read as 0, which is IsLandscape.
constexpr Name iptcNames[] = {
    {FindIptc::AnyContains, "anyIptcContains"},
    {FindIptc::Caption, "iptcCaptionContains"},
    {FindIptc::CaptionWriter, "iptcCaptionWriterContains"},
    {FindIptc::Headline, "iptcHeadlineContains"},
    {FindIptc::ObjectName, "iptcObjectNameContains"},
    {FindIptc::Keyword, "iptcKeywordContains"},
    {FindIptc::Category, "iptcCategoryContains"},
    {FindIptc::Author, "iptcAuthorContains"},
    {FindIptc::AuthorTitle, "iptcAuthorTitleContains"},
    {FindIptc::Credit, "iptcCreditContains"},
    {FindIptc::Source, "iptcSourceContains"},
    {FindIptc::UsageTerms, "iptcUsageTermsContains"},
    {FindIptc::Instructions, "iptcInstructionsContains"},
    {FindIptc::DateIs, "iptcDateIs"},
    {FindIptc::DateIsAnyYear, "iptcHiddenDateIsAnyYear"},
    {FindIptc::DateAfter, "iptcDateIsAfter"},
    {FindIptc::DateBefore, "iptcDateIsBefore"},
    {FindIptc::Location, "iptcLocationContains"},
    {FindIptc::City, "iptcCityContains"},
    {FindIptc::State, "iptcStateContains"},
    {FindIptc::Country, "iptcCountryContains"},
    {FindIptc::Reference, "iptcReferenceContains"},
    {FindIptc::Copyright, "iptcCopyrightContains"},
    {FindIptc::PriorityIs, "iptcPriorityIs"},
    {FindIptc::HasIptc, "iptcHasIPTC"},
    {FindIptc::HasNoXmp, "photoHasNoXMP"},
    {FindIptc::AltText, "iptcAltTextContains"},
    {FindIptc::ExtendedDescription, "iptcExtDescrContains"},
};

// The codes 31 to 36, for exposure and f-stop, are also tested as ranges when a ratio is prepared
// for an editor. A new comparison must not be put between them.
constexpr Name exifNames[] = {
    {FindExif::AnyContains, "anyExifContains"},
    {FindExif::Maker, "exifMakerContains"},
    {FindExif::Camera, "exifCameraContains"},
    {FindExif::LensName, "exifLensNameContains"},
    {FindExif::Software, "exifSoftwareContains"},
    {FindExif::UserComment, "exifUserCommentContains"},
    {FindExif::UniqueId, "exifUniqueIDContains"},
    {FindExif::Flash, "exifFlash"},
    {FindExif::Iso, "exifISO"},
    {FindExif::IsoLower, "exifISOlower"},
    {FindExif::IsoHigher, "exifISOhigher"},
    {FindExif::CreatedIs, "exifCreatedIs"},
    {FindExif::CreatedBefore, "exifCreatedBefore"},
    {FindExif::CreatedAfter, "exifCreatedAfter"},
    {FindExif::CreatedInYear, "exifCreatedInYear"},
    {FindExif::CreatedInMonth, "exifCreatedInMonth"},
    {FindExif::CreatedAnyYear, "exifCreatedIsAnyYear"},
    {FindExif::CreatedInWinter, "exifCreatedIsWinter"},
    {FindExif::CreatedInSpring, "exifCreatedIsSpring"},
    {FindExif::CreatedInSummer, "exifCreatedIsSummer"},
    {FindExif::CreatedInAutumn, "exifCreatedIsAutumn"},
    {FindExif::HasNoDate, "exifHasNoDateCreated"},
    {FindExif::CreatedOnThisDay, "exifDateOnThisDay"},
    {FindExif::CreatedInRecentDays, "exifCreateInRecent"},
    {FindExif::CreatedOnWeekday, "exifCreatedOnWeekday"},
    {FindExif::CreatedTimeBefore, "exifCreatedTimeBefore"},
    {FindExif::CreatedTimeAfter, "exifCreatedTimeAfter"},
    {FindExif::ExposureIs, "exifExposureIs"},
    {FindExif::ExposureLess, "exifExposureLessThan"},
    {FindExif::ExposureMore, "exifExposureMoreThan"},
    {FindExif::FStopIs, "exifFStopIs"},
    {FindExif::FStopLess, "exifFStopLessThan"},
    {FindExif::FStopMore, "exifFStopMoreThan"},
    {FindExif::FocalLengthIs, "exifFocalLenIs"},
    {FindExif::FocalLengthLess, "exifFocalLenLessThan"},
    {FindExif::FocalLengthMore, "exifFocalLenMoreThan"},
    {FindExif::HasExif, "exifHasEXIF"},
    {FindExif::HasPosition, "exifHasGPS"},
    {FindExif::NearPosition, "exifHiddenNearGPS"},
    {FindExif::HasNoPosition, "exifHasNoGPS"},
};

// Many of these names are shifted by one comparison. Stored searches use them, so names and numbers must stay
// as they are.
constexpr Name mp3Names[] = {
    {FindMp3::Title, "title"},
    {FindMp3::Artist, "artist"},
    {FindMp3::Album, "album"},
    {FindMp3::Comment, "comment"},
    {FindMp3::CreatedBy, "createdBy"},
    {FindMp3::Genre, "genre"},
    {FindMp3::Composer, "composer"},
    {FindMp3::Lyrics, "lyrics"},
    {FindMp3::BitRateIs, "bitrateIs"},
    {FindMp3::BitRateAtMost, "bitrateLess"},
    {FindMp3::BitRateAtLeast, "bitrateMoreyear"},
    {FindMp3::YearIs, "yearBefore"},
    {FindMp3::YearBefore, "yearAfter"},
    {FindMp3::YearAfter, "isrc"},
    {FindMp3::IsrcIs, "sampleRateIs"},
    {FindMp3::SampleRateIs, "sampleRateLess"},
    {FindMp3::SampleRateAtMost, "sampleRateMore"},
    {FindMp3::SampleRateAtLeast, "sampleSizeIs"},
    {FindMp3::SampleSizeIs, "sampleSizeLess"},
    {FindMp3::SampleSizeAtMost, "sampleSizeMore"},
    {FindMp3::SampleSizeAtLeast, "isMono"},
    {FindMp3::IsMono, "isStereo"},
    {FindMp3::IsStereo, "hasISRC"},
    {FindMp3::HasIsrc, " "},
};

// The result is a view of a constant table, so it stays valid and nothing is copied.
Names comparisonsOf(quint16 kind)
{
    switch (kind) {
    case FindKind::AnyText:
    case FindKind::Name:
        // These two kinds get the short view, while Comment below gets the whole table.
        return anyTextNames;
    case FindKind::Kind:
    case FindKind::Label:
        return choiceNames;
    case FindKind::Rating:
        return ratingNames;
    case FindKind::Tags:
        return tagNames;
    case FindKind::People:
        return peopleNames;
    case FindKind::Annotations:
        return annotationNames;
    case FindKind::Duration:
        return durationNames;
    case FindKind::Mp3Info:
        return mp3Names;
    case FindKind::Photo:
        return photoNames;
    case FindKind::Iptc:
        return iptcNames;
    case FindKind::Exif:
        return exifNames;
    case FindKind::Video:
        return videoNames;
    case FindKind::Resolution:
        return resolutionNames;
    case FindKind::Comment:
        return textNames;
    case FindKind::Content:
        return contentNames;
    case FindKind::Size:
        return sizeNames;
    case FindKind::CreationDate:
    case FindKind::ModificationDate:
        return dateNames;
    case FindKind::Path:
        return pathNames;
    case FindKind::VeridaneTagger:
        return taggerNames;
    // Kinds without a table, such as Checksum, get an empty one. Every number then has a null
    // name, and every name reads as 0.
    default:
        return {};
    }
}

QString nameOf(int code, Names names)
{
    const auto found =
        std::find_if(names.begin(), names.end(), [=](const Name &n) { return n.code == code; });
    // Null means that there is no such entry. It differs from a name that is just a blank, which
    // mp3Names contains.
    return found == names.end() ? QString() : QString::fromLatin1(found->name);
}

int codeOf(const QString &name, Names names)
{
    // Because case is ignored, "zip" finds "ZIP", and two names in one table must differ in more
    // than case.
    const auto found = std::find_if(names.begin(), names.end(),
        [&](const Name &n) { return name.compare(QLatin1String(n.name), Qt::CaseInsensitive) == 0; });
    // The caller can't tell an unknown name from the entry with code 0. A null name, as for a
    // missing tag, matches no entry and gives 0 as well.
    return found == names.end() ? 0 : found->code;
}
}

QString findQueryGetStringFromKind(quint16 kind)
{
    return nameOf(kind, kinds);
}

quint16 findQueryGetKindFromString(const QString &name)
{
    // An unknown kind becomes AnyText, and the comparison is then looked up among the names for
    // texts.
    return quint16(codeOf(name, kinds));
}

QString findQueryGetStringFromComparison(quint16 kind, quint16 comparison)
{
    // The comparison 2 is "less" for Rating but "sizeMore" for Size.
    return nameOf(comparison, comparisonsOf(kind));
}

quint16 findQueryGetComparisonFromString(quint16 kind, const QString &name)
{
    // Pass the kind from the same condition. "isnt" is 1 for Rating, but for AnyText it isn't
    // found and becomes 0, which is Contains.
    return quint16(codeOf(name, comparisonsOf(kind)));
}

QString findQueryGetSourceSeletionAsString(qint16 source)
{
    // 5 gives "label1". 3 is not a source and gives a null string.
    return nameOf(source, sources);
}

qint16 findQueryGetSelectionFromString(const QString &name)
{
    // An unknown source becomes All. A list of catalogs stored with it is then refused, because
    // the source is not CurrentSelection.
    return qint16(codeOf(name, sources));
}

QString findQueryGetStringFromFindKind(qint16 fileKind)
{
    return nameOf(fileKind, fileKindNames);
}

qint16 findQueryGetFindKindFromString(const QString &name)
{
    // An unknown name gives 0, the number of "folder".
    return qint16(codeOf(name, fileKindNames));
}

QString findQueryGetStringFromValueClass(quint16 valueClass)
{
    return nameOf(valueClass, valueClasses);
}

quint16 findQueryGetValueClassFromString(const QString &name)
{
    // No class has the number 0, so here an unknown name can be recognized.
    return quint16(codeOf(name, valueClasses));
}
