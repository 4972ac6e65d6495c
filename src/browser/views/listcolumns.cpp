#include "browser/views/listcolumns.h"

#include "catalog/items/vextalitem.h"
#include "core/preferences/preferences.h"
#include "core/text/texts.h"

using enum ListColumn::Group;
using enum ListColumn::Roots;
static constexpr bool on = true, off = false;
static constexpr int dateWidth = 156;

static constexpr ListColumn columns[] = {
    {"name", nullptr, nullptr, General, 12, 250, on},
    {"PATHCol", "PATHCol", "Path", General, 245, 280, off, OfManyPlaces},
    {"catalogName", "catalogName", "CatName", General, 266, 140, off, OfManyPlaces},
    {"size", "colSizeOn", "Size", General, 63, 84, on},
    {"modificationDate", "colModifiedOn", "ModDate", General, 65, dateWidth, on},
    {"mediaInfoSortObject", "colMediaInfoOn", "MediaInfo", General, 4700, 190, on},
    {"starRatingString", "starRatingString", "Rating", General, 716, 88, on},
    {"label", "colLabelOn", "Label", General, 79, 84, on},
    {"creationDate", "colCreatedOn", "CrDate", General, 64, dateWidth, on},
    {"comment", "colCommentOn", "Comment", General, 87, 180, on, Any, StringType::Comment},
    {"filekind", "colKindOn", "Kind", General, 61, 130, off},
    {"fileNameSuffix", "fileNameSuffix", "FileSuffix", General, 4701, 84, off},
    {"tags", "tags", "FinderTags", General, 501, 160, off},
    {"fileCheckMD5", "fileCheckMD5", "FileCheck", General, 287, 260, off},

    {"mediaWidthString", "mediaWidthString", "MediaWidth", Media, 661, 72, off},
    {"mediaHeightString", "mediaHeightString", "MediaHeight", Media, 660, 72, off},
    {"mediaDurationString", "mediaDurationString", "Duration", Media, 117, 88, off},
    {"EXIFColorProfile", "EXIFColorProfile", nullptr, Media, 337, 150, off},
    {"ID3Bitrate", "colID3BitrateOn", "ID3Bitrate", Media, 118, 96, off},
    {"audioChannels", "audioChannels", "Channels", Media, 120, 96, off},
    {"audioSampleRate", "audioSampleRate", "SampleRate", Media, 119, 104, off},
    {"ID3ISRC", "ID3ISRC", "ISRC", Media, 502, 120, off},
    {"VIDEOBitrateNumber", "VIDEOBitrateNumber", "VideoBitrate", Media, 1081, 116, off},
    {"VIDEOAudioChannelInfosSingleLine", "VIDEOAudioChannelInfosSingleLine", "VideoAudioChannels", Media,
        1074, 160, off},
    {"VIDEOSubtitleInfo", "VIDEOSubtitleInfo", "VideoSubtitles", Media, 1073, 140, off},
    {"SMPTETimeCode", "SMPTETimeCode", nullptr, Media, 3017, 104, off},

    {"ID3Title", "colID3TitleOn", "ID3Title", ID3, 4702, 160, on},
    {"ID3Album", "colID3AlbumOn", "ID3Album", ID3, 112, 160, on},
    {"ID3Artist", "colID3ArtistOn", "ID3Artist", ID3, 111, 160, on},
    {"ID3Year", "colID3YearOn", "ID3Year", ID3, 113, 64, off},
    {"ID3Genre", "colID3GenreOn", "ID3Genre", ID3, 115, 110, off},
    {"ID3Tracknumber", "colID3TrackNumberOn", "ID3TrackNum", ID3, 114, 72, off},
    {"ID3Comment", "colID3CommentOn", "ID3Comment", ID3, 4703, 160, off},
    {"ID3Lyrics", "colID3LyricsOn", "ID3Lyrics", ID3, 248, 200, off},
    {"ID3BPM", "ID3BPM", "AudioBPM", ID3, 2111, 136, off},

    {"EXIFCrDate", "EXIFCrDate", "EXIFCapDate", EXIF, 2162, dateWidth, off},
    {"EXIFCameraMaker", "EXIFCameraMaker", "EXIFMaker", EXIF, 231, 120, off},
    {"EXIFCameraModel", "EXIFCameraModel", "EXIFModel", EXIF, 232, 150, off},
    {"EXIFLensName", "EXIFLensName", "EXIFLens", EXIF, 843, 180, off},
    {"EXIFFStop", "EXIFFStop", "EXIFfstop", EXIF, 236, 88, off},
    {"EXIFExposureTime", "EXIFExposureTime", "EXIFexpTime", EXIF, 237, 116, off},
    {"EXIFFocalLength", "EXIFFocalLength", "EXIFFocLen", EXIF, 238, 104, off},
    {"EXIFISOSpeed", "EXIFISOSpeed", "EXIFISO", EXIF, 239, 64, off},
    {"EXIFFlash", "EXIFFlash", "EXIFFlash", EXIF, 242, 72, off},
    {"EXIFGPS", "EXIFGPS", "GPS", EXIF, 309, 180, off},
    {"EXIFImageID", "EXIFImageID", "EXIFImageID", EXIF, 235, 200, off},

    {"IPTCObjectName", "IPTCObjectName", "XMPName", IPTC, 214, 160, off},
    {"XMPHeadline", "XMPHeadline", "XMPHeadline", IPTC, 213, 180, off},
    {"IPTCCaption", "IPTCCaption", "XMPCaption", IPTC, 211, 220, off},
    {"IPTCCaptionWriter", "IPTCCaptionWriter", "XMPCaptionWriter", IPTC, 212, 130, off},
    {"XMPAltTextString", "XMPAltTextString", nullptr, IPTC, 2074, 200, off},
    {"XMPExtendedDescrString", "XMPExtendedDescrString", nullptr, IPTC, 2075, 200, off},
    {"IPTCPersons", "IPTCPersons", "XMPPeople", IPTC, 856, 160, off},
    {"XMPDate", "XMPDate", "XMPDate", IPTC, 222, dateWidth, off},
    {"IPTCLocation", "IPTCLocation", "XMPLocation", IPTC, 338, 130, off},
    {"IPTCCity", "IPTCCity", "XMPCity", IPTC, 223, 120, off},
    {"IPTCState", "IPTCState", "XMPState", IPTC, 224, 136, off},
    {"IPTCCountry", "IPTCCountry", "XMPCountry", IPTC, 225, 120, off},
    {"IPTCCopyright", "IPTCCopyright", "XMPCopyright", IPTC, 227, 160, off},
    {"IPTCUsageTerms", "IPTCUsageTerms", "XMPUsage", IPTC, 339, 160, off},
    {"XMPCredit", "XMPCredit", "XMPCredit", IPTC, 219, 130, off},
    {"XMPSource", "XMPSource", "XMPSource", IPTC, 220, 130, off},
    {"XMPInstructions", "XMPInstructions", "XMPInstructions", IPTC, 221, 160, off},
    {"IPTCJobID", "IPTCJobID", "XMPJobID", IPTC, 1080, 100, off},
    {"IPTCByline", "IPTCByline", "XMPByline", IPTC, 217, 130, off},
    {"XMPBylineTitle", "XMPBylineTitle", "XMPBylineTitle", IPTC, 218, 140, off},
    {"XMPContactAddress", "XMPContactAddress", "XMPContactAdress", IPTC, 4704, 160, off},
    {"XMPContactCity", "XMPContactCity", "XMPContactCity", IPTC, 4705, 120, off},
    {"XMPContactState", "XMPContactState", "XMPContactState", IPTC, 4706, 130, off},
    {"XMPContactPostal", "XMPContactPostal", "XMPContactZIP", IPTC, 4707, 156, off},
    {"XMPContactCountry", "XMPContactCountry", "XMPContactCountry", IPTC, 4708, 136, off},
    {"XMPContactPhone", "XMPContactPhone", "XMPContactPhone", IPTC, 4709, 130, off},
    {"XMPContactEmail", "XMPContactEmail", "XMPContactEmail", IPTC, 4710, 170, off},
    {"XMPContactWebsite", "XMPContactWebsite", "XMPContactWebsite", IPTC, 4711, 170, off},

    {"CATSerialNumber", "CATSerialNumber", "CATSerialNum", Catalog, 253, 120, off, WithCatalogs,
        StringType::SerialNumber},
    {"CATLocation", "CATLocation", "CATLocation", Catalog, 4712, 136, off, WithCatalogs,
        StringType::Location},
    {"CATExtra1", "CATExtra1", "CATExtra1", Catalog, 0, 130, off, WithCatalogs, StringType::Extra1},
    {"CATExtra2", "CATExtra2", "CATExtra2", Catalog, 0, 130, off, WithCatalogs, StringType::Extra1 + 1},
    {"CATExtra3", "CATExtra3", "CATExtra3", Catalog, 0, 130, off, WithCatalogs, StringType::Extra1 + 2},
    {"CATExtra4", "CATExtra4", "CATExtra4", Catalog, 0, 130, off, WithCatalogs, StringType::Extra1 + 3},
    {"CATExtra5", "CATExtra5", "CATExtra5", Catalog, 0, 130, off, WithCatalogs, StringType::Extra5},
    {"CATNumFilesFolders", "CATNumFilesFolders", "CATNumFF", Catalog, 4713, 132, off, WithCatalogs},
    {"CATFreeSpace", "CATFreeSpace", "CATFree", Catalog, 4714, 100, off, WithCatalogs},
    {"CATLastUpdated", "CATLastUpdated", "CatLastUpdated", Catalog, 4715, dateWidth, off},
};

std::span<const ListColumn> listColumns()
{
    return columns;
}

int listColumnNamed(const QString &identifier)
{
    const auto found = std::ranges::find_if(
        columns, [&](const ListColumn &column) { return identifier == QLatin1String(column.identifier); });
    return found == std::end(columns) ? -1 : int(found - columns);
}

QString ListColumn::title() const
{
    constexpr int firstExtraFieldText = 110;
    if (titleText)
        return StringFromTable(1100, titleText);
    const int field = editedString - StringType::Extra1;
    const QString name = prefGetExtraFieldName(field + 1);
    return name.isEmpty() ? StringFromTable(1001, firstExtraFieldText + field) : name;
}

bool ListColumn::isSwitchedOn() const
{
    return !preferenceKey || VXPrefsManager::singleton().prefGetBOOL(preferenceKey, isOnByDefault);
}

bool ListColumn::suits(const VextalItem *root) const
{
    if (roots == Any || !root)
        return roots == Any;
    const quint32 rootClass = root->itemClass();
    if (root->isFoundSet() || rootClass == ItemClass::DuplicatesRoot)
        return true;
    return roots == OfManyPlaces ? root->isAlbum()
                                 : root->isCatalogFolder() || rootClass == ItemClass::Library;
}

void registerListColumnDefaults()
{
    QVariantHash defaults;
    for (const ListColumn &column : listColumns().subspan(1))
        defaults.insert(column.preferenceKey, column.isOnByDefault);
    UserDefaults::standard().registerDefaults(defaults);
}

void enableAllColumns(ListColumn::Group group, bool enable)
{
    for (const ListColumn &column : listColumns().subspan(1)) {
        if (column.group == group)
            VXPrefsManager::singleton().prefSetBOOL(enable, column.preferenceKey);
    }
}
