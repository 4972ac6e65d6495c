#include "inspector/sections/descriptions.h"

#include "catalog/database/database.h"
#include "catalog/items/itemgetters.h"
#include "catalog/items/vextalitem.h"
#include "catalog/media/mediatexts.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/fields.texts.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "core/text/common.texts.h"
#include "core/values/dates.h"
#include "inspector/sections/editability.h"

using Tag = VXInspectorFieldTag;

static QString numberText(quint64 number)
{
    return number ? QString::number(number) : QString();
}

static QString twoDecimals(float number)
{
    return number != 0 ? QString::number(number, 'f', 2) : QString();
}

static QString frameRateText(float rate)
{
    const QString text = rate > 0 ? twoDecimals(rate) : QString();
    return text.endsWith(".00") ? text.chopped(3) : text;
}

static InspectorSection photoSection(const tmMediaInfo &media)
{
    InspectorSection section(SectionID::Photo, Text::Photo);
    section.addText(Text::Size, miGetPhotoInfo(media, PhotoText::PixelSize));
    section.addText(Text::Resolution, miGetPhotoInfo(media, PhotoText::Resolution));
    section.addText(Text::Format, miGetPhotoInfo(media, PhotoText::Format));
    return section;
}

static InspectorSection videoSection(const VextalItem &item, const tmMediaInfo &media)
{
    InspectorSection section(SectionID::Video, Text::Video);
    const ItemDetails details = item.details();
    const QString exactRate = frameRateText(details.decimal(ItemDetail::FramesPerSecond));
    section.addText(Text::Duration, itemText(item, u"mediaDurationString"));
    section.addText(Text::Size, miGetVideoString(VideoText::FrameSize, media));
    section.addText(Text::AspectRatio, miGetVideoString(VideoText::AspectRatio, media));
    section.addText(Text::Format, miGetVideoString(VideoText::Container, media));
    section.addText(Text::Codec, miGetVideoString(VideoText::Codec, media), Tag::Codec);
    section.addText(
        Text::FrameRate, exactRate.isEmpty() ? miGetVideoString(VideoText::FrameRate, media) : exactRate);
    section.addText(Text::CaptureFrameRate, frameRateText(details.decimal(ItemDetail::SecondFrameRate)),
        Tag::CaptureFrameRate);
    section.addText(Text::VideoBitRate, itemText(item, u"VIDEOBitrateString"));
    section.addText(Text::Subtitles, item.VIDEOSubtitleInfo());
    section.addText(Text::AudioTracks, item.copyVideoChannelData("\n"));
    section.addText(Text::TimeCode, details.text(ItemDetail::TimeCode));
    section.addText(Text::Chapters, item.VIDEOChaptersString());
    return section;
}

static InspectorSection pagesSection(const VextalItem &item, const tmMediaInfo &media)
{
    InspectorSection section(SectionID::Pages, Text::Document);
    section.addText(Text::Description, miGetMediaInfoStringRef(media, item.details()));
    return section;
}

static InspectorSection plainAudioSection(const tmMediaInfo &media)
{
    InspectorSection section(SectionID::Audio, Text::Audio);
    section.addText(Text::Duration, miGetAudioString(AudioText::Duration, media));
    section.addText(Text::BitRate, miGetAudioString(AudioText::BitRate, media));
    section.addText(Text::SampleRate, miGetAudioString(AudioText::SampleRate, media));
    section.addText(Text::Channels, miGetAudioString(AudioText::Channels, media));
    return section;
}

static InspectorSections mediaSections(const VextalItem &item)
{
    const tmMediaInfo media = item.copyMediaInfoRecord().value_or(tmMediaInfo());
    if (miIsPhotoMediaInfo(media))
        return {photoSection(media)};
    if (miIsVideoMediaInfo(media))
        return {videoSection(item, media)};
    if (miIsPageBasedMediaInfo(media) && media.tmmiType != MediaType::Epub)
        return {pagesSection(item, media)};
    if (miIsAudioMediaInfo(media) && !item.hasID3())
        return {plainAudioSection(media)};
    return {};
}

static InspectorSection id3Section(const VextalItem &item)
{
    InspectorSection section(SectionID::Audio, Text::Audio);
    const ItemDetails details = item.details();
    const auto text = [record = item.getID3DataPtr()](
                          Id3Text::Code which) { return mp3GetStringRef(record, which); };
    section.addText(Text::Title, text(Id3Text::Title), Tag::SongTitle);
    // For videos it's already shown above.
    if (!miIsVideoMediaInfo(item.copyMediaInfoRecord().value_or(tmMediaInfo())))
        section.addText(Text::Duration, itemText(item, u"mediaDurationString"));
    section.addText(Text::Artist, text(Id3Text::Artist), Tag::Artist);
    section.addText(Text::AlbumArtist, details.text(ItemDetail::AlbumArtist));
    section.addText(Text::Composer, text(Id3Text::Composer), Tag::Composer);
    section.addText(Text::Album, text(Id3Text::Album), Tag::Album);
    section.addText(Text::Year, text(Id3Text::Year), Tag::Year);
    section.addText(Text::Track, text(Id3Text::TrackOfCount));
    section.addText(Text::Disc, item.ID3DiskNumber());
    section.addText(Text::Genre, text(Id3Text::Genre), Tag::Genre);
    section.addText(Text::Encoder, text(Id3Text::Encoder));
    section.addText(Text::Comment, text(Id3Text::Comment));
    section.addText(Text::BitRate, text(Id3Text::BitRate));
    section.addText(Text::SampleRate, text(Id3Text::SampleRate));
    section.addText(Text::Channels, itemText(item, u"audioChannels"));
    section.addText(Text::Lyrics, text(Id3Text::Lyrics));
    section.addText(Text::BeatsPerMinute, numberText(details.number(ItemDetail::BeatsPerMinute)));
    return section;
}

static void addDate(InspectorSection &section, TextID title, const QDateTime &date, Tag tag)
{
    section.rows.append(
        {.kind = InspectorRow::Kind::Date, .title = title(), .tag = tag, .isEditable = true, .date = date});
}

static InspectorSection exifSection(const VextalItem &item)
{
    InspectorSection section(SectionID::Exif, Text::EXIF);
    const ItemDetails details = item.details();
    section.addText(Text::Description, item.exifTag(ExifText::ImageDescription));
    section.addText(Text::CameraMaker, item.exifTag(ExifText::CameraMake), Tag::CameraMaker);
    section.addText(Text::CameraModel, item.exifTag(ExifText::CameraModel), Tag::CameraModel);
    section.addText(Text::Software, item.exifTag(ExifText::Software));
    section.addText(Text::ShutterCount, numberText(details.number(ItemDetail::ShutterCount)));
    section.addText(Text::Lens, item.exifTag(ExifTag::LensName), Tag::Lens);
    section.addText(Text::Artist, item.exifTag(ExifText::Artist));
    section.addText(Text::Copyright, item.exifTag(ExifText::Copyright));
    section.addText(Text::Comment, item.exifTag(ExifText::UserComment));
    section.addText(Text::ImageID, item.exifTag(ExifText::ImageId), Tag::ImageId);
    section.addText(Text::Aperture, item.exifTag(ExifText::FNumber));
    section.addText(Text::ExposureTime, item.exifTag(ExifText::ExposureTime));
    section.addText(Text::ExposureBias, twoDecimals(details.decimal(ItemDetail::ExposureBias)));
    section.addText(Text::FocalLength, item.exifTag(ExifText::FocalLength));
    section.addText(Text::ISO, item.exifTag(ExifText::IsoSpeed));
    section.addText(Text::Version, item.exifTag(ExifText::Version));
    const QDateTime date = item.EXIFCrDate();
    if (takesExif(item))
        addDate(section, Text::CaptureDate, date, Tag::ExifDate);
    else if (date.isValid())
        section.addText(Text::CaptureDate,
            PMRStringMakeCFDateTimeString(date, date.time() != QTime(0, 0), true), Tag::ExifDate);
    if (const auto record = exifDataRecord::decodeNumbers(item.getEXIFDataPtr()); record && record->exifFlash)
        section.addText(Text::Flash, item.exifTag(ExifText::Flash));
    section.addText(Text::GPSPosition, item.exifTag(ExifText::PositionDecimal), Tag::Position);
    section.addText(Text::Altitude, item.exifTag(ExifText::Altitude), Tag::Altitude);
    section.addText(Text::ViewDirection, item.exifTag(ExifText::Azimuth), Tag::ViewDirection);
    section.addText(Text::ColorProfile, item.iptcStringForType(IptcText::IccProfile));
    return section;
}

bool isShown(const InspectorField &field)
{
    const bool standsWithCaption = field.tag == Tag::AltText || field.tag == Tag::ExtendedDescription;
    return sectionVisible(field.visibilityID) && (!standsWithCaption || isShown(*fieldWithTag(Tag::Caption)));
}

static void addXmpField(
    InspectorSection &section, const VextalItem &item, const InspectorField &field, bool isEditable)
{
    if (!isShown(field))
        return;
    const auto *type = std::get_if<StringType::Code>(&field.source);
    if (field.tag == Tag::Keywords) {
        section.addTokens(field.tag, item.xmpMixedKeywordsForDisplay(), isEditable);
    } else if (field.tag == Tag::People) {
        section.addTokens(field.tag, item.xmpPersonsArray(), isEditable);
    } else if (field.tag == Tag::XmpDate && isEditable) {
        addDate(section, field.title, item.iptcDate(), field.tag);
    } else if (field.tag == Tag::DigitalSource || field.tag == Tag::DataMining) {
        const QString address = item.stringForType(*type);
        if (isEditable)
            section.addVocabulary(field.tag, address);
        else
            section.addText(field.title, address.section('/', -1)); // the address ends with the term
    } else {
        const QString text =
            type ? item.stringForType(*type) : item.iptcStringForType(std::get<IptcText::Code>(field.source));
        if (field.tag == Tag::None)
            section.addText(field.title, text);
        else
            section.addField(field.tag, text, isEditable);
    }
}

static InspectorSection xmpSection(const VextalItem &item, bool isEditable, TextID whyNot)
{
    InspectorSection section(SectionID::Xmp, Text::XMP);
    if (whyNot)
        section.addNoteOnEditing(whyNot);
    if (sectionVisible("XMPRatingID"))
        section.rows.append({.kind = InspectorRow::Kind::Rating,
            .title = Text::Rating(),
            .tag = Tag::Rating,
            .number = item.rating(),
            .isEditable = isEditable});
    for (const InspectorField &field : xmpFields())
        addXmpField(section, item, field, isEditable);

    section.addHeading(Text::Contact());
    for (const InspectorField &field : contactFields())
        addXmpField(section, item, field, isEditable);
    if (section.rows.last().kind == InspectorRow::Kind::Heading)
        section.rows.removeLast();
    return section;
}

// The database's annotation fields in their order, then further ones of the item.
static InspectorSection annotationsSection(const VextalItem &item, bool isEditable)
{
    InspectorSection section(SectionID::Annotations, Text::Annotations);
    QStringList values;
    const QStringList names = item.xmpCustomFields(&values);
    if (names.isEmpty() && !isEditable)
        return section;
    VXCoreDatabase *database = VXCoreDatabase::instance();
    const QStringList known = database ? database->annoationsFieldNames() : QStringList();
    for (const QString &name : known) {
        const QString value = values.value(names.indexOf(name));
        if (isEditable || !value.trimmed().isEmpty())
            section.addAnnotation(name, value, isEditable);
    }
    for (qsizetype i = 0; i < names.size(); ++i) {
        if (!known.contains(names[i]))
            section.addAnnotation(names[i], values[i], isEditable);
    }
    return section;
}

InspectorSections metadataSections(const VextalItem &item)
{
    InspectorSections sections = mediaSections(item);
    if (item.hasID3())
        sections += id3Section(item);
    if (item.hasEXIF())
        sections += exifSection(item);
    const bool isEditable = takesMetadata(item);
    const TextID whyNot = isEditable ? TextID() : whyFileTakesNoMetadata(item);
    if (isEditable || whyNot || !item.getXMPDataPtr().isEmpty())
        sections += {xmpSection(item, isEditable, whyNot), annotationsSection(item, isEditable)};
    return sections;
}
