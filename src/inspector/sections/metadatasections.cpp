#include "inspector/sections/descriptions.h"

#include "catalog/database/database.h"
#include "catalog/items/itemgetters.h"
#include "catalog/items/vextalitem.h"
#include "catalog/media/mediatexts.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "core/text/texts.h"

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
    InspectorSection section(SectionID::Photo, 240);
    section.addText(63, miGetPhotoInfo(media, PhotoText::PixelSize));
    section.addText(1113, miGetPhotoInfo(media, PhotoText::Resolution));
    section.addText(67, miGetPhotoInfo(media, PhotoText::Format));
    return section;
}

static InspectorSection videoSection(const VextalItem &item, const tmMediaInfo &media)
{
    InspectorSection section(SectionID::Video, 329);
    const ItemDetails details = item.details();
    const QString exactRate = frameRateText(details.decimal(ItemDetail::FramesPerSecond));
    section.addText(117, miGetVideoString(VideoText::Duration, media));
    section.addText(63, miGetVideoString(VideoText::FrameSize, media));
    section.addText(1106, miGetVideoString(VideoText::AspectRatio, media));
    section.addText(140, miGetVideoString(VideoText::Container, media));
    section.addText(330, miGetVideoString(VideoText::Codec, media), Tag::Codec);
    section.addText(331, exactRate.isEmpty() ? miGetVideoString(VideoText::FrameRate, media) : exactRate);
    section.addText(2135, frameRateText(details.decimal(ItemDetail::SecondFrameRate)), Tag::CaptureFrameRate);
    section.addText(1081, itemText(item, u"VIDEOBitrateString"));
    section.addText(1073, item.VIDEOSubtitleInfo());
    section.addText(1074, item.copyVideoChannelData("\n"));
    section.addText(3017, details.text(ItemDetail::TimeCode));
    section.addText(2203, item.VIDEOChaptersString());
    return section;
}

static InspectorSection pagesSection(const VextalItem &item, const tmMediaInfo &media)
{
    InspectorSection section(SectionID::Pages, 276);
    section.addText(230, miGetMediaInfoStringRef(media, item.details()));
    return section;
}

static InspectorSection plainAudioSection(const tmMediaInfo &media)
{
    InspectorSection section(SectionID::Audio, 139);
    section.addText(117, miGetAudioString(AudioText::Duration, media));
    section.addText(118, miGetAudioString(AudioText::BitRate, media));
    section.addText(119, miGetAudioString(AudioText::SampleRate, media));
    section.addText(120, miGetAudioString(AudioText::Channels, media));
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
    InspectorSection section(SectionID::Audio, 139);
    const ItemDetails details = item.details();
    const auto text = [record = item.getID3DataPtr()](int which) { return mp3GetStringRef(record, which); };
    section.addText(110, text(Id3Text::Title), Tag::SongTitle);
    section.addText(117, itemText(item, u"mediaDurationString"));
    section.addText(111, text(Id3Text::Artist), Tag::Artist);
    section.addText(3110, details.text(ItemDetail::AlbumArtist));
    section.addText(153, text(Id3Text::Composer), Tag::Composer);
    section.addText(112, text(Id3Text::Album), Tag::Album);
    section.addText(113, text(Id3Text::Year), Tag::Year);
    section.addText(114, text(Id3Text::TrackOfCount));
    section.addText(3111, item.ID3DiskNumber());
    section.addText(115, text(Id3Text::Genre), Tag::Genre);
    section.addText(116, text(Id3Text::Encoder));
    section.addText(87, text(Id3Text::Comment));
    section.addText(118, text(Id3Text::BitRate));
    section.addText(119, text(Id3Text::SampleRate));
    if (const auto media = item.copyMediaInfoRecord(); media && media->tmmiType != 0)
        section.addText(120, miGetAudioString(AudioText::Channels, *media));
    section.addText(248, text(Id3Text::Lyrics));
    section.addText(2111, numberText(details.number(ItemDetail::BeatsPerMinute)));
    return section;
}

static InspectorSection exifSection(const VextalItem &item)
{
    InspectorSection section(SectionID::Exif, 229);
    const ItemDetails details = item.details();
    section.addText(230, item.exifTag(ExifText::ImageDescription));
    section.addText(231, item.exifTag(ExifText::CameraMake), Tag::CameraMaker);
    section.addText(232, item.exifTag(ExifText::CameraModel), Tag::CameraModel);
    section.addText(233, item.exifTag(ExifText::Software));
    section.addText(3109, numberText(details.number(ItemDetail::ShutterCount)));
    section.addText(843, item.exifTag(ExifTag::LensName), Tag::Lens);
    section.addText(234, item.exifTag(ExifText::Artist));
    section.addText(227, item.exifTag(ExifText::Copyright));
    section.addText(87, item.exifTag(ExifText::UserComment));
    section.addText(235, item.exifTag(ExifText::ImageId), Tag::ImageId);
    section.addText(236, item.exifTag(ExifText::FNumber));
    section.addText(237, item.exifTag(ExifText::ExposureTime));
    section.addText(3002, twoDecimals(details.decimal(ItemDetail::ExposureBias)));
    section.addText(238, item.exifTag(ExifText::FocalLength));
    section.addText(239, item.exifTag(ExifText::IsoSpeed));
    section.addText(3, item.exifTag(ExifText::Version));
    section.addText(2162, item.EXIFDateString(), Tag::ExifDate);
    if (const auto record = exifDataRecord::decodeNumbers(item.getEXIFDataPtr()); record && record->exifFlash)
        section.addText(242, item.exifTag(ExifText::Flash));
    section.addText(62, item.exifTag(ExifText::PositionDecimal), Tag::Position);
    section.addText(325, item.exifTag(ExifText::Altitude), Tag::Altitude);
    section.addText(354, item.exifTag(ExifText::Azimuth), Tag::ViewDirection);
    section.addText(337, item.iptcStringForType(IptcText::IccProfile));
    return section;
}

static bool isShown(const InspectorField &field)
{
    const bool standsWithCaption = field.tag == Tag::AltText || field.tag == Tag::ExtendedDescription;
    return sectionVisible(field.visibilityID) && (!standsWithCaption || isShown(*fieldWithTag(Tag::Caption)));
}

static void addXmpField(InspectorSection &section, const VextalItem &item, const InspectorField &field)
{
    if (!isShown(field))
        return;
    const int number = *field.iptcNumber;
    if (field.tag == Tag::Keywords) {
        section.addTokens(field.tag, item.xmpMixedKeywordsForDisplay());
    } else if (field.tag == Tag::People) {
        section.addTokens(field.tag, item.xmpPersonsArray());
    } else if (number == StringType::DigitalSource || number == StringType::DataMining) {
        // The address of a term in a vocabulary, which ends with the term.
        section.addText(field.title, item.iptcStringForType(number).section('/', -1));
    } else {
        section.addText(field.title, item.iptcStringForType(number), field.tag);
    }
}

static InspectorSection xmpSection(const VextalItem &item)
{
    InspectorSection section(SectionID::Xmp, 210);
    if (sectionVisible("XMPRatingID"))
        section.rows.append({.kind = InspectorRow::Kind::Rating,
            .title = StringFromTable(1100, 716),
            .number = item.rating()});
    for (const InspectorField &field : xmpFields())
        addXmpField(section, item, field);

    section.addHeading(StringFromTable(1100, 2012));
    for (const InspectorField &field : contactFields())
        addXmpField(section, item, field);
    if (section.rows.last().kind == InspectorRow::Kind::Heading)
        section.rows.removeLast();
    return section;
}

// Those that the database knows in its order, then the item's own.
static InspectorSection annotationsSection(const VextalItem &item)
{
    InspectorSection section(SectionID::Annotations, 1010);
    QStringList values;
    const QStringList names = item.xmpCustomFields(&values);
    if (names.isEmpty())
        return section;
    VXCoreDatabase *database = VXCoreDatabase::instance();
    const QStringList known = database ? database->annoationsFieldNames() : QStringList();
    for (const QString &name : known)
        section.addText(name, values.value(names.indexOf(name)), Tag::Annotation);
    for (qsizetype i = 0; i < names.size(); ++i) {
        if (!known.contains(names[i]))
            section.rows.append({.title = names[i], .text = values[i], .tag = Tag::Annotation});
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
    if (!item.getXMPDataPtr().isEmpty())
        sections += {xmpSection(item), annotationsSection(item)};
    return sections;
}
