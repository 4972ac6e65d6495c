// Names and descriptions of items.
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"

#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderdata.h"
#include "catalog/media/filekinds.h"
#include "catalog/media/kindtext.h"
#include "catalog/media/mediatexts.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/metadatafields.h"
#include "core/preferences/preferences.h"
#include "core/text/textformats.h"

#include <QColor>

namespace {

// Texts that are stored as they are shown, with their code for each class of item, or 0 if the class doesn't
// have it.
struct StoredText {
    StringType::Code type;
    ItemString::Code ofItem;
    CatalogString::Code ofCatalog = {};
    FolderString::Code ofCatalogFolder = {};
};
// stringForType() looks here first, so a type in this table never reaches the later lookups or the
// switch.
constexpr StoredText storedTexts[] = {
    {StringType::Kind, ItemString::Kind, CatalogString::MediaType},
    {StringType::MediaInfo, ItemString::MediaInfo, CatalogString::MediaDescription},
    {StringType::Comment, ItemString::Comment, CatalogString::Comment, FolderString::Comment},
    {StringType::Label, ItemString::LabelName, CatalogString::LabelName, FolderString::LabelName},
    {StringType::Position, ItemString::GpsPosition},
    {StringType::Checksum, ItemString::Checksum},
    {StringType::Lyrics, ItemString::Lyrics},
    {StringType::Excerpt, ItemString::TextExcerpt},
    {StringType::CataloguedFolder, {}, CatalogString::FolderPath},
    {StringType::Version, ItemString::Version},
};

QString storedText(const RealItem &real, const StoredText &text)
{
    if (real.isCatalog() && text.ofCatalog)
        return dbGetCatalogString(real.catID, text.ofCatalog);
    if (real.isCatalogFolder() && text.ofCatalogFolder)
        return dbGetCatalogFolderString(real.catID, text.ofCatalogFolder);
    // Catalogs and catalog folders without a code of their own also end up here, not just items.
    return text.ofItem ? real.string(text.ofItem) : QString();
}

QString sizeText(const VextalItem &item)
{
    // size() gives nothing for audio CDs, so their size comes from a text stored with the catalog.
    if (item.isAudioCD())
        return dbGetCatalogString(item.catalogID(), CatalogString::ShortSize);
    const std::optional<quint64> bytes = item.size();
    return bytes ? PMRStringMakeSizeString(*bytes) : QString();
}

QString dateText(const VextalItem &item, StringType::Code type)
{
    const bool isModified = type == StringType::Modified || type == StringType::ModifiedDay;
    const bool withTime = type == StringType::Created || type == StringType::Modified;
    const qint64 seconds = item.numberForType(isModified ? NumberType::Modified : NumberType::Created);
    // A date of 0 is unknown and shows as "-" next to other dates with a time, but as nothing
    // where only the day is wanted. The -1 from numberForType() never shows anything.
    if (seconds <= 0)
        return seconds == 0 && withTime ? "-" : QString();
    return PMRStringMakeDateTimeString(MacSeconds(seconds), withTime, type != StringType::CreatedDayShort);
}

QString pixelsText(const QString &before, const tmMediaInfo &info)
{
    const QString pixels = PMRStringMakeGroupedNumberString(miGetWidth(info)) + " x "
        + PMRStringMakeGroupedNumberString(miGetHeight(info));
    return before.isEmpty() ? pixels : before + ", " + pixels;
}

// Returns nothing if the size is more useful.
std::optional<QString> mediaSummary(const VextalItem &item, const tmMediaInfo &info)
{
    // FITS images are left out here and get the general media text at the end.
    if (miIsPhotoMediaInfo(info) && info.tmmiType != MediaType::Fits) {
        const QString exposure = item.EXIFSummary();
        // A text of a single character isn't counted as exposure data, and the pixels are then
        // shown alone.
        if (exposure.size() > 1)
            return pixelsText(exposure, info);
        // A null string is not the same as std::nullopt: objectInfoString() takes it as the answer
        // and doesn't go on to the size. A photo with an unknown width or height therefore shows
        // nothing.
        return miGetWidth(info) && miGetHeight(info) ? pixelsText({}, info) : QString();
    }
    if (miIsVideoMediaInfo(info)) {
        // Raw streams and clips of some cameras have no duration.
        const auto seconds = quint32(item.mediaDuration());
        return pixelsText(seconds ? PMRStringMakeDurationString(seconds) : QString(), info);
    }
    const QString text = miGetMediaInfoStringRef(info, item.details());
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

}

QString VextalItem::name() const
{
    const RealItem real(*this);
    switch (real.theClass) {
    case ItemClass::Item:
        return real.string(ItemString::NumberedName);
    case ItemClass::Catalog:
        return dbGetCatalogString(real.catID, CatalogString::Name);
    case ItemClass::CatalogFolder:
        // Folder 0 is the root of all catalog folders and gets a fixed title instead of a stored
        // name.
        return real.catID ? dbGetCatalogFolderString(real.catID, FolderString::Name) : Text::CatalogsGroup();
    case ItemClass::SmartFoldersRoot:
        return Text::SmartFoldersGroup();
    case ItemClass::AlbumsRoot:
        return Text::AlbumsGroup();
    case ItemClass::FoundSet:
        return Text::FoundItems();
    }
    return {};
}

QString VextalItem::fileName() const
{
    return RealItem(*this).string(ItemString::NameOnDisk);
}

QString VextalItem::nameNoSuffix() const
{
    const QString whole = name();
    // The suffix is a view that doesn't own its characters, so the name has to stay in a variable
    // as long as the suffix is in use.
    const QStringView suffix = pathExtension(whole);
    // People may have given the item a name without a suffix in the catalog, such as "Dr. Smith".
    const bool isSuffix = !suffix.isEmpty()
        && (fileKinds(whole) || suffix.compare(pathExtension(fileName()), Qt::CaseInsensitive) == 0);
    // The extra character is the dot: "photo.jpg" has a suffix of 3 characters, so 4 are cut and
    // "photo" remains.
    return isSuffix ? whole.chopped(suffix.size() + 1) : whole;
}

QString VextalItem::fileNameSuffix() const
{
    return pathExtension(fileName()).toString().toUpper();
}

QString VextalItem::catalogName() const
{
    // A catalog isn't inside another one, so it has no catalog name here; its own name comes from
    // name().
    const quint32 catalog = isCatalog() ? noID : catalogID();
    return catalog == noID ? QString() : dbGetCatalogString(catalog, CatalogString::Name);
}

// The lookups run in a fixed order and the first that knows the type answers: stored texts, IPTC
// texts, details, disc fields of the catalog, and finally the switch for texts that have to be put
// together.
QString VextalItem::stringForType(StringType::Code type) const
{
    const RealItem real(*this);
    if (const auto stored = std::ranges::find(storedTexts, type, &StoredText::type);
        stored != std::end(storedTexts))
        return storedText(real, *stored);
    if (const std::optional<IptcText::Code> iptc = iptcTextOf(type))
        return iptcStringForType(*iptc);
    // A metadata field without a detail isn't answered here and goes on to the steps below.
    if (const MetadataField *field = metadataField(type); field && field->detail)
        return detailString(*field->detail);
    // Relies on the codes from SerialNumber to DiscYear having no others in between, since every
    // code in this range is passed to catalogStringOf().
    if (type >= StringType::SerialNumber && type <= StringType::DiscYear)
        return real.hasCatalog() ? dbGetCatalogString(real.catID, catalogStringOf(type)) : QString();

    switch (type) {
    case StringType::PlainName:
        // For tracks, name() would return the numbered name, so the plain one is read directly.
        return isAudioTrack() ? real.string(ItemString::Name) : name();
    case StringType::Name:
        return name();
    case StringType::Size:
        return sizeText(*this);
    case StringType::PathWithMounting:
    case StringType::Path:
        return currentPath(type == StringType::PathWithMounting);
    case StringType::Created:
    case StringType::Modified:
    case StringType::CreatedDay:
    case StringType::CreatedDayShort:
    case StringType::ModifiedDay:
        return dateText(*this, type);
    case StringType::ObjectInfo:
        return objectInfoString();
    case StringType::BestPath: {
        const QString onDisk = realFinderPath();
        // If there is no path on disk, the path inside the catalog is shown, with the volume name
        // in front so that it is still clear where the item belongs.
        return onDisk.isNull() ? pathInCatalog(true, true) : onDisk;
    }
    case StringType::CatalogUuid:
        return real.isCatalog() ? dbGetCatalogUUID(real.catID) : QString();
    default:
        return {};
    }
}

QString VextalItem::comment() const
{
    const QString text = stringForType(StringType::Comment);
    // Turns an empty text into a null one, so callers can test for a missing comment with
    // isNull().
    return text.isEmpty() ? QString() : text;
}

QString VextalItem::fileCheckBEXT() const
{
    return miBroadcastWaveID(ID3Tag(Id3Text::Comment));
}

// Picks the most telling text for the kind of item: the media type for an audio CD with a known
// duration, the number of catalogs for a catalog folder, the media summary for media files, and
// the size for the rest.
QString VextalItem::objectInfoString() const
{
    if (isAudioCD() && !dbGetCatalogString(catalogID(), CatalogString::DiscDuration).isEmpty())
        return dbCatalogGetMediaTypeString(catalogID());
    if (isCatalogFolder())
        return QString::number(dbCountCatsInFolder(itemID()));
    if (const std::optional<tmMediaInfo> info = copyMediaInfoRecord()) {
        if (const std::optional<QString> summary = mediaSummary(*this, *info))
            return *summary;
    }
    // Reached if there is no media info or if mediaSummary() returned std::nullopt. Items without
    // a size, such as audio CDs, end with a null string.
    const std::optional<quint64> bytes = size();
    return bytes ? PMRStringMakeSizeString(*bytes) : QString();
}

int VextalItem::currentLabelIndex() const
{
    const RealItem real(*this);
    if (real.isItem())
        return dbGetCatItemLabel(real.catID, real.catItemID);
    if (real.isCatalog())
        return dbGetCatalogLabel(real.catID);
    // Classes that can't have a label count as index 0, which labelColor() then looks up like any
    // other.
    return real.isCatalogFolder() ? dbGetCatFolderLabel(real.catID) : 0;
}

QColor VextalItem::labelColor() const
{
    return VXPrefsManager::singleton().labelColorForIndex(currentLabelIndex());
}
