/*
 * Provides the texts shown for a catalog, chosen by a selector, and stores those that people can
 * edit. Two tables drive it: madeTexts computes texts from the catalog's block and fields, while
 * storedTexts maps selectors directly to UTF-8 fields. Reading searches madeTexts first and then
 * storedTexts; writing knows only storedTexts. Both tables mark rows that make sense only for
 * audio CDs or only for other media, and reading gives null for a row that doesn't suit the
 * catalog.
 */
#include "catalog/library/catalogdata.h"

#include "catalog/library/library.texts.h"
#include "catalog/records/audiodisc.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"
#include "core/text/strings.h"
#include "core/text/textformats.h"
#include "core/values/conversions.h"

namespace {
// Holds a copy of the catalog's block, so that the rows can use its members directly, but only a
// reference to the catalog itself. The catalog must therefore outlive it; dbGetCatalogString
// ensures this with its CatalogRef.
struct Facts : dbmemCatBlock {
    const Catalog &catalog;

    bool isAudioCD() const { return mVolumeType == VolumeType::AudioCD; }
    bool isFolder() const { return mMoreFlags & CatalogFlag::FolderCatalog; }
    QString text(quint32 field) const // decoded as this catalog requires
    {
        const QByteArray bytes = catalog.field(field);
        return mMoreFlags & CatalogFlag::Utf8 ? PMRStringFromUTF8(bytes) : PMRStringFromMacRoman(bytes);
    }
};
using Of = const Facts &;

// A time of 0 means that none is known and gives "-".
QString date(MacSeconds seconds)
{
    return seconds ? PMRStringMakeDateTimeString(seconds, true, true) : "-";
}

// Null if the catalog has no data about an audio disc.
QString discDuration(Of c)
{
    const QByteArray disc = c.catalog.field(CatalogField::AudioDisc);
    return disc.isEmpty() ? QString() : PMRStringMakeDurationString(AudioDisc::decode(disc).seconds);
}

QString mediaDescription(Of c)
{
    if (!c.isAudioCD()) {
        const QString type = confMediatypeToString(c.mVolumeType, c.isFolder());
        return type.isNull() ? Text::UnknownMedium() : type;
    }
    QString text = discDuration(c);
    // Genre and year are in storedTexts, so this call back into dbGetCatalogString can't lead here
    // again. With "Jazz" and "1998", the duration is followed by ", Jazz, 1998"; an empty one is
    // left out with its comma.
    for (CatalogString::Code selector : {CatalogString::Genre, CatalogString::Year}) {
        if (const QString more = dbGetCatalogString(c.mCatID, selector); !more.isEmpty())
            text += ", " + more;
    }
    return text;
}

QString usedSpace(Of c)
{
    // A recorded content size takes precedence over the difference between the volume's size and
    // its free space.
    const QByteArray contentSize = c.catalog.field(CatalogField::ContentSize);
    if (!contentSize.isEmpty())
        return PMRStringMakeSizeWithByteCountString(ByteReader(contentSize).u64());
    // With a size of 500 and 120 free, 380 are used. With 600 free the numbers contradict each
    // other, and the result is null rather than a meaningless difference.
    return c.mFreeSpaceOnVolume > c.mSizeOfVolume
        ? QString()
        : PMRStringMakeSizeWithByteCountString(c.mSizeOfVolume - c.mFreeSpaceOnVolume);
}

QString folderPath(Of c)
{
    // The field separates folders with colons, and a name in it can contain a slash. Split first
    // and swap the characters within the names, or both kinds of slashes would get mixed up:
    // "Music:AC/DC" becomes "Music/AC:DC".
    QStringList names = PMRStringFromUTF8(c.catalog.field(CatalogField::FolderPath)).split(':');
    const QString path = names.replaceInStrings("/", ":").join('/');
    if (!c.isFolder() || path.isEmpty())
        return {};
    const QString volume = c.text(CatalogField::VolumeName);
    // The stored path may or may not begin with the volume. On the volume "Disk", both
    // "Disk:Music" and "Music" give "Disk/Music".
    return path.startsWith(volume, Qt::CaseInsensitive) ? path : volume + '/' + path;
}

QString hasBlocks(Of c)
{
    return CatalogStorage::header(c.catalog).mSizeOfBLOBZone ? Text::Yes() : Text::No();
}

enum Where { Everywhere, OnDiscs, NotOnDiscs }; // whether a row is for audio CDs

// Each selector belongs in only one of the two tables. A row here hides one in storedTexts, even
// if it yields null for this kind of medium. The functions must not capture anything, because they
// are kept as plain pointers.
const struct {
    CatalogString::Code selector;
    Where where;
    QString (*text)(Of);
} madeTexts[] = {
    {CatalogString::Name, Everywhere, [](Of c) { return c.text(CatalogField::Name); }},
    {CatalogString::MediaType, Everywhere,
        [](Of c) { return confMediatypeToString(c.mVolumeType, c.isFolder()); }},
    {CatalogString::FileSystem, NotOnDiscs, [](Of c) { return confFilesystemToString(c.mFSType); }},
    {CatalogString::VolumeSize, NotOnDiscs,
        [](Of c) { return PMRStringMakeSizeWithByteCountString(c.mSizeOfVolume); }},
    {CatalogString::FreeSpace, NotOnDiscs,
        [](Of c) { return PMRStringMakeSizeWithByteCountString(c.mFreeSpaceOnVolume); }},
    {CatalogString::Files, NotOnDiscs,
        [](Of c) { return PMRStringMakeGroupedNumberString(c.mNumberOfFiles); }},
    {CatalogString::Folders, NotOnDiscs,
        [](Of c) { return PMRStringMakeGroupedNumberString(c.mNumberOfFolders); }},
    {CatalogString::VolumeCreated, NotOnDiscs, [](Of c) { return date(c.mVolumeCreated); }},
    {CatalogString::VolumeModified, NotOnDiscs, [](Of c) { return date(c.mVolumeModified); }},
    {CatalogString::FileSize, Everywhere,
        [](Of c) { return PMRStringMakeSizeWithByteCountString(c.catalog.file().size); }},
    {CatalogString::Created, Everywhere, [](Of c) { return date(c.mCatalogCreated); }},
    {CatalogString::CreatedByVersion, Everywhere,
        [](Of c) { return convTMVersionToString(c.mCreationVersionInfo); }},
    {CatalogString::Modified, Everywhere, [](Of c) { return date(c.mCatalogModified); }},
    {CatalogString::ModifiedByVersion, Everywhere,
        [](Of c) { return convTMVersionToString(c.mModificationVersionInfo); }},
    {CatalogString::LabelName, Everywhere, [](Of c) { return prefGetLabelName(c.mTheLabel); }},
    {CatalogString::Comment, Everywhere, [](Of c) { return c.text(CatalogField::Comment); }},
    {CatalogString::VolumeName, NotOnDiscs, [](Of c) { return c.text(CatalogField::VolumeName); }},
    {CatalogString::Tracks, OnDiscs, [](Of c) { return PMRStringMakeGroupedNumberString(c.mNumberOfFiles); }},
    {CatalogString::DiscDuration, OnDiscs, discDuration},
    {CatalogString::MediaDescription, Everywhere, mediaDescription},
    {CatalogString::FileVersion, Everywhere, [](Of c) { return QString::number(c.mMajorFileVersion); }},
    {CatalogString::ShortSize, Everywhere,
        [](Of c) { return c.isAudioCD() ? discDuration(c) : PMRStringMakeSizeString(c.mSizeOfVolume); }},
    {CatalogString::HasBlocks, Everywhere, hasBlocks},
    {CatalogString::UsedSpace, NotOnDiscs, usedSpace},
    {CatalogString::FolderPath, Everywhere, folderPath},
    {CatalogString::Updated, Everywhere, [](Of c) { return date(c.mCatalogUpdated); }},
    {CatalogString::UpdatedByVersion, Everywhere,
        [](Of c) {
            // A catalog that was never updated has 0 here, which is no version to show.
            return c.mLastUpdatedVersionInfo ? convTMVersionToString(c.mLastUpdatedVersionInfo) : "-";
        }},
};

// These are UTF-8 in every catalog. Older programs wrote genre and year as MacRoman, which can be read, too.
constexpr struct StoredText {
    CatalogString::Code selector;
    // The names don't always match the selectors. SerialNumber reads the field OwnSerialNumber,
    // while the field SerialNumber belongs to DiskSerialNumber.
    CatalogField::Code field;
    // A row that leaves out the last two values is read-only and applies to all media.
    bool isEditable = false;
    Where where = Everywhere;
} storedTexts[] = {
    {CatalogString::FileName, CatalogField::FileName},
    {CatalogString::Genre, CatalogField::Genre, true, OnDiscs},
    {CatalogString::Year, CatalogField::Year, true, OnDiscs},
    {CatalogString::SerialNumber, CatalogField::OwnSerialNumber, true},
    {CatalogString::Location, CatalogField::Location, true},
    {CatalogString::Extra1, CatalogField::Extra1, true},
    {CatalogString::Extra2, CatalogField::Extra2, true},
    {CatalogString::Extra3, CatalogField::Extra3, true},
    {CatalogString::Extra4, CatalogField::Extra4, true},
    {CatalogString::Extra5, CatalogField::Extra5, true},
    {CatalogString::MediaCatalogNumber, CatalogField::MediaCatalogNumber},
    {CatalogString::DiskId, CatalogField::DiskId},
    {CatalogString::BackblazeId, CatalogField::BackblazeId},
    {CatalogString::DropboxId, CatalogField::DropboxId},
    {CatalogString::DiskSerialNumber, CatalogField::SerialNumber},
    {CatalogString::MountInformation, CatalogField::MountInformation, true},
    {CatalogString::MoreText, CatalogField::MoreText},
    {CatalogString::Barcode, CatalogField::Barcode},
    {CatalogString::MusicDiscId, CatalogField::MusicDiscId},
};

// Returns null for a selector without a row, which includes all those in madeTexts. The pointer
// leads into the constant table and stays valid.
const StoredText *storedText(CatalogString::Code selector)
{
    const auto found = std::ranges::find(storedTexts, selector, &StoredText::selector);
    return found == std::end(storedTexts) ? nullptr : found;
}
}

QString dbGetCatalogString(quint32 catalog, CatalogString::Code selector)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    if (!found)
        return {};
    const Facts facts = {found->block(), *found};
    // The kind of row to leave out. For an audio CD that is NotOnDiscs, so VolumeSize gives null;
    // for a hard disk it is OnDiscs, so Tracks gives null. Rows marked Everywhere equal neither.
    const Where excluded = facts.isAudioCD() ? NotOnDiscs : OnDiscs;
    for (const auto &row : madeTexts) {
        if (row.selector == selector)
            return row.where == excluded ? QString() : row.text(facts);
    }
    const StoredText *stored = storedText(selector);
    // An unknown selector ends here with null, too. The field is decoded as UTF-8 whatever the
    // catalog's own encoding is, which matches how dbSetCatalogString writes it.
    return stored && stored->where != excluded ? PMRStringFromUTF8(found->field(stored->field)) : QString();
}

QString dbCatalogGetMediaTypeString(quint32 catalog)
{
    return dbGetCatalogString(catalog, CatalogString::MediaDescription);
}

Result dbSetCatalogString(quint32 catalog, CatalogString::Code selector, const QString &text)
{
    const StoredText *stored = storedText(selector);
    // Name and Comment are refused here as well, because they are computed in madeTexts and depend
    // on the catalog's encoding.
    if (!stored || !stored->isEditable)
        return Result::BadParameter;
    // An unchanged text is neither stored nor announced. A locked catalog doesn't take this
    // shortcut, so that its caller gets the answer of dbStoreCatExtras instead of Ok.
    if (!dbGetCatalogLocked(catalog) && dbGetCatalogString(catalog, selector) == text)
        return Result::Ok;
    const int error = dbStoreCatExtras(catalog, stored->field, text.toUtf8());
    // Announced only after storing, so that whoever reads the text in response gets the new one.
    if (!error)
        announce(Notify::CatalogTextChanged, dbGetCatalogToken(catalog));
    return error;
}
