#pragma once

#include <QtGlobal>

// The numbers that describe a search. Stored searches use names instead, which are in findvocabulary.h.

// What a condition compares.
namespace FindKind {
enum : quint16 {
    AnyText = 0,
    Kind = 1, // the kind of file (FindFileKind)
    Name = 2,
    Rating = 3,
    Tags = 4, // the file manager's tags, and keywords
    People = 5,
    Annotations = 6,
    Duration = 8,
    Mp3Info = 9,
    Photo = 10,
    Iptc = 11,
    Exif = 12,
    Video = 13,
    Resolution = 14,
    Comment = 16,
    Content = 17,
    Size = 18,
    CreationDate = 19,
    ModificationDate = 20,
    Path = 21,
    VeridaneTagger = 22,
    Label = 24,
    Checksum = 25, // has no name, so it can't be stored
    Last = Checksum,
};
}

// Where to search.
namespace FindSource {
enum : qint16 {
    All = 0,
    CurrentSelection = 1, // or the catalogs that the search lists
    CatalogMetadata = 2, // finds catalogs, not their contents
    NoLabel = 4,
    Label1 = 5, // includes catalogs in a folder with this label
    FoundItems = 20, // no catalog has this label, so nothing is searched
};
}

namespace FindFileKind {
enum : qint16 {
    Folder = 0,
    Media,
    Song,
    Photo,
    Raw,
    Movie,
    Document,
    Text,
    Font,
    AudioTrack,
    Archive,
    Zip,
    DiskImage,
    Application,
    Alias,
    Email,
    Invisible = 17,
};
}

namespace FindValue {
enum : quint16 {
    String = 234,
    Date = 235,
    Number = 236,
    Rational = 237,
    Coordinate = 238,
    KindList = 239,
    LabelList = 240, // read like KindList
};
}

// How a condition compares. Each kind has its own numbers.

// For AnyText, Name and Comment. HasComment and HasNoComment are only for Comment.
namespace FindText {
enum : quint16 {
    Contains = 0,
    BeginsWith,
    EndsWith,
    Is,
    IsNot,
    DoesntContain,
    Regex,
    HasComment = 8,
    HasNoComment = 9,
};
}

// For Kind and Label.
namespace FindChoice {
enum : quint16 { Is = 0, IsNot };
}

// For Duration and Size.
namespace FindAmount {
enum : quint16 { Same = 0, Less, More };
}

namespace FindRating {
enum : quint16 { Is = 0, IsNot, Less, More };
}

namespace FindTags {
enum : quint16 {
    OneIs = 0,
    OneContains,
    NoneIs,
    NoneContains,
    HasTags = 5,
    HasNoTags,
    HasFinderTags,
    HasNoFinderTags,
    HasKeywords,
    HasNoKeywords,
};
}

namespace FindPeople {
enum : quint16 { OneIs = 0, OneContains, NoneIs, NoneContains, HasPeople = 5, HasNoPeople };
}

// From OneContains on, the first text is the name of an annotation field.
namespace FindAnnotation {
enum : quint16 {
    AnyContains = 0,
    AnyIs,
    HasAnnotations,
    OneContains = 4,
    OneDoesntContain, // without a second text: no annotation contains the first
    OneIs,
    OneIsNot,
    BeginsWith,
    EndsWith,
    IsEmpty = 11,
    NotEmpty,
};
}

namespace FindContent {
enum : quint16 { Contains = 0, DoesntContain, Regex, HasContent = 4 };
}

// For CreationDate and ModificationDate.
namespace FindDate {
enum : quint16 {
    Is = 0,
    IsNot,
    IsBefore,
    IsAfter,
    AnyYear, // on the same day of any year
    InYear,
    InMonth, // in any year
    InMonthAndYear,
    InRecentDays,
    OnWeekday, // 0 = Sunday
    TimeBefore = 11, // minutes since midnight
    TimeAfter,
};
}

namespace FindPath {
enum : quint16 {
    Contains = 0,
    DoesntContain,
    FolderIs,
    FolderBeginsWith,
    FolderEndsWith,
    Regex,
    DepthIs = 7,
    DepthIsLess,
    DepthIsMore,
};
}

namespace FindTagger {
enum : quint16 { Description = 0, Tags, Transcription, Speakers };
}

namespace FindPhoto {
enum : quint16 {
    IsLandscape = 0,
    IsPortrait,
    IsSquare,
    IsPanorama,
    HeightMore = 5,
    HeightLess,
    HeightIs,
    WidthMore = 9,
    WidthLess,
    WidthIs,
    BlackAndWhite = 13,
    Bits8,
    Bits16,
    Bits24,
    HasPreview = 18,
    HasNoPreview,
};
}

// Beginning with Small, the condition's number says how to compare: 0 exactly, 1 at least, 2 at most.
namespace FindResolution {
enum : quint16 {
    Megapixels2 = 0,
    Megapixels4,
    Megapixels6,
    Megapixels8,
    Megapixels10,
    Megapixels12,
    Megapixels15,
    Megapixels20,
    Megapixels32,
    Small = 10,
    Medium,
    Large,
    Hd,
    FullHd,
    Uhd4K,
    Uhd8K,
};
}

namespace FindVideo {
enum : quint16 {
    CodecIs = 0,
    CodecIsNot,
    FramesPerSecondIs = 3,
    FramesPerSecondIsNot,
    FramesPerSecondLess,
    FramesPerSecondMore,
    HasSubtitles = 8,
    BitRateIs = 10,
    BitRateMore,
    BitRateLess,
    HasNoAudio = 14,
    HasOneAudio,
    HasMultipleAudio,
    HasAudio51,
    HasAudio71,
    AudioCodecIs,
    HasTimeCode,
    HasCaptureRate = 22,
    AspectRatioIs,
};
}

namespace FindIptc {
enum : quint16 {
    AnyContains = 0,
    Caption,
    CaptionWriter,
    Headline,
    ObjectName,
    Keyword = 6,
    Category,
    Author = 9,
    AuthorTitle,
    Credit,
    Source,
    UsageTerms,
    AltText = 15,
    ExtendedDescription,
    Instructions = 18,
    DateIs,
    DateBefore,
    DateAfter,
    Location,
    City,
    State,
    Country,
    Reference = 27,
    Copyright,
    PriorityIs,
    HasIptc = 31,
    HasNoXmp,
    DateIsAnyYear,
    // These have no names, so they can't be stored.
    ContactAddress,
    ContactCity,
    ContactState,
    ContactPostalCode,
    ContactCountry,
    ContactPhone,
    ContactEmail,
    ContactWebsite,
};
}

namespace FindExif {
enum : quint16 {
    AnyContains = 0,
    Maker = 2,
    Camera,
    LensName,
    Software,
    UserComment,
    UniqueId,
    Flash = 9,
    Iso,
    IsoLower,
    IsoHigher,
    CreatedIs = 14,
    CreatedBefore,
    CreatedAfter,
    CreatedInYear,
    CreatedInMonth,
    CreatedAnyYear,
    CreatedInWinter,
    CreatedInSpring,
    CreatedInSummer,
    CreatedInAutumn,
    CreatedOnThisDay, // on today's day of any year
    HasNoDate,
    CreatedInRecentDays,
    CreatedOnWeekday,
    CreatedTimeBefore,
    CreatedTimeAfter,
    ExposureIs = 31,
    ExposureLess,
    ExposureMore,
    FStopIs,
    FStopLess,
    FStopMore,
    FocalLengthIs,
    FocalLengthLess,
    FocalLengthMore,
    HasExif = 41,
    HasPosition,
    HasNoPosition,
    NearPosition, // latitude and longitude in radians
    // These have no names, so they can't be stored.
    InArea,
    CreatedAtMinute,
};
}

namespace FindMp3 {
enum : quint16 {
    Title = 0,
    Artist,
    Album,
    Comment,
    CreatedBy,
    Genre,
    Composer,
    Lyrics,
    IsMono = 9,
    IsStereo,
    BitRateIs = 12,
    BitRateAtMost,
    BitRateAtLeast,
    SampleRateIs = 16,
    SampleRateAtMost,
    SampleRateAtLeast,
    SampleSizeIs = 20,
    SampleSizeAtMost,
    SampleSizeAtLeast,
    YearIs = 24,
    YearBefore,
    YearAfter,
    IsrcIs = 28,
    HasIsrc,
};
}
