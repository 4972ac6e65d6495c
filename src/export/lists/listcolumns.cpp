/*
 * Defines what exported lists can say about an item, and in which order. A single table has an
 * entry for each column, with a function that turns an ExportedItem into text, and listColumns()
 * picks the entries that suit a place and the settings. Many functions read through ExportedItem,
 * which fetches a record on first use and keeps it, so all columns from one record cost a single
 * read.
 */
#include "export/lists/listcolumns.h"

#include "catalog/items/itemgetters.h"
#include "catalog/items/realitem.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/records/fields.texts.h"
#include "catalog/records/id3record.h"
#include "core/text/common.texts.h"
#include "export/lists/lists.texts.h"

const QByteArray &ExportedItem::field(ItemField::Code code) const
{
    // There are three slots, and a code other than Id3 and Exif lands in the one for IPTC. Don't
    // pass a fourth code: whichever of the two came first would be returned for both.
    std::optional<QByteArray> &kept = code == ItemField::Id3 ? m_song
        : code == ItemField::Exif                            ? m_exif
                                                             : m_iptc;
    // An optional without a value means "not read yet". An empty array means that the item has no
    // such record, and is kept too, so the item isn't asked again.
    if (!kept)
        kept = item.storedField(code);
    return *kept;
}

const ItemDetails &ExportedItem::details() const
{
    if (!m_details)
        m_details = item.details();
    return *m_details;
}

bool ExportedItem::hasRecordFor(ListPart::Code part) const
{
    // Only these three parts depend on a record. The others count as present, even if their values
    // turn out to be empty. A record read here is kept for the columns that follow.
    switch (part) {
    case ListPart::Song:
        return !field(ItemField::Id3).isEmpty();
    case ListPart::Exif:
        return !field(ItemField::Exif).isEmpty();
    case ListPart::Iptc:
        return !field(ItemField::Iptc).isEmpty();
    default:
        return true;
    }
}

// Not in the unnamed namespace, because these names are so short that they could clash.
namespace listvalues {
using I = const ExportedItem &;

// The code is a template argument, not a parameter, so song<Id3Text::Title> is a plain function of
// one item, as the table needs. The other templates below do the same.
template <Id3Text::Code code>
QString song(I i)
{
    return mp3GetStringRef(i.field(ItemField::Id3), code);
}

template <ExifText::Code code>
QString exif(I i)
{
    QString text;
    // A failed read gives a null string, even if something was put into `text` before the error.
    return exifGetText(i.field(ItemField::Exif), code, &text) == Result::Ok ? text : QString();
}

template <IptcText::Code code>
QString iptc(I i)
{
    QString text;
    return iptcGetText(i.field(ItemField::Iptc), code, &text) == Result::Ok ? text : QString();
}

template <ItemDetail::Code tag>
QString detail(I i)
{
    return i.details().text(tag);
}

template <StringType::Code type>
QString ofType(I i)
{
    return i.item.stringForType(type);
}

// For a value without a function of its own: named<u"aspectRatioString">.
template <size_t size>
struct GetterName {
    // Makes a text usable as a template argument, which a string literal can't be directly. The
    // compiler takes `size` from the literal, including the final zero: 18 for
    // u"aspectRatioString". So `text` is a zero-terminated string.
    consteval GetterName(const char16_t (&name)[size]) { std::copy_n(name, size, text); }
    // Must stay public, or the type is no longer allowed as a template argument.
    char16_t text[size];
};
template <GetterName name>
QString named(I i)
{
    // Static, so a name is looked up once, on first use, and not again for each item. It must be a
    // name that ItemGetter knows; the compiler doesn't notice a wrong one.
    static const ItemGetter *const getter = ItemGetter::named(name.text);
    return getter->text(i.item);
}

QString unlessZero(quint64 number)
{
    // For widths, heights and tempos, 0 means unknown, so the cell stays empty.
    return number ? QString::number(number) : QString();
}

QString beatsPerMinute(I i)
{
    return unlessZero(i.details().number(ItemDetail::BeatsPerMinute));
}

QString mpegVersion(I i)
{
    return song<Id3Text::Version>(i).replace(", ", "  ");
}

// The bit rate and sample rate of a song, which share one column in text lists.
QString songRates(I i)
{
    const QString bits = song<Id3Text::BitRate>(i), samples = song<Id3Text::SampleRate>(i);
    // "128" and "44100" become "128, 44100". If one is empty, the sum is just the other, without a
    // stray comma.
    return bits.isEmpty() || samples.isEmpty() ? bits + samples : bits + ", " + samples;
}

QString sizeOf(I i)
{
    const std::optional<quint64> size = i.item.size();
    // An empty file has "0" and an unknown size has no text, so unlessZero() won't do here. The
    // digits have no separators in any language: "1234567".
    return size ? QString::number(*size) : QString();
}

MacSeconds secondsOf(I i, ItemNumber::Code storedDate, QDateTime (VextalItem::*date)() const)
{
    const RealItem real(i.item);
    // Real items have the date as a stored number, which is used as it is. For the others, the
    // QDateTime is converted to the same scale. `storedDate` and `date` must mean the same date,
    // as in created() and modified().
    return real.isItem() ? MacSeconds(real.number(storedDate)) : convCFDateRefToMacTime((i.item.*date)());
}

MacSeconds created(I i)
{
    return secondsOf(i, ItemNumber::Created, &VextalItem::creationDate);
}

MacSeconds modified(I i)
{
    return secondsOf(i, ItemNumber::Modified, &VextalItem::modificationDate);
}

template <MacSeconds (*seconds)(I)>
QString date(I i)
{
    // Zero stands for no date and gives an empty cell.
    const MacSeconds known = seconds(i);
    return known ? i.date(known) : QString();
}

template <MacSeconds (*seconds)(I)>
QString dateOrDash(I i)
{
    // Passes on 0 as well, so ExportedItem::date() decides how an unknown date looks. The table
    // uses this for XML, and date() for rows.
    return i.date(seconds(i));
}

QString labelOf(I i)
{
    // Index 0 means no label, so a text that label() may have for it stays out of the list.
    return i.item.currentLabelIndex() ? i.item.label() : QString();
}

QString volumeOf(I i)
{
    const quint32 catalog = i.item.catalogID();
    return catalog == noID ? QString() : dbGetCatalogString(catalog, CatalogString::VolumeName);
}

using enum ListPart::Code;
// These are sets of bits: a column belongs to a place if the two have a bit in common.
constexpr int rows = ListPlace::Rows, xml = ListPlace::Xml, both = ListPlace::Everywhere;
// Some columns move. Elsewhere, the catalog, volume and path come before the name. In catalogs,
// the path follows the name, and the other two come after the kind.
constexpr int inCatalogs = ListPlace::CatalogRows, elsewhere = ListPlace::OtherRows;

// The order here is the order of the columns. An entry has the part that switches it on, its
// places, heading, XML name and function. Entries just for rows have no XML name, and those just
// for XML no heading. A value has two entries if its text or position differs: IPTC keywords use
// MixedKeywords in rows and Keywords in XML. XML names repeat, such as "comment" for Comment, Song
// and Exif, so a name is clear only together with its part.
const ExportedColumn allColumns[] = {
    {CatalogName, elsewhere, Text::Catalog, nullptr, [](I i) { return i.item.catalogName(); }},
    {CatalogName, elsewhere, Text::Volume, nullptr, volumeOf},
    {Path, elsewhere, Text::Path, nullptr, [](I i) { return i.path(); }},
    {Always, both, Text::Name, "name", [](I i) { return i.item.name(); }},
    {Path, inCatalogs, Text::Path, nullptr, [](I i) { return i.path(); }},
    {Always, xml, {}, "type", [](I i) { return QString(i.item.isFolder() ? "Folder" : "File"); }},
    {CatalogName, xml, {}, "catalogName", [](I i) { return i.item.catalogName(); }},
    {Size, both, Text::Size, "size", sizeOf},
    {Created, rows, Text::Created, nullptr, date<created>},
    {Modified, rows, Text::Modified, nullptr, date<modified>},
    {Created, xml, {}, "crDate", dateOrDash<created>},
    {Modified, xml, {}, "modDate", dateOrDash<modified>},
    {FileCheck, xml, {}, "fileCheck", ofType<StringType::Checksum>},
    {Path, xml, {}, "path", [](I i) { return i.path(); }},
    {Label, both, Text::Label, "label", labelOf},
    {Comment, both, Text::Comment, "comment", [](I i) { return i.item.comment(); }},
    {Rating, rows, Text::Rating, nullptr, [](I i) { return i.item.starRatingString(); }},
    {Tags, both, Text::Tags, "tags", [](I i) { return i.item.finderTags().join(' '); }},
    {Rating, xml, {}, "rating", [](I i) { return i.item.starRatingString(); }},

    {MediaInformation, both, Text::MediaInformation, "mediaInfo", ofType<StringType::MediaInfo>},
    {MediaInformation, rows, Text::Subtitles, nullptr, [](I i) { return i.item.VIDEOSubtitleInfo(); }},
    {MediaInformation, rows, Text::AudioTracks, nullptr,
        [](I i) { return i.item.copyVideoChannelData(", "); }},
    {MediaInformation, both, Text::VideoBitRate, "videoBitrate", named<u"VIDEOBitrateString">},
    {MediaInformation, both, Text::BitRate, "audioBitrate", named<u"audioBitrateString">},
    {MediaInformation, rows, Text::AspectRatio, nullptr, named<u"aspectRatioString">},
    {MediaInformation, both, Text::TimeCode, "SMTPETimecode", detail<ItemDetail::TimeCode>},
    {Height, both, Text::Height, "height", [](I i) { return unlessZero(i.item.mediaHeight()); }},
    {Width, both, Text::Width, "width", [](I i) { return unlessZero(i.item.mediaWidth()); }},
    {Duration, both, Text::Duration, "duration", named<u"mediaDurationString">},
    {Kind, both, Text::Kind, "kind", ofType<StringType::Kind>},
    {CatalogName, inCatalogs, Text::Catalog, nullptr, [](I i) { return i.item.catalogName(); }},
    {CatalogName, inCatalogs, Text::Volume, nullptr, volumeOf},

    {Song, both, Text::Title, "title", song<Id3Text::Title>},
    {Song, xml, {}, "duration", named<u"mediaDurationString">},
    {Song, both, Text::Artist, "artist", song<Id3Text::Artist>},
    {Song, both, Text::Composer, "composer", song<Id3Text::Composer>},
    {Song, both, Text::Album, "album", song<Id3Text::Album>},
    {Song, both, Text::Year, "year", song<Id3Text::Year>},
    {Song, both, Text::Track, "track", song<Id3Text::TrackOfCount>},
    {Song, both, Text::Genre, "genre", song<Id3Text::Genre>},
    {Song, both, Text::Encoder, "encoder", song<Id3Text::Encoder>},
    {Song, both, Text::AudioComment, "comment", song<Id3Text::Comment>},
    {Song, rows, Text::Duration, nullptr, named<u"mediaDurationString">},
    {Song, rows, Text::MpegVersion, nullptr, mpegVersion},
    {Song, rows, Text::BitRate, nullptr, songRates},
    {Song, xml, {}, "bitrate", song<Id3Text::BitRate>},
    {Song, xml, {}, "samplerate", song<Id3Text::SampleRate>},
    {Song, both, Text::Channels, "channels", song<Id3Text::ChannelMode>},
    {Song, xml, {}, "lyrics", song<Id3Text::Lyrics>},
    {Song, both, Text::BeatsPerMinute, "BPM", beatsPerMinute},

    {Exif, both, Text::Description, "description", exif<ExifText::ImageDescription>},
    {Exif, both, Text::CameraMaker, "maker", exif<ExifText::CameraMake>},
    {Exif, both, Text::CameraModel, "model", exif<ExifText::CameraModel>},
    {Exif, both, Text::Lens, "lensName", detail<ItemDetail::LensName>},
    {Exif, both, Text::Software, "software", exif<ExifText::Software>},
    {Exif, both, Text::Artist, "artist", exif<ExifText::Artist>},
    {Exif, both, Text::Copyright, "copyright", exif<ExifText::Copyright>},
    {Exif, both, Text::UserComment, "comment", exif<ExifText::UserComment>},
    {Exif, both, Text::ImageID, "ImageID", exif<ExifText::ImageId>},
    {Exif, both, Text::Aperture, "fstop", exif<ExifText::FNumber>},
    {Exif, both, Text::ExposureTime, "exposure", exif<ExifText::ExposureTime>},
    {Exif, both, Text::FocalLength, "focalLength", exif<ExifText::FocalLength>},
    {Exif, both, Text::ISO, "ISO", exif<ExifText::IsoSpeed>},
    {Exif, both, Text::Version, "version", exif<ExifText::Version>},
    {Exif, both, Text::DateCreated, "captureDate", [](I i) { return i.item.EXIFDateString(); }},
    {Exif, both, Text::Flash, "flash", exif<ExifText::Flash>},
    {Exif, both, Text::GPSPosition, "GPS", exif<ExifText::Position>},

    {Iptc, both, Text::Caption, "caption", iptc<IptcText::CaptionInOneLine>},
    {Iptc, both, Text::Title, "name", iptc<IptcText::ObjectName>},
    {Iptc, both, Text::CaptionWriter, "captionWriter", iptc<IptcText::CaptionWriter>},
    {Iptc, both, Text::Headline, "headline", iptc<IptcText::Headline>},
    {Iptc, both, Text::Instructions, "instructions", iptc<IptcText::Instructions>},
    {Iptc, both, Text::Creator, "byline", iptc<IptcText::Byline>},
    {Iptc, both, Text::CreatorJobTitle, "bylineTitle", iptc<IptcText::BylineTitle>},
    {Iptc, both, Text::Credit, "credits", iptc<IptcText::Credit>},
    {Iptc, both, Text::Source, "source", iptc<IptcText::Source>},
    {Iptc, both, Text::City, "city", iptc<IptcText::City>},
    {Iptc, both, Text::DateCreated, "date", iptc<IptcText::DateLong>},
    {Iptc, both, Text::Urgency, "urgency", iptc<IptcText::Urgency>},
    {Iptc, both, Text::StateOrProvince, "state", iptc<IptcText::State>},
    {Iptc, both, Text::Country, "country", iptc<IptcText::Country>},
    {Iptc, both, Text::Categories, "categories", iptc<IptcText::CategoryWithComma>},
    {Iptc, rows, Text::Keywords, nullptr, iptc<IptcText::MixedKeywords>},
    {Iptc, xml, {}, "keywords", iptc<IptcText::Keywords>},
    {Iptc, both, Text::Copyright, "copyright", iptc<IptcText::CopyrightNotice>},
    {Iptc, both, Text::Location, "location", iptc<IptcText::SubLocation>},
    {Iptc, both, Text::UsageTerms, "usageTerms", iptc<IptcText::UsageTerms>},
    {Iptc, xml, {}, "colorProfile", iptc<IptcText::IccProfile>},
    {Iptc, both, Text::People, "people", iptc<IptcText::Persons>},
    {Iptc, both, Text::JobID, "jobID", iptc<IptcText::TransmissionReference>},
    {Iptc, both, {}, "xmp-contact-address", detail<ItemDetail::ContactAddress>},
    {Iptc, both, {}, "xmp-contact-city", detail<ItemDetail::ContactCity>},
    {Iptc, both, {}, "xmp-contact-state", detail<ItemDetail::ContactState>},
    {Iptc, both, {}, "xmp-contact-zip", detail<ItemDetail::ContactPostalCode>},
    {Iptc, both, {}, "xmp-contact-country", detail<ItemDetail::ContactCountry>},
    {Iptc, both, {}, "xmp-contact-phone", detail<ItemDetail::ContactPhone>},
    {Iptc, both, {}, "xmp-contact-email", detail<ItemDetail::ContactEmail>},
    {Iptc, both, {}, "xmp-contact-website", detail<ItemDetail::ContactWebsite>},
    {Iptc, both, {}, "xmp-alt-text", detail<ItemDetail::AltText>},
    {Iptc, both, {}, "xmp-extended-description", detail<ItemDetail::ExtendedDescription>},
    {Iptc, both, Text::CopyrightWebsite, "xmp-copyright-url", detail<ItemDetail::CopyrightUrl>},
    {Iptc, both, Text::DigitalSourceType, "xmp-digital-source", detail<ItemDetail::DigitalSourceType>},
    {Iptc, both, Text::DataMining, "xmp-data-mining", detail<ItemDetail::DataMining>},

    {FileCheck, rows, Text::FileCheck, nullptr, ofType<StringType::Checksum>},
    {CatalogName, both, Text::CatalogLocation, "catalogLocation", ofType<StringType::Location>},
    {TextPreview, xml, {}, "content", ofType<StringType::Excerpt>},
};
}

// The pointers lead into the static table, so they stay valid and mustn't be deleted.
std::vector<const ExportedColumn *> listColumns(const ListSettings &settings, int place)
{
    std::vector<const ExportedColumn *> wanted;
    for (const ExportedColumn &column : listvalues::allColumns) {
        // Both tests must hold. For XML with the part Created, "crDate" is taken and the entry for
        // rows is passed over. A part is switched on as a whole: with Song, all of its columns for
        // that place come along.
        if ((column.places & place) && settings.has(column.part))
            wanted.push_back(&column);
    }
    return wanted;
}
