/*
 * Gives access to the properties of an item by name, as text, number or variant. A constant table
 * links each name to a kind, a code and up to two plain functions, one for text and one for
 * numbers. ItemGetter::named() finds a row, and text(), number() and value() call its functions
 * with the row's code. Where a row has no text function, text() formats the number according to
 * the kind. An empty optional stands for a missing value throughout, so that a real zero can be
 * told from none.
 */
#include "catalog/items/itemgetters.h"

#include "catalog/media/mediatexts.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "core/base/userlocale.h"
#include "core/text/strings.h"
#include "core/text/textformats.h"
#include "core/values/conversions.h"

#include <QHash>

namespace {

using Item = const VextalItem &;
using Number = std::optional<double>;

// Functions that return texts. `code` selects one value of a family.

template <auto getter>
QString own(Item item, int)
{
    // The getter is a template argument, so each use becomes a function of its own with the
    // signature that the table needs. The code is ignored.
    return (item.*getter)();
}

// A function that accepts only the codes of one family.
template <typename Code>
struct Family {
    // Code appears in no member. It exists so that the compiler can match the family with the code
    // given in a row; the function itself takes a plain int.
    QString (*text)(Item, int);
};

// The parameter spells out the getter's full type, and this picks the right one of several
// overloads by the type of its code.
template <typename Code, QString (VextalItem::*getter)(Code) const>
QString member(Item item, int code)
{
    // Turns the int of the row back into the family's own type. That is sound as long as the row
    // was built with a code of this family.
    return (item.*getter)(Code(code));
}
template <typename Code, QString (VextalItem::*getter)(Code) const>
constexpr Family<Code> family = {member<Code, getter>};
constexpr auto ofType = family<StringType::Code, &VextalItem::stringForType>;
constexpr auto id3 = family<Id3Text::Code, &VextalItem::ID3Tag>;
constexpr auto iptc = family<IptcText::Code, &VextalItem::iptcStringForType>;
// This family and the next name the same method, exifTag. Their code types select different
// overloads.
constexpr auto exif = family<ExifText::Code, &VextalItem::exifTag>;
constexpr auto besideExif = family<ExifTag::Code, &VextalItem::exifTag>;
constexpr auto detail = family<ItemDetail::Code, &VextalItem::detailString>;

template <auto getter>
QString withCommas(Item item, int)
{
    // An empty list gives an empty text.
    return (item.*getter)().join(", ");
}

template <auto getter>
QString dateText(Item item, int)
{
    const QDateTime date = (item.*getter)();
    // An invalid date gives a null text instead of a formatted one.
    return date.isValid() ? PMRStringMakeCFDateTimeString(date, true, true) : QString();
}

QString field(Item item, int code)
{
    // Stored fields are UTF-8 bytes and become a string here.
    return PMRStringFromUTF8(item.storedField(ItemField::Code(code)));
}

template <typename Code, QString (*text)(Code, const tmMediaInfo &)>
QString media(Item item, int code)
{
    // Items without media information give a null text, so the text functions get a record in
    // every case.
    const std::optional<tmMediaInfo> info = item.copyMediaInfoRecord();
    return info ? text(Code(code), *info) : QString();
}
constexpr Family<AudioText::Code> ofAudio = {media<AudioText::Code, miGetAudioString>};
constexpr Family<VideoText::Code> ofVideo = {media<VideoText::Code, miGetVideoString>};

// The media information of an MP3 always says two channels, but its tags have the real number.
QString channels(Item item, int)
{
    const std::optional<tmMediaInfo> info = item.copyMediaInfoRecord();
    const auto tags = mp3CompressedTags::decodeNumbers(item.getID3DataPtr());
    // The tags are believed only for an MP3 that they call mono. Any other channel mode, or tags
    // that can't be decoded, falls through to the media information.
    if (info && info->tmmiType == MediaType::Mp3 && tags && tags->channelMode == mp3CompressedTags::Mono)
        return "1";
    return info ? miGetAudioString(AudioText::Channels, *info) : QString();
}

QString audioTracks(Item item, int inOneLine)
{
    // The code serves as a switch here: false in a row becomes 0 and puts each track on its own
    // line, true becomes 1 and joins them with commas.
    return item.copyVideoChannelData(inOneLine ? ", " : "\n");
}

QString realPath(Item item, int)
{
    return item.realFinderPath();
}

QString durationText(Item item, int)
{
    const quint64 seconds = item.mediaDuration();
    // A duration of 0 counts as unknown and gives no text, in line with the number of the same
    // row, which goes through unlessZero.
    return seconds ? PMRStringMakeDurationString(quint32(seconds)) : QString();
}

QString bitRateText(Item item, int tag)
{
    // The tag comes from the row, so a row that also has detailNumber as its number reads the same
    // detail for both.
    const quint64 rate = item.details().number(tag);
    return rate ? PMRStringMakeGroupedNumberString(rate) + " kb/s" : QString();
}

// Functions that return numbers.

template <auto getter>
Number numberOf(Item item, int)
{
    // Whatever the getter returns becomes a double: a bool turns into 0 or 1, and whole numbers
    // stay exact up to 2 to the power of 53, which is enough for sizes in bytes.
    return (item.*getter)();
}

// Wraps another number function for properties where 0 means that nothing is known. It passes the
// code on, so it also works for functions that need one.
template <auto source>
Number unlessZero(Item item, int code)
{
    const Number value = source(item, code);
    // 0 becomes empty and 25 stays 25. An empty value doesn't equal 0, so it is returned as it is,
    // still empty.
    return value == 0 ? std::nullopt : value;
}
// Short form for the common case of a getter without a code whose 0 means unknown.
template <auto getter>
constexpr auto known = unlessZero<numberOf<getter>>;

template <auto getter>
Number seconds(Item item, int)
{
    const QDateTime date = (item.*getter)();
    // Counted from the start of 1970 in UTC, and negative before that. Validity decides whether
    // there is a value, not zero, because 0 is a real moment. Fractions of a second are lost.
    return date.isValid() ? Number(date.toSecsSinceEpoch()) : std::nullopt;
}

Number detailNumber(Item item, int tag)
{
    // The rows wrap this in unlessZero, as they do with detailDecimal, so a detail of 0 reads as
    // missing.
    return item.details().number(tag);
}

Number detailDecimal(Item item, int tag)
{
    return item.details().decimal(tag);
}

Number stars(Item item, int)
{
    // Folders have no stars at all, whereas a file without a rating still gives its number. The
    // plain rating rows make no such difference.
    return item.itemIsFolder() ? std::nullopt : Number(item.rating());
}

Number mediaType(Item item, int)
{
    // Without media information this takes the type of a default record. The row then drops a type
    // of 0.
    return item.copyMediaInfoRecord().value_or(tmMediaInfo()).tmmiType;
}

Number focalLength(Item item, int)
{
    // The data is read only after the item has said that it has EXIF.
    return item.hasEXIF() ? Number(exifGetFocalLength(item.getEXIFDataPtr())) : std::nullopt;
}

Number exposureSeconds(Item item, int)
{
    const auto record = exifDataRecord::decodeNumbers(item.getEXIFDataPtr());
    // Needs both a decodable record and an exposure time that isn't zero. A time of 1/250 second
    // gives about 0.004.
    return record && record->exifExposureTime ? Number(convRationalToFloat(record->exifExposureTime))
                                              : std::nullopt;
}

// The part is a member pointer, so one function serves latitude, longitude, altitude and
// direction.
template <double ExifPosition::*part>
Number position(Item item, int)
{
    const std::optional<ExifPosition> geotag = item.geotag();
    // Not passed through unlessZero, since latitude 0 is the equator and a valid place. The value
    // is missing only if the item has no geotag.
    return geotag ? Number((*geotag).*part) : std::nullopt;
}

// Makes a text function from a number function, so that a row can show grouped digits and still
// sort by the number.
template <auto source>
QString grouped(Item item, int code)
{
    const Number value = source(item, code);
    // The cast to an unsigned type requires a source that isn't negative, such as a count.
    return value ? PMRStringMakeGroupedNumberString(quint64(*value)) : QString();
}

QDateTime dateOf(double seconds)
{
    // The reverse of seconds(). The date is in UTC, so it is the same moment but not expressed in
    // local time.
    return QDateTime::fromSecsSinceEpoch(qint64(seconds), Qt::UTC);
}

}

// Builds the rows at compile time. The overloads of row() let a line of the table name just what
// it needs, and all of them end in the first one.
struct ItemGetterTable {
    using Kind = ItemGetter::Kind;
    using TextSource = ItemGetter::TextSource;
    using NumberSource = ItemGetter::NumberSource;

    // The number comes before the text, as most rows of this form have no text function and leave
    // the formatting to the kind. The single code goes to both functions, so they must agree on
    // its meaning unless one of them ignores it.
    static constexpr ItemGetter row(
        const char *name, Kind kind, NumberSource number, TextSource text = nullptr, int code = 0)
    {
        ItemGetter getter;
        getter.m_name = name;
        getter.m_kind = kind;
        getter.m_code = code;
        getter.m_text = text;
        getter.m_number = number;
        return getter;
    }
    static constexpr ItemGetter row(const char *name, TextSource text, int code = 0)
    {
        // Such a row has no number function, so number() returns an empty value for it and value()
        // gives the text.
        return row(name, Kind::Text, nullptr, text, code);
    }
    // Code is deduced from the family and from the code, and the two must agree: a code of Id3Text
    // together with iptc doesn't compile. Rows that pass the text member of a family directly,
    // such as EXIFExposureTime, go without this check.
    template <typename Code>
    static constexpr ItemGetter row(const char *name, Family<Code> source, Code code)
    {
        return row(name, source.text, code);
    }

    static std::span<const ItemGetter> rows();
};

std::span<const ItemGetter> ItemGetterTable::rows()
{
    using V = VextalItem;
    // The table is static, so spans and pointers to its rows stay valid for the whole run. Several
    // names may share a getter, as itemPathInCatalog and PATHCol do, but a name must occur once,
    // since named() would find only the last of two equal ones. The kind decides what value()
    // returns, even if there is a text function: mediaDurationString shows a formatted duration
    // but has the seconds as its value. EXIFExposureTime is the opposite case, with a text as its
    // value and the seconds available through number().
    static constexpr ItemGetter table[] = {
        row("name", own<&V::name>),
        row("fileName", own<&V::fileName>),
        row("nameNoSuffix", own<&V::nameNoSuffix>),
        row("fileNameSuffix", own<&V::fileNameSuffix>),
        row("catalogName", own<&V::catalogName>),
        row("uniqueID", own<&V::uniqueID>),
        row("comment", ofType, StringType::Comment),
        row("filekind", ofType, StringType::Kind),
        row("mediaInfo", ofType, StringType::MediaInfo),
        row("label", ofType, StringType::Label),
        row("labelIndexNumber", Kind::Number, numberOf<&V::currentLabelIndex>),
        row("fileCheckMD5", ofType, StringType::Checksum),
        row("fileCheckBEXT", own<&V::fileCheckBEXT>),
        row("version", ofType, StringType::Version),
        row("objectInfo", ofType, StringType::ObjectInfo),
        row("contentExcerpt", own<&V::contentExcerpt>),
        row("contentString", own<&V::contentExcerpt>),
        row("similarity", Kind::Decimal, numberOf<&V::similarity>),

        row("fullItemPath", own<&V::fullItemPath>),
        row("itemPathInCatalog", own<&V::itemPathInCatalog>),
        row("PATHCol", own<&V::itemPathInCatalog>),
        row("POSIXPathIfOnline", own<&V::POSIXPathIfOnline>),
        row("realFinderPath", realPath),

        row("isCatItemFolder", Kind::Number, numberOf<&V::isFolder>),
        row("size", Kind::Size, numberOf<&V::size>),
        row("sizeInMB", own<&V::sizeInMB>),
        row("creationDate", Kind::Date, seconds<&V::creationDate>),
        row("modificationDate", Kind::Date, seconds<&V::modificationDate>),
        row("creationDateString", dateText<&V::creationDate>),
        row("modificationDateString", dateText<&V::modificationDate>),

        row("CATSerialNumber", ofType, StringType::SerialNumber),
        row("CATLocation", ofType, StringType::Location),
        row("CATExtra1", ofType, StringType::Extra1),
        row("CATExtra2", ofType, StringType::Extra2),
        row("CATExtra3", ofType, StringType::Extra3),
        row("CATExtra4", ofType, StringType::Extra4),
        row("CATExtra5", ofType, StringType::Extra5),
        row("CATNumFilesFolders", Kind::Number, numberOf<&V::CATNumFilesFoldersAsNumber>,
            grouped<numberOf<&V::CATNumFilesFoldersAsNumber>>),
        row("CATNumFilesFoldersAsNumber", Kind::Number, numberOf<&V::CATNumFilesFoldersAsNumber>),
        row("catNumberOfFiles", Kind::Number, numberOf<&V::catNumberOfFiles>),
        row("catNumberOfFolders", Kind::Number, numberOf<&V::catNumberOfFolders>),
        row("CATFreeSpace", Kind::Size, numberOf<&V::CATFreeSpace>),
        row("CATVolSize", Kind::Size, numberOf<&V::CATVolSize>),
        row("CATVolModDate", Kind::Date, seconds<&V::CATVolModDate>),
        row("CATLastUpdated", Kind::Date, seconds<&V::CATLastUpdated>),
        row("barcode", own<&V::barcode>),

        row("mediaInfoSortObject", Kind::Number, known<&V::mediaSortValue>, ofType.text,
            StringType::MediaInfo),
        row("mediaInfoType", Kind::Number, unlessZero<mediaType>),
        row("mediaWidth", Kind::Number, known<&V::mediaWidth>),
        row("mediaWidthString", Kind::Number, known<&V::mediaWidth>),
        row("mediaHeight", Kind::Number, known<&V::mediaHeight>),
        row("mediaHeightString", Kind::Number, known<&V::mediaHeight>),
        row("mediaDuration", Kind::Number, known<&V::mediaDuration>),
        row("mediaDurationString", Kind::Number, known<&V::mediaDuration>, durationText),
        row("mediaFPS", Kind::Decimal, known<&V::mediaFPS>),
        row("dimensions", own<&V::dimensions>),
        row("audioChannels", channels),
        row("audioBitrateString", ofAudio, AudioText::BitRate),
        row("audioSampleRate", ofAudio, AudioText::SampleRate),
        row("aspectRatioString", ofVideo, VideoText::AspectRatio),
        row("downloadURL", detail, ItemDetail::DownloadUrl),
        row("VIDEOSubtitleInfo", own<&V::VIDEOSubtitleInfo>),
        row("VIDEOChaptersString", own<&V::VIDEOChaptersString>),
        row("VIDEOAudioChannelInfos", audioTracks, false),
        row("VIDEOAudioChannelInfosSingleLine", audioTracks, true),
        row("VIDEOBitrateNumber", Kind::Number, unlessZero<detailNumber>, bitRateText,
            ItemDetail::VideoBitRate),
        row("VIDEOBitrateString", bitRateText, ItemDetail::VideoBitRate),
        row("SMPTETimeCode", detail, ItemDetail::TimeCode),
        row("VeridaneDescription", detail, ItemDetail::SidecarDescription),
        row("VeridaneSpeakerListString", detail, ItemDetail::SidecarSpeakers),
        row("VeridaneTagListString", detail, ItemDetail::SidecarTags),
        row("VeridaneAudioTranscription", detail, ItemDetail::SidecarTranscription),

        row("ID3Artist", id3, Id3Text::Artist),
        row("ID3Album", id3, Id3Text::Album),
        row("ID3Title", id3, Id3Text::Title),
        row("ID3Comment", id3, Id3Text::Comment),
        row("ID3Genre", id3, Id3Text::Genre),
        row("ID3Composer", id3, Id3Text::Composer),
        row("ID3Lyrics", id3, Id3Text::Lyrics),
        row("ID3Year", id3, Id3Text::Year),
        row("ID3Tracknumber", id3, Id3Text::TrackOfCount),
        row("ID3Bitrate", id3, Id3Text::BitRate),
        row("ID3TracknumberOnly", id3, Id3Text::Track),
        row("ID3ISRC", field, ItemField::Isrc),
        row("ID3BPM", Kind::Number, unlessZero<detailNumber>, nullptr, ItemDetail::BeatsPerMinute),
        row("ID3AlbumArtist", detail, ItemDetail::AlbumArtist),
        row("ID3DiskNumber", own<&V::ID3DiskNumber>),

        row("IPTCCaption", iptc, IptcText::Caption),
        row("IPTCObjectName", iptc, IptcText::ObjectName),
        row("IPTCCaptionWriter", iptc, IptcText::CaptionWriter),
        row("XMPHeadline", iptc, IptcText::Headline),
        row("XMPInstructions", iptc, IptcText::Instructions),
        row("IPTCByline", iptc, IptcText::Byline),
        row("XMPBylineTitle", iptc, IptcText::BylineTitle),
        row("XMPCredit", iptc, IptcText::Credit),
        row("XMPSource", iptc, IptcText::Source),
        row("IPTCCity", iptc, IptcText::City),
        row("IPTCState", iptc, IptcText::State),
        row("IPTCCountry", iptc, IptcText::Country),
        row("IPTCJobID", iptc, IptcText::TransmissionReference),
        row("IPTCCopyright", iptc, IptcText::CopyrightNotice),
        row("EXIFColorProfile", iptc, IptcText::IccProfile),
        row("IPTCLocation", iptc, IptcText::SubLocation),
        row("IPTCUsageTerms", iptc, IptcText::UsageTerms),
        row("IPTCLocationCombo", iptc, IptcText::Location),
        row("IPTCPersons", iptc, IptcText::PersonsWithComma),
        row("xmpDateISOString", iptc, IptcText::DateIso),
        row("iptcDate", Kind::Date, seconds<&V::iptcDate>),
        row("XMPDate", Kind::Date, seconds<&V::iptcDate>),
        row("XMPCopyrightURL", detail, ItemDetail::CopyrightUrl),
        row("XMPContactAddress", detail, ItemDetail::ContactAddress),
        row("XMPContactCity", detail, ItemDetail::ContactCity),
        row("XMPContactState", detail, ItemDetail::ContactState),
        row("XMPContactPostal", detail, ItemDetail::ContactPostalCode),
        row("XMPContactCountry", detail, ItemDetail::ContactCountry),
        row("XMPContactPhone", detail, ItemDetail::ContactPhone),
        row("XMPContactEmail", detail, ItemDetail::ContactEmail),
        row("XMPContactWebsite", detail, ItemDetail::ContactWebsite),
        row("XMPAltTextString", detail, ItemDetail::AltText),
        row("XMPExtendedDescrString", detail, ItemDetail::ExtendedDescription),
        row("XMPDigitalSource", detail, ItemDetail::DigitalSourceType),
        row("XMPDataMining", detail, ItemDetail::DataMining),

        row("IPTCKeywordsWithComma", withCommas<&V::xmpMixedKeywordsForDisplay>),
        row("finderTagsWithComma", withCommas<&V::finderTags>),
        row("tags", own<&V::tags>),
        row("savedAutoTagsString", detail, ItemDetail::AutomaticTags),
        row("rating", Kind::Number, numberOf<&V::rating>),
        row("xmpRating", Kind::Number, numberOf<&V::rating>),
        row("starRatingString", Kind::Number, stars, own<&V::starRatingString>),

        row("EXIFImageDescription", exif, ExifText::ImageDescription),
        row("EXIFCameraMaker", exif, ExifText::CameraMake),
        row("EXIFCameraModel", exif, ExifText::CameraModel),
        row("EXIFSoftware", exif, ExifText::Software),
        row("EXIFArtist", exif, ExifText::Artist),
        row("EXIFCopyright", exif, ExifText::Copyright),
        row("EXIFComment", exif, ExifText::UserComment),
        row("EXIFImageID", exif, ExifText::ImageId),
        row("EXIFFStop", exif, ExifText::FNumber),
        row("EXIFExposureTime", Kind::Text, exposureSeconds, exif.text, ExifText::ExposureTime),
        row("EXIFFocalLength", exif, ExifText::FocalLength),
        row("EXIFFocalLengthNumber", Kind::Number, focalLength),
        row("EXIFISOSpeed", exif, ExifText::IsoSpeed),
        row("EXIFFlash", exif, ExifText::Flash),
        row("EXIFGPS", exif, ExifText::PositionDecimal),
        row("EXIFLensName", besideExif, ExifTag::LensName),
        row("EXIFSummary", own<&V::EXIFSummary>),
        row("EXIFCrDate", Kind::Date, seconds<&V::EXIFCrDate>),
        row("EXIFDateString", own<&V::EXIFDateString>),
        row("EXIFDateNoTimeString", own<&V::EXIFDateNoTimeString>),
        row("EXIFCaptureDateISO", own<&V::EXIFCaptureDateISO>),
        row("EXIFCaptureDateSecondsString", own<&V::EXIFCaptureDateSecondsString>),
        row("EXIFCaptureDateMillisecondsString", own<&V::EXIFCaptureDateMillisecondsString>),
        row("EXIFExposureBias", Kind::Decimal, unlessZero<detailDecimal>, nullptr, ItemDetail::ExposureBias),
        row("EXIFShutterCount", Kind::Number, unlessZero<detailNumber>, nullptr, ItemDetail::ShutterCount),

        row("EXIFLatitude", Kind::Decimal, position<&ExifPosition::latitude>),
        row("EXIFLongitude", Kind::Decimal, position<&ExifPosition::longitude>),
        row("GPSLatitude", Kind::Decimal, position<&ExifPosition::latitude>),
        row("GPSLongitude", Kind::Decimal, position<&ExifPosition::longitude>),
        row("GPSAltitude", Kind::Decimal, position<&ExifPosition::altitude>),
        row("GPSViewDirection", Kind::Decimal, position<&ExifPosition::azimuth>),
        row("GPSValueString", own<&V::GPSValueString>),
    };
    return table;
}

std::span<const ItemGetter> ItemGetter::all()
{
    return ItemGetterTable::rows();
}

const ItemGetter *ItemGetter::named(QStringView name)
{
    // Built at the first call and only read afterward. C++ guarantees that a static local is
    // initialized once, even if several threads arrive together.
    static const auto byName = [] {
        QHash<QString, const ItemGetter *> getters;
        for (const ItemGetter &getter : all())
            getters.insert(getter.name(), &getter);
        // The keys are strings of their own, while the values point into the static table.
        return getters;
    }();
    // The key borrows the caller's characters without copying them, which is fine because it lives
    // just for this lookup. An unknown name gives a null pointer.
    return byName.value(QString::fromRawData(name.data(), name.size()));
}

QString ItemGetter::text(const VextalItem &item) const
{
    // A text function goes first whatever the kind is. Everything below is for rows that have only
    // a number.
    if (m_text)
        return m_text(item, m_code);
    const Number value = number(item);
    // A missing number gives a null text, while a real 0 is formatted below.
    if (!value)
        return {};
    switch (m_kind) {
    case Kind::Size:
        return PMRStringMakeSizeString(quint64(*value));
    case Kind::Date:
        return PMRStringMakeCFDateTimeString(dateOf(*value), true, true);
    case Kind::Decimal:
        // Eight significant digits with the decimal separator of the user's locale: 52.5200066 is
        // shown with the digits 52.520007. That keeps six decimals for a latitude of two digits.
        return userLocale().toString(*value, 'g', 8);
    default:
        // Plain digits without grouping, and fractions are cut off: 1920 gives "1920". Kinds with
        // fractions that matter need a case above.
        return QString::number(qint64(*value));
    }
}

std::optional<double> ItemGetter::number(const VextalItem &item) const
{
    // Rows made from a text function alone end here with an empty value.
    return m_number ? m_number(item, m_code) : std::nullopt;
}

QVariant ItemGetter::value(const VextalItem &item) const
{
    if (m_kind == Kind::Text) {
        const QString words = text(item);
        // An empty text becomes an invalid variant, so callers can test for a missing value in the
        // same way for all kinds.
        return words.isEmpty() ? QVariant() : words;
    }
    const Number value = number(item);
    if (!value)
        return {};
    // Dates leave as QDateTime, so that they are compared as moments and not as text.
    if (m_kind == Kind::Date)
        return dateOf(*value);
    // Both branches are wrapped in QVariant on purpose. Otherwise the conditional would convert
    // the whole number to double as well, and the variant would lose its integer type.
    return m_kind == Kind::Decimal ? QVariant(*value) : QVariant(qint64(*value));
}

QString itemText(const VextalItem &item, QStringView getter)
{
    // An unknown name gives a null text, the same as an item that lacks the value. Callers that
    // must tell the two apart have to use named() themselves.
    const ItemGetter *found = ItemGetter::named(getter);
    return found ? found->text(item) : QString();
}
