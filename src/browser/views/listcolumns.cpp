/*
 * Holds the table of columns that a list of items can show, and decides which of them appear. An
 * entry joins an identifier and a preference key with a group, a title, a width and the kind of
 * root it is meant for. isShownFor() combines the preference, from isSwitchedOn(), with the root,
 * judged by suits(), and makes one exception for duplicates. The other functions find a column by
 * its identifier, give titles to columns and groups, and switch a whole group on or off. Several
 * of them depend on the order of the table or of an enum.
 */
#include "browser/views/listcolumns.h"

#include "browser/views/views.texts.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "core/preferences/preferences.h"
#include "core/preferences/preferences.texts.h"
#include "core/text/common.texts.h"

using enum ListColumn::Group;
using enum ListColumn::Roots;
// These make the on and off states in the table readable among its many values.
static constexpr bool on = true, off = false;
// Columns with dates share one width, so they line up alike whichever date they show.
static constexpr int dateWidth = 210;

// The name must stay first: it is the one column without a preference key, and enableAllColumns()
// skips the first entry for that reason. Identifiers must be unique, because listColumnNamed()
// stops at the first match. An entry with {} for its title needs an edited string from Extra1 to
// Extra5, from which title() works out the name. Entries that end early leave their remaining
// members at the defaults of the struct.
static constexpr ListColumn columns[] = {
    {"name", nullptr, nullptr, General, Text::Name, 250, on},
    {"PATHCol", "PATHCol", "Path", General, Text::Path, 280, off, OfManyPlaces},
    {"catalogName", "catalogName", "CatName", General, Text::Catalog, 140, off, OfManyPlaces},
    {"size", "colSizeOn", "Size", General, Text::Size, 84, on},
    {"modificationDate", "colModifiedOn", "ModDate", General, Text::Modified, dateWidth, on},
    {"mediaInfoSortObject", "colMediaInfoOn", "MediaInfo", General, Text::MediaInformation, 190, on},
    {"starRatingString", "starRatingString", "Rating", General, Text::Rating, 88, on},
    {"label", "colLabelOn", "Label", General, Text::Label, 84, on},
    {"creationDate", "colCreatedOn", "CrDate", General, Text::Created, dateWidth, on},
    {"comment", "colCommentOn", "Comment", General, Text::Comment, 180, on, Any, StringType::Comment},
    {"filekind", "colKindOn", "Kind", General, Text::Kind, 130, off},
    {"fileNameSuffix", "fileNameSuffix", "FileSuffix", General, Text::Extension, 84, off},
    {"tags", "tags", "FinderTags", General, Text::Tags, 160, off},
    {"fileCheckMD5", "fileCheckMD5", "FileCheck", General, Text::FileCheck, 260, off},

    {"mediaWidthString", "mediaWidthString", "MediaWidth", Media, Text::Width, 72, off},
    {"mediaHeightString", "mediaHeightString", "MediaHeight", Media, Text::Height, 72, off},
    {"mediaDurationString", "mediaDurationString", "Duration", Media, Text::Duration, 88, off},
    {"EXIFColorProfile", "EXIFColorProfile", nullptr, Media, Text::ColorProfile, 150, off},
    {"ID3Bitrate", "colID3BitrateOn", "ID3Bitrate", Media, Text::BitRate, 96, off},
    {"audioChannels", "audioChannels", "Channels", Media, Text::Channels, 96, off},
    {"audioSampleRate", "audioSampleRate", "SampleRate", Media, Text::SampleRate, 104, off},
    {"ID3ISRC", "ID3ISRC", "ISRC", Media, Text::ISRC, 120, off},
    {"VIDEOBitrateNumber", "VIDEOBitrateNumber", "VideoBitrate", Media, Text::VideoBitRate, 116, off},
    {"VIDEOAudioChannelInfosSingleLine", "VIDEOAudioChannelInfosSingleLine", "VideoAudioChannels", Media,
        Text::AudioTracks, 160, off},
    {"VIDEOSubtitleInfo", "VIDEOSubtitleInfo", "VideoSubtitles", Media, Text::Subtitles, 140, off},
    {"SMPTETimeCode", "SMPTETimeCode", nullptr, Media, Text::TimeCode, 104, off},

    {"ID3Title", "colID3TitleOn", "ID3Title", ID3, Text::SongTitle, 160, on},
    {"ID3Album", "colID3AlbumOn", "ID3Album", ID3, Text::Album, 160, on},
    {"ID3Artist", "colID3ArtistOn", "ID3Artist", ID3, Text::Artist, 160, on},
    {"ID3Year", "colID3YearOn", "ID3Year", ID3, Text::Year, 64, off},
    {"ID3Genre", "colID3GenreOn", "ID3Genre", ID3, Text::Genre, 110, off},
    {"ID3Tracknumber", "colID3TrackNumberOn", "ID3TrackNum", ID3, Text::Track, 72, off},
    {"ID3Comment", "colID3CommentOn", "ID3Comment", ID3, Text::AudioComment, 160, off},
    {"ID3Lyrics", "colID3LyricsOn", "ID3Lyrics", ID3, Text::Lyrics, 200, off},
    {"ID3BPM", "ID3BPM", "AudioBPM", ID3, Text::BeatsPerMinute, 136, off},

    {"EXIFCrDate", "EXIFCrDate", "EXIFCapDate", EXIF, Text::CaptureDate, dateWidth, off},
    {"EXIFCameraMaker", "EXIFCameraMaker", "EXIFMaker", EXIF, Text::CameraMaker, 120, off},
    {"EXIFCameraModel", "EXIFCameraModel", "EXIFModel", EXIF, Text::CameraModel, 150, off},
    {"EXIFLensName", "EXIFLensName", "EXIFLens", EXIF, Text::Lens, 180, off},
    {"EXIFFStop", "EXIFFStop", "EXIFfstop", EXIF, Text::Aperture, 88, off},
    {"EXIFExposureTime", "EXIFExposureTime", "EXIFexpTime", EXIF, Text::ExposureTime, 116, off},
    {"EXIFFocalLength", "EXIFFocalLength", "EXIFFocLen", EXIF, Text::FocalLength, 104, off},
    {"EXIFISOSpeed", "EXIFISOSpeed", "EXIFISO", EXIF, Text::ISO, 64, off},
    {"EXIFFlash", "EXIFFlash", "EXIFFlash", EXIF, Text::Flash, 72, off},
    {"EXIFGPS", "EXIFGPS", "GPS", EXIF, Text::GPSPosition, 180, off},
    {"EXIFImageID", "EXIFImageID", "EXIFImageID", EXIF, Text::ImageID, 200, off},

    {"IPTCObjectName", "IPTCObjectName", "XMPName", IPTC, Text::Title, 160, off},
    {"XMPHeadline", "XMPHeadline", "XMPHeadline", IPTC, Text::Headline, 180, off},
    {"IPTCCaption", "IPTCCaption", "XMPCaption", IPTC, Text::Caption, 220, off},
    {"IPTCCaptionWriter", "IPTCCaptionWriter", "XMPCaptionWriter", IPTC, Text::CaptionWriter, 130, off},
    {"XMPAltTextString", "XMPAltTextString", nullptr, IPTC, Text::AlternativeText, 200, off},
    {"XMPExtendedDescrString", "XMPExtendedDescrString", nullptr, IPTC, Text::ExtendedDescription, 200, off},
    {"IPTCPersons", "IPTCPersons", "XMPPeople", IPTC, Text::People, 160, off},
    {"XMPDate", "XMPDate", "XMPDate", IPTC, Text::DateCreated, dateWidth, off},
    {"IPTCLocation", "IPTCLocation", "XMPLocation", IPTC, Text::Location, 130, off},
    {"IPTCCity", "IPTCCity", "XMPCity", IPTC, Text::City, 120, off},
    {"IPTCState", "IPTCState", "XMPState", IPTC, Text::StateOrProvince, 136, off},
    {"IPTCCountry", "IPTCCountry", "XMPCountry", IPTC, Text::Country, 120, off},
    {"IPTCCopyright", "IPTCCopyright", "XMPCopyright", IPTC, Text::Copyright, 160, off},
    {"IPTCUsageTerms", "IPTCUsageTerms", "XMPUsage", IPTC, Text::UsageTerms, 160, off},
    {"XMPCredit", "XMPCredit", "XMPCredit", IPTC, Text::Credit, 130, off},
    {"XMPSource", "XMPSource", "XMPSource", IPTC, Text::Source, 130, off},
    {"XMPInstructions", "XMPInstructions", "XMPInstructions", IPTC, Text::Instructions, 160, off},
    {"IPTCJobID", "IPTCJobID", "XMPJobID", IPTC, Text::JobID, 100, off},
    {"IPTCByline", "IPTCByline", "XMPByline", IPTC, Text::Creator, 130, off},
    {"XMPBylineTitle", "XMPBylineTitle", "XMPBylineTitle", IPTC, Text::CreatorJobTitle, 140, off},
    {"XMPContactAddress", "XMPContactAddress", "XMPContactAdress", IPTC, Text::ContactAddress, 160, off},
    {"XMPContactCity", "XMPContactCity", "XMPContactCity", IPTC, Text::ContactCity, 120, off},
    {"XMPContactState", "XMPContactState", "XMPContactState", IPTC, Text::ContactState, 130, off},
    {"XMPContactPostal", "XMPContactPostal", "XMPContactZIP", IPTC, Text::ContactPostalCode, 156, off},
    {"XMPContactCountry", "XMPContactCountry", "XMPContactCountry", IPTC, Text::ContactCountry, 136, off},
    {"XMPContactPhone", "XMPContactPhone", "XMPContactPhone", IPTC, Text::ContactPhone, 130, off},
    {"XMPContactEmail", "XMPContactEmail", "XMPContactEmail", IPTC, Text::ContactEmail, 170, off},
    {"XMPContactWebsite", "XMPContactWebsite", "XMPContactWebsite", IPTC, Text::ContactWebsite, 170, off},

    {"CATSerialNumber", "CATSerialNumber", "CATSerialNum", Catalog, Text::SerialNumber, 120, off,
        WithCatalogs, StringType::SerialNumber},
    {"CATLocation", "CATLocation", "CATLocation", Catalog, Text::CatalogLocation, 136, off, WithCatalogs,
        StringType::Location},
    {"CATExtra1", "CATExtra1", "CATExtra1", Catalog, {}, 130, off, WithCatalogs, StringType::Extra1},
    {"CATExtra2", "CATExtra2", "CATExtra2", Catalog, {}, 130, off, WithCatalogs, StringType::Extra2},
    {"CATExtra3", "CATExtra3", "CATExtra3", Catalog, {}, 130, off, WithCatalogs, StringType::Extra3},
    {"CATExtra4", "CATExtra4", "CATExtra4", Catalog, {}, 130, off, WithCatalogs, StringType::Extra4},
    {"CATExtra5", "CATExtra5", "CATExtra5", Catalog, {}, 130, off, WithCatalogs, StringType::Extra5},
    {"CATNumFilesFolders", "CATNumFilesFolders", "CATNumFF", Catalog, Text::FilesAndFolders, 132, off,
        WithCatalogs},
    {"CATFreeSpace", "CATFreeSpace", "CATFree", Catalog, Text::FreeSpace, 100, off, WithCatalogs},
    {"CATLastUpdated", "CATLastUpdated", "CatLastUpdated", Catalog, Text::LastUpdated, dateWidth, off},
};

std::span<const ListColumn> listColumns()
{
    // The table is static, so the span and pointers to its columns stay valid as long as the
    // program runs.
    return columns;
}

int listColumnNamed(const QString &identifier)
{
    // Compares the identifier, not the preference key, and case matters: "size" is found,
    // "colSizeOn" is not.
    const auto found = std::ranges::find_if(
        columns, [&](const ListColumn &column) { return identifier == QLatin1String(column.identifier); });
    // The result is an index into listColumns(), so "name" gives 0 and "size" gives 3. Callers
    // must check for -1 before they use it.
    return found == std::end(columns) ? -1 : int(found - columns);
}

QString ListColumn::title() const
{
    // Fixed titles are looked up at each call. What follows is only for the extra fields, whose
    // names come from the preferences.
    if (titleText)
        return titleText();
    // Relies on Extra1 to Extra5 having consecutive values. For CATExtra3 the field is 2: the
    // preferences count from 1 and are asked for name 3, while the default names count from 0 and
    // are read at 2.
    const int field = editedString - StringType::Extra1;
    const QString name = prefGetExtraFieldName(field + 1);
    // An extra field without a name of its own still gets a heading.
    return name.isEmpty() ? Text::ExtraFieldNames[field] : name;
}

bool ListColumn::isSwitchedOn() const
{
    // Without a key there is nothing to look up, so the name column is always on. The test must
    // come first, as it keeps preference() from being called for such a column.
    return !preferenceKey || preference().get();
}

bool ListColumn::suits(const VextalItem *root) const
{
    // Unrestricted columns suit every root, even a null one. With no root, restricted columns are
    // left out, and the code below can use the pointer.
    if (roots == Any || !root)
        return roots == Any;
    const quint32 rootClass = root->itemClass();
    // Found sets and the list of duplicates accept both kinds of restricted column, whatever the
    // tests below would say.
    if (root->isFoundSet() || rootClass == ItemClass::DuplicatesRoot)
        return true;
    // PATHCol therefore suits an album but not the library, while CATLocation suits the library or
    // a catalog folder but not an album that is neither.
    return roots == OfManyPlaces ? root->isAlbum()
                                 : root->isCatalogFolder() || rootClass == ItemClass::Library;
}

// Without their folders, duplicates would look the same.
bool ListColumn::isShownFor(const VextalItem *root) const
{
    // Applies to the columns marked OfManyPlaces, which are the path and the catalog. The test for
    // null has to come before the class is read.
    const bool isNeeded = roots == OfManyPlaces && root && root->itemClass() == ItemClass::DuplicatesRoot;
    // The exception overrides a preference that is off: duplicates show the path even then,
    // whereas a found set shows it only if it is switched on.
    return isNeeded || (isSwitchedOn() && suits(root));
}

QString titleOfColumns(ListColumn::Group group)
{
    // The titles must be in the order of the Group enum, whose value is used as the index. A group
    // added there needs a title here, or the index would run past the end.
    static constexpr TextID titles[] = {
        Text::GeneralColumns, Text::MediaColumns, Text::AudioTags, Text::EXIF, Text::XMP, Text::Catalogs};
    // The array holds IDs rather than finished strings, so the text is fetched when the title is
    // asked for.
    return titles[int(group)]();
}

void enableAllColumns(ListColumn::Group group, bool enable)
{
    // Starts after the name, which has no preference to set. Switching off the General group
    // therefore still leaves the name visible.
    for (const ListColumn &column : listColumns().subspan(1)) {
        // Sets the preference whether or not the column suits the root on show. A catalog column
        // switched on here may thus appear only later, when isShownFor() is asked about a root
        // that suits it.
        if (column.group == group)
            column.preference().set(enable);
    }
}
