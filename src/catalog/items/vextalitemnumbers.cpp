// Sizes, dates, and numbers of catalogs and catalog folders.
#include "catalog/items/realitem.h"

#include "catalog/library/folderdata.h"
#include "core/text/textformats.h"

namespace {

// The code of a number for each class of item, or 0 if the class doesn't have it.
struct StoredNumber {
    // Has no default and is used without a check for 0, unlike the other two, so every number
    // needs a code for catalogs.
    CatalogNumber::Code ofCatalog;
    FolderNumber::Code ofCatalogFolder = {};
    ItemNumber::Code ofItem = {};
};

// Picks the code by the class of the item. An empty result means that the class doesn't have the
// number, which callers can tell from a stored 0.
std::optional<quint64> storedNumber(const VextalItem &item, const StoredNumber &number)
{
    const RealItem real(item);
    if (real.isItem() && number.ofItem)
        return real.number(number.ofItem);
    if (real.isCatalog())
        return dbGetCatalogIntegerData(real.catID, number.ofCatalog);
    if (real.isCatalogFolder() && number.ofCatalogFolder)
        return dbGetCatFolderIntegerData(real.catID, number.ofCatalogFolder);
    return {};
}

// Audio CDs and their tracks don't have sizes or dates.
std::optional<quint64> fileSystemNumber(const VextalItem &item, const StoredNumber &number)
{
    return RealItem(item).isOfAudioCD() ? std::nullopt : storedNumber(item, number);
}

QDateTime dateOf(std::optional<quint64> seconds)
{
    // No number and a stored 0 both mean "no date", so the number is only dereferenced if there is
    // one.
    return seconds.value_or(0) ? convMacDateTimeToCFDateRef(MacSeconds(*seconds)) : QDateTime();
}

}

std::optional<quint64> VextalItem::size() const
{
    // The empty second code means that catalog folders have no size.
    return fileSystemNumber(*this, {CatalogNumber::UsedSize, {}, ItemNumber::Size});
}

QString VextalItem::sizeInMB() const
{
    if (const std::optional<quint64> bytes = size())
        return PMRStringMakeSizeString(*bytes);
    // These have no size that could be shown, so their text stays null. Other items without a
    // size, such as catalog folders, get the text for 0 bytes.
    const bool hasNone = RealItem(*this).isOfAudioCD() || isAlbum() || isAlbumGroup() || isSmartFolder()
        || isSmartFolderGroup();
    return hasNone ? QString() : PMRStringMakeSizeString(0);
}

QDateTime VextalItem::creationDate() const
{
    return dateOf(
        fileSystemNumber(*this, {CatalogNumber::Created, FolderNumber::Created, ItemNumber::Created}));
}

QDateTime VextalItem::modificationDate() const
{
    return dateOf(
        fileSystemNumber(*this, {CatalogNumber::Modified, FolderNumber::Modified, ItemNumber::Modified}));
}

// For loose files, size and duration come from size() and mediaDuration(), for the others straight
// from the numbers of the catalog item. Unknown types give 0.
qint64 VextalItem::numberForType(NumberType::Code type) const
{
    const RealItem real(*this);
    if (type == NumberType::Size)
        return qint64(isLooseFile() ? size().value_or(0) : real.number(ItemNumber::Size));
    if (type == NumberType::Duration)
        return qint64(isLooseFile() ? mediaDuration() : real.number(ItemNumber::Duration));
    if (type != NumberType::Created && type != NumberType::Modified)
        return 0;
    // In dateText(), -1 leaves the text empty in all cases, while 0 becomes "-" if a time is
    // wanted. Catalog folders get -1 here although creationDate() and modificationDate() do look
    // up a date for them.
    if (real.isCatalogFolder() || real.isOfAudioCD())
        return -1;
    return convCFDateRefToMacTime(type == NumberType::Created ? creationDate() : modificationDate());
}

// For a catalog folder, this method, catNumberOfFiles() and catNumberOfFolders() all return the
// same FolderNumber::Items. Single items have none of these counts and give an empty value.
std::optional<quint64> VextalItem::CATNumFilesFoldersAsNumber() const
{
    return storedNumber(*this, {CatalogNumber::Items, FolderNumber::Items});
}

std::optional<quint64> VextalItem::catNumberOfFiles() const
{
    return storedNumber(*this, {CatalogNumber::Files, FolderNumber::Items});
}

std::optional<quint64> VextalItem::catNumberOfFolders() const
{
    return storedNumber(*this, {CatalogNumber::Folders, FolderNumber::Items});
}

std::optional<quint64> VextalItem::CATFreeSpace() const
{
    return storedNumber(*this, {CatalogNumber::FreeSpace, FolderNumber::FreeSpace});
}

std::optional<quint64> VextalItem::CATVolSize() const
{
    // Only catalogs have this number, so catalog folders and items give an empty value.
    return storedNumber(*this, {CatalogNumber::VolumeSize});
}

QDateTime VextalItem::CATVolModDate() const
{
    return dateOf(storedNumber(*this, {CatalogNumber::VolumeModified}));
}

QDateTime VextalItem::CATLastUpdated() const
{
    return dateOf(storedNumber(*this, {CatalogNumber::Updated}));
}

QString VextalItem::barcode() const
{
    return isCatalog() ? dbGetCatalogString(itemID(), CatalogString::Barcode) : QString();
}
