/*
 * Reads an XML list of media files and adds them to catalogs for the volumes in their paths. The
 * top level is walked once, in file order: it supplies the names of custom fields and the path
 * divider, which items that come before them have to do without. A table maps the group and
 * element of a value to a small function that stores it in the item, and the item's values are
 * then turned into records. Finished items wait in a list so that their thumbnails can be decoded
 * together, and are then added to their folders.
 */
#include "catalog/records/exifvalues.h"
#include "catalog/records/fieldcodes.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "core/text/strings.h"
#include "core/values/datescanner.h"
#include "importers/lines/columnvalues.h"
#include "importers/markup/markup.h"
#include "importers/markup/markup.texts.h"
#include "importers/markup/xmlexport.h"
#include "importers/values/listedmedia.h"
#include "importers/values/listedpictures.h"

#include <QFileInfo>

namespace {

// The values of one media item.
struct IViewItem {
    QString path, thumbnail;
    ListedItem file;
    quint16 mediaType = 0; // MediaType
    quint16 width = 0, height = 0, depth = 0, pages = 0, duration = 0;
    quint32 framesInThousandSeconds = 0;
    exifDataRecord exif;
    // Set when a value from "MetaDataFields" was taken; without it, addRecords() adds no Exif
    // record.
    bool hasExif = false;
    iptcFullData iptc;
    QString product; // a song's title
};

using TakeValue = void (*)(IViewItem &, const QString &);

// The field is a template argument, so that each one has a plain function that fits into the table
// as a TakeValue.
template <auto member>
void takeNumber(IViewItem &item, const QString &text)
{
    item.*member = listedShortNumber(text);
}

template <IptcText::Code code>
void takeText(IViewItem &item, const QString &text)
{
    item.iptc.texts[code] = text;
}

// For elements that can occur several times: "sea" and then "sun" become one text with a carriage
// return between them.
void addToList(QString &list, const QString &text)
{
    if (!list.isEmpty())
        list += '\r';
    list += text;
}

void takeMediaType(IViewItem &item, const QString &text)
{
    // A type code has exactly four characters, so "PDF" gets a space at its end and "JPEG2" is cut
    // to "JPEG".
    const QString code = text.leftJustified(sizeof(quint32), ' ', true);
    item.mediaType = getMediaInfoTypeFromFileType(code);
    item.file.type = convStringToOSType(code);
}

void takeExifVersion(IViewItem &item, const QString &text)
{
    const bool isVersion = text.size() == QStringView(u"2.2").size();
    item.exif.exifVersion = isVersion ? listedExifVersion(text) : 0;
}

void takeCaptureDate(IViewItem &item, const QString &text)
{
    exifSetCaptureDate(item.exif, scanDate(text, "yyyy:MM:d HH:mm:ss"));
}

void takeRating(IViewItem &item, const QString &text)
{
    constexpr int mostStars = 5;
    item.iptc.rating = qMin<int>(listedShortNumber(text), mostStars);
}

void takeLabel(IViewItem &item, const QString &text)
{
    constexpr quint32 lastLabel = 15;
    const quint32 label = listedNumber(text);
    // A label above 15 is dropped, not lowered to 15 as a rating is lowered to its maximum: 16
    // gives 0.
    item.file.found.label = label <= lastLabel ? int(label) : 0;
}

void takeAltitude(IViewItem &item, const QString &text)
{
    // A text without a readable altitude gives 0. A leading minus sign is noted in a field of its
    // own.
    item.exif.exifGPSAltitude = exifConvGetGPSAltitudeFromString(text).value_or(0);
    item.exif.exifGPSBelowTheSea = text.startsWith('-');
}

// takeValue() uses the first row that has the group and element, without regard to capitals.
// Elements that aren't listed are ignored, so a new value needs a row here. If an element occurs
// again, its later text replaces the earlier one, except in the rows with addToList().
constexpr struct {
    QStringView group, element;
    TakeValue take;
} iViewValues[] = {
    {u"AssetProperties", u"Filepath", [](auto &item, auto &text) { item.path = text; }},
    {u"AssetProperties", u"Filename", [](auto &item, auto &text) { item.file.name = text; }},
    {u"AssetProperties", u"MediaType", takeMediaType},
    {u"AssetProperties", u"FileSize", [](auto &item, auto &text) { item.file.size = listedSize(text); }},
    {u"AssetProperties", u"Rating", takeRating},
    {u"AssetProperties", u"Label", takeLabel},
    {u"AssetProperties", u"Created",
        [](auto &item, auto &text) { item.file.created = convConvertiViewDateTime(text); }},
    {u"AssetProperties", u"Modified",
        [](auto &item, auto &text) { item.file.modified = convConvertiViewDateTime(text); }},
    {u"AssetProperties", u"ThumbnailSource", [](auto &item, auto &text) { item.thumbnail = text; }},

    {u"MediaProperties", u"Height", takeNumber<&IViewItem::height>},
    {u"MediaProperties", u"Width", takeNumber<&IViewItem::width>},
    {u"MediaProperties", u"Depth", takeNumber<&IViewItem::depth>},
    {u"MediaProperties", u"Pages", takeNumber<&IViewItem::pages>},
    {u"MediaProperties", u"AverageFrameRate",
        [](auto &item, auto &text) { item.framesInThousandSeconds = listedNumber(text); }},
    {u"MediaProperties", u"Duration", [](auto &item, auto &text) { item.duration = listedDuration(text); }},

    {u"MetaDataFields", u"ExifVersion", takeExifVersion},
    {u"MetaDataFields", u"Model",
        [](auto &item, auto &text) { item.exif.exifStrings[ExifText::CameraModel] = text; }},
    {u"MetaDataFields", u"Maker",
        [](auto &item, auto &text) { item.exif.exifStrings[ExifText::CameraMake] = text; }},
    {u"MetaDataFields", u"ISOSpeedRating",
        [](auto &item, auto &text) { item.exif.exifISOSpeedRating = listedShortNumber(text); }},
    {u"MetaDataFields", u"FocalLength",
        [](auto &item, auto &text) { item.exif.exifFocalLength = listedNumber(text); }},
    {u"MetaDataFields", u"ExposureTime",
        [](auto &item, auto &text) { item.exif.exifExposureTime = exifConvGetExposureTimeFromString(text); }},
    {u"MetaDataFields", u"CaptureDate", takeCaptureDate},
    {u"MetaDataFields", u"Aperture",
        [](auto &item, auto &text) { item.exif.exifFNumber = exifConvGetApertureFromString(text); }},
    {u"MetaDataFields", u"Lens", [](auto &item, auto &text) { item.exif.exifLensNameTemp = text; }},
    {u"MetaDataFields", u"Flash",
        [](auto &item, auto &text) { item.exif.exifFlash = text.startsWith("ON"); }},
    {u"MetaDataFields", u"Latitude",
        [](auto &item, auto &text) { item.exif.exifGPSLattitude = exifConvGetGPSDataFromString(text); }},
    {u"MetaDataFields", u"Longitude",
        [](auto &item, auto &text) { item.exif.exifGPSLongitude = exifConvGetGPSDataFromString(text); }},
    {u"MetaDataFields", u"Altitude", takeAltitude},

    {u"AnnotationFields", u"Caption", takeText<IptcText::Caption>},
    {u"AnnotationFields", u"Writer", takeText<IptcText::CaptionWriter>},
    {u"AnnotationFields", u"Source", takeText<IptcText::Source>},
    {u"AnnotationFields", u"Instructions", takeText<IptcText::Instructions>},
    {u"AnnotationFields", u"Copyright", takeText<IptcText::CopyrightNotice>},
    {u"AnnotationFields", u"City", takeText<IptcText::City>},
    {u"AnnotationFields", u"State", takeText<IptcText::State>},
    {u"AnnotationFields", u"Country", takeText<IptcText::Country>},
    {u"AnnotationFields", u"Headline", takeText<IptcText::Headline>},
    {u"AnnotationFields", u"Author", takeText<IptcText::Byline>},
    {u"AnnotationFields", u"AuthorTitle", takeText<IptcText::BylineTitle>},
    {u"AnnotationFields", u"Transmission", takeText<IptcText::TransmissionReference>},
    {u"AnnotationFields", u"Credit", takeText<IptcText::Credit>},
    {u"AnnotationFields", u"Fixture", [](auto &item, auto &text) { item.iptc.eventName = text; }},
    {u"AnnotationFields", u"Keyword",
        [](auto &item, auto &text) { addToList(item.iptc.texts[IptcText::Keywords], text); }},
    {u"AnnotationFields", u"Category",
        [](auto &item, auto &text) { addToList(item.iptc.texts[IptcText::Category], text); }},
    {u"AnnotationFields", u"People", [](auto &item, auto &text) { addToList(item.iptc.persons, text); }},
    {u"AnnotationFields", u"EventDate",
        [](auto &item, auto &text) { item.iptc.dateCreated = convConvertiViewDate(text); }},
    {u"AnnotationFields", u"Product", [](auto &item, auto &text) { item.product = text; }},
};

// Custom fields. Their names are listed only once: "UserField_3" has the third name.
void takeUserField(IViewItem &item, QStringView element, const QStringList &names, const QString &text)
{
    // "UserField_" has 10 characters, so "UserField_3" leaves "3", which is position 2 in the
    // names. A number that is missing, below 1 or above the count of names is ignored, as are
    // fields read before the names. Each field becomes a line such as "Client=Museum".
    constexpr qsizetype prefix = 10;
    const qint64 number = leadingNumber(element.mid(prefix)).value_or(0);
    if (number < 1 || number > names.size())
        return;
    QString &fields = item.iptc.customFields;
    fields += (fields.isEmpty() ? "" : "\n") + names[qsizetype(number - 1)] + '=' + text;
}

void takeValue(IViewItem &item, QStringView group, QStringView element, const QString &text)
{
    const auto isSame = [](QStringView a, QStringView b) {
        return a.size() == b.size() && a.compare(b, Qt::CaseInsensitive) == 0;
    };
    for (const auto &row : iViewValues) {
        if (!isSame(group, row.group) || !isSame(element, row.element))
            continue;
        row.take(item, text);
        // Compares the table's own group name, because the one from the file can have other
        // capitals.
        item.hasExif |= row.group == u"MetaDataFields";
        return;
    }
}

IViewItem itemHere(XmlExport &xml, const QStringList &userFields)
{
    IViewItem item;
    while (xml.readNextStartElement()) {
        // The name is copied, and isAt() asked, before the inner loop moves the stream on. That
        // loop ends at the group's end tag and the outer one at the item's, which leaves the
        // stream ready for the next item.
        const QString group = xml.name().toString();
        const bool isUserFields = xml.isAt(u"UserFields");
        while (xml.readNextStartElement()) {
            const QString element = xml.name().toString(), text = xml.textInside();
            // Custom fields are passed on even if they are empty; other empty texts leave the
            // default value in place.
            if (isUserFields)
                takeUserField(item, element, userFields, text);
            else if (!text.isEmpty())
                takeValue(item, group, element, text);
        }
    }
    return item;
}

tmMediaInfo mediaInfoOf(const IViewItem &item)
{
    constexpr quint32 thousand = 1000;
    tmMediaInfo info{.tmmiType = item.mediaType};
    const bool isVideo = miIsVideoMediaInfo(info), isAudio = miIsAudioMediaInfo(info);
    // The first value is the duration of a video or sound, the depth of a photo and the number of
    // pages of other media.
    info.tmmiSortValue1 = isVideo || isAudio ? item.duration
        : miIsPhotoMediaInfo(info)           ? item.depth
                                             : item.pages;
    // Width and height share one number: 640 by 480 gives 640 * 65536 + 480 = 41943520. The cast
    // has to come before the shift, because a quint16 would become a signed int, which is too
    // small for widths from 32768.
    info.tmmiSortValue2 = isAudio ? 0 : quint32(item.width) << 16 | item.height;
    // Whole frames only: 29970 gives 29.
    info.tmmiValue1 = isVideo ? item.framesInThousandSeconds / thousand : 0;
    return info;
}

// Fields that describe a photo are the tags of a song.
mp3CompressedTags songOf(IViewItem &item)
{
    mp3CompressedTags song;
    song.duration = item.duration;
    song.title = item.product;
    // The texts are taken out of the IPTC data, not copied, so that the record addRecords() adds
    // from it doesn't repeat them.
    song.artist = std::exchange(item.iptc.texts[IptcText::Byline], {});
    song.album = std::exchange(item.iptc.texts[IptcText::Headline], {});
    song.comment = std::exchange(item.iptc.texts[IptcText::Caption], {});
    return song;
}

void addRecords(IViewItem &item)
{
    ReaderResult &found = item.file.found;
    if (item.mediaType)
        found.mediaInfo = mediaInfoOf(item);
    if (miIsAudioMediaInfo({.tmmiType = item.mediaType}))
        found.add(ItemField::Id3, songOf(item).encode());
    if (item.hasExif)
        addListed(item.exif, found);
    // Has to come after songOf(), which removes a song's texts from this data.
    found.add(item.iptc);
}

struct IViewPlace {
    QString volume; // empty if the path has no volume
    QString folder;
};

// Splits "Disk:a:b.jpg", "D:\a\b.jpg" or "file:///Volumes/Disk/a/b.jpg".
IViewPlace placeOf(QString path, QChar divider)
{
    // With a colon or backslash, the first part is the volume if there is a divider at all:
    // "Disk:a:b.jpg" gives "Disk" and "a", while "b.jpg" gives two empty texts.
    bool hasVolume = path.contains(divider);
    if (divider == '/') {
        constexpr QLatin1StringView scheme("file://"), volumes("/Volumes/");
        if (path.startsWith(scheme, Qt::CaseInsensitive)) {
            const qsizetype start = path.indexOf('/', scheme.size()); // after "localhost"
            path = PMRStringFromUTF8(QByteArray::fromPercentEncoding(path.mid(start).toUtf8()));
        }
        // A path outside "/Volumes/" names no volume and is kept whole: "/Users/a/b.jpg" gives the
        // folder "/Users/a". Otherwise the prefix is cut off, so that the volume comes first as
        // with the other dividers.
        hasVolume = path.startsWith(volumes, Qt::CaseInsensitive);
        path = path.sliced(hasVolume ? volumes.size() : 0);
    }
    return hasVolume ? IViewPlace{path.section(divider, 0, 0), path.section(divider, 1, -2)}
                     : IViewPlace{{}, path.section(divider, 0, -2)};
}

// Good for one read, as the stream only moves forward. The volumes and the progress are kept by
// reference and must outlive the object.
class IViewExport {
public:
    IViewExport(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
        : m_xml(request.path)
        , m_file(request.path)
        , m_volumes(volumes)
        , m_progress(progress)
    {
    }

    ImportOutcome read()
    {
        if (!m_xml.readNextStartElement())
            return {ImportOutcome::OtherFormat, Text::InvalidXml()};
        if (!m_xml.isAt(u"CatalogType"))
            return {ImportOutcome::OtherFormat};
        bool hasCatalog = false, hasItems = false;
        while (!m_progress.isCancelled() && m_xml.readNextStartElement()) {
            if (m_xml.isAt(u"UserFieldList")) {
                while (m_xml.readNextStartElement())
                    m_userFields << m_xml.textInside();
            } else if (m_xml.isAt(u"MediaItemList")) {
                hasItems = true;
                readItems();
            } else {
                if (m_xml.isAt(u"Catalog")) {
                    hasCatalog = true;
                    m_divider = dividerOf(m_xml.attributes().value("pathType"));
                }
                m_xml.skipCurrentElement();
            }
        }
        // An XML error or Stop comes first, since a file that was read only in part can lack the
        // catalog or the items for that reason alone. A complete file needs both, and the message
        // tells which one is missing.
        if (m_xml.hasError() || m_progress.isCancelled() || (hasCatalog && hasItems))
            return m_xml.outcome();
        return {ImportOutcome::OtherFormat, hasCatalog ? Text::NoIViewMediaItems() : Text::NoIViewCatalog()};
    }

private:
    // Anything but MAC and DOS, even a missing value, means paths with slashes.
    static QChar dividerOf(QStringView pathType)
    {
        if (pathType.compare(u"MAC", Qt::CaseInsensitive) == 0)
            return ':';
        return pathType.compare(u"DOS", Qt::CaseInsensitive) == 0 ? '\\' : '/';
    }

    void readItems()
    {
        constexpr size_t itemsAtOnce = 256; // to decode their thumbnails in parallel
        QString name;
        for (quint64 count = 0; goesOn(m_progress, count, name) && m_xml.readNextStartElement(); ++count) {
            IViewItem item = itemHere(m_xml, m_userFields);
            name = item.file.name;
            // After an XML error, the item can be incomplete. Without a path, there is no telling
            // its volume and folder.
            if (item.path.isEmpty() || m_xml.hasError())
                continue;
            addRecords(item);
            m_waiting.push_back(std::move(item));
            if (m_waiting.size() == itemsAtOnce)
                addWaiting();
        }
        // Adds the rest, also after Stop: 600 items come in groups of 256, 256 and 88.
        addWaiting();
    }

    void addWaiting()
    {
        QStringList pictures;
        for (const IViewItem &item : m_waiting) {
            const QString name = QString(item.thumbnail).replace(m_divider, '/');
            // An item without a thumbnail still gets an entry, because the decoded thumbnails are
            // matched to the items by position.
            pictures << (name.isEmpty() ? QString() : pathInside(m_file.path(), name));
        }
        const std::vector<QByteArray> thumbnails = listedThumbnails(pictures, m_progress);
        for (size_t i = 0; i < m_waiting.size(); ++i) {
            m_waiting[i].file.found.thumbnail = thumbnails[i];
            add(m_waiting[i]);
        }
        m_waiting.clear();
    }

    void add(const IViewItem &item)
    {
        const IViewPlace place = placeOf(item.path, m_divider);
        // Files without a volume go to a catalog named after the export: "Photos.old.xml" gives
        // "Photos.old".
        ListedCatalog &catalog =
            m_volumes.volume(place.volume.isEmpty() ? m_file.completeBaseName() : place.volume);
        // Has to be tested before the file is added, as the catalog isn't empty afterwards. Later
        // files on the volume then leave the comment alone.
        if (catalog.isEmpty())
            catalog.setText(CatalogField::Comment, Text::ImportedFromIView());
        catalog.addFile(item.file, catalog.folderOfPath(place.folder, m_divider));
    }

    XmlExport m_xml;
    const QFileInfo m_file;
    ListedVolumes &m_volumes;
    Progress &m_progress;
    QChar m_divider = '/';
    QStringList m_userFields;
    std::vector<IViewItem> m_waiting;
};
}

ImportOutcome readIView(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    return IViewExport(request, volumes, progress).read();
}
