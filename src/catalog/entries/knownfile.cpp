/*
 * Compares files and their sidecars on disk with the sizes and dates that the catalog stores, to
 * find out whether another program has changed them. The states of sidecars are kept as a plain
 * sequence of sizes and dates, which sizesAndDates() writes and isAmong() searches.
 * leftSidecarsOf() uses the same comparison to find sidecars that still belong to a file that has
 * disappeared or was replaced, and it tolerates dates shifted by a change of the time zone. The
 * rest tells which texts the catalog knows to be in a file.
 */
#include "catalog/entries/knownfile.h"

#include "catalog/contents/readagain.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/lostitem.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/knowntexts.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/snapshot.h"
#include "catalog/versions/zonechange.h"
#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "platform/files/files.h"

#include <QDir>
#include <QFileInfo>
#include <map>
#include <ranges>

static constexpr qint64 nanoseconds = 1'000'000'000;

// Catalogs made from a list may not have dates.
static bool hasKnownSizeAndDate(const ItemRecord &known, const QString &path, const SameMoment &isSameMoment)
{
    platform::FileId file;
    return platform::fileId(fileSystemPath(path), &file, true) == 0
        && (known.size() == file.size || known.size() == feGetTotalFileSize(path))
        && (!known.modified
            || isSameMoment(known.modified, convDarwinTimeToTamblorTime(file.modified / nanoseconds)));
}

static bool isSidecarAsKnown(const ItemReader &listed, const QString &sidecar, const SameMoment &isSameMoment)
{
    return listed && !listed.details().has(mustBeReadAgain)
        && hasKnownSizeAndDate(listed.record(), sidecar, isSameMoment);
}

bool isFileAsKnown(quint32 catalog, quint32 id, const QString &path, const SameMoment &isSameMoment)
{
    const ItemReader item(catalog, id);
    if (!hasKnownSizeAndDate(item.record(), path, isSameMoment)
        || item.details().view(mustBeReadAgain) == findingsAreOld)
        return false;
    // The stored sizes and dates are compared as a whole, so an added, removed or changed sidecar
    // makes a difference. Without them, each sidecar must be listed in the catalog and unchanged;
    // a file that has no sidecars passes.
    if (const QByteArray sidecars = item.details().data(knownSidecars); !sidecars.isEmpty())
        return sidecars == sizesAndDatesOfSidecars(path);
    return std::ranges::all_of(sidecarsWithValues(path), [&](const QString &sidecar) {
        const quint32 listed = dbFindItemInFolder(catalog, item.parent(), QFileInfo(sidecar).fileName());
        return isSidecarAsKnown(ItemReader(catalog, listed), sidecar, isSameMoment);
    });
}

LeftSidecarsNote LeftSidecarsNote::decode(const QByteArray &field)
{
    // The first zero byte ends the path. Later ones belong to the binary sizes and dates. For
    // "/a.jpg" followed by a zero byte, `end` is 6 and the sidecars start at 7. qMin() keeps the
    // start in range if the field is empty.
    const qsizetype end = qMax<qsizetype>(0, field.indexOf('\0'));
    return {field.first(end), field.sliced(qMin(end + 1, field.size()))};
}

namespace {
struct FolderOfSidecars {
    QStringList paths; // where the folder is now, and its old path, unless nothing is there
    QHash<QString, quint32> listed; // by name

    FolderOfSidecars(const CatalogSnapshot &catalog, quint32 folder, const QString &now)
    {
        const quint32 id = catalog.catalog()->id();
        for (const QString &path : {now, folder ? dbGetCatalogItemPath(id, folder) : catalogStartPath(id)}) {
            // `now` is null for a folder that hasn't moved, so just its cataloged path remains.
            if (!path.isNull() && !paths.contains(path) && fePathIsFolder(path))
                paths << path;
        }
        for (const quint32 item : paths.isEmpty() ? std::span<const quint32>() : catalog.children(folder)) {
            if (isSidecar(itemNameOnDisk(catalog.data(), item)))
                listed.insert(ItemReader(catalog, item).nameOnDisk(), item);
        }
    }
};

ZoneShifts zoneShiftsOnDisk(const CatalogSnapshot &catalog)
{
    constexpr quint64 sampleSize = 100;
    const QString top = catalogStartPath(catalog.catalog()->id());
    // Gives the record as it would be if the file were cataloged now, or nothing for folders and
    // for files that can't be found.
    const auto onDisk = [&](const ItemRecord &item) -> std::optional<ItemRecord> {
        platform::FileId file;
        const QString path = pathInFolder(top, pathOfLost(ItemReader(catalog, item.id)));
        if (item.isFolder() || platform::fileId(fileSystemPath(path), &file) != 0)
            return {};
        ItemRecord now = item;
        now.setSize(file.size);
        now.created = 0; // some disks don't know it
        now.modified = convDarwinTimeToTamblorTime(file.modified / nanoseconds);
        return now;
    };
    return zoneShifts(catalog.data(), onDisk, sampleSize);
}
}

QHash<quint32, LeftSidecarsNote> leftSidecarsOf(
    const std::vector<quint32> &files, const CatalogSnapshot &catalog, const QHash<quint32, QString> &moved)
{
    const QDir top(catalogStartPath(catalog.catalog()->id()));
    std::map<quint32, FolderOfSidecars> folders;
    std::optional<ZoneShifts> shifts; // found when first needed
    // A date that is off by a possible zone shift counts as the same only if other files of this
    // catalog show that shift, too. Looking at those takes disk access, so it waits until a date
    // differs in this way, and is done once at most.
    const auto isSameMoment = [&](TMTime before, TMTime now) {
        const qint32 shift = zoneShiftBetween(before, now);
        if (shift && !shifts)
            shifts = zoneShiftsOnDisk(catalog);
        return before == now || (shift && std::ranges::count(*shifts | std::views::values, shift));
    };
    QHash<quint32, LeftSidecarsNote> found;
    for (const quint32 id : files) {
        const ItemReader file(catalog, id);
        if (!file || !file.hasFlag(ItemFlag::HasMetadata))
            continue;
        if (const QByteArrayView note = file.field(leftSidecarsField); !note.isEmpty()) {
            found.insert(id, LeftSidecarsNote::decode(note.toByteArray()));
            continue; // those beside it may be another file's
        }
        // Built for the first file of each folder and shared by the others, so that the folder's
        // items are searched just once.
        const FolderOfSidecars &folder =
            folders.try_emplace(file.parent(), catalog, file.parent(), moved.value(file.parent()))
                .first->second;
        const QByteArray known = file.details().data(knownSidecars);
        // Nothing is known about sidecars here, so none could pass hasChanged(), and the disk
        // needn't be asked.
        if (folder.listed.isEmpty() && known.isEmpty())
            continue;
        // A sidecar is unchanged if the file's own stored list has its size and date, or if the
        // catalog lists it as an item with the same ones.
        const auto hasChanged = [&](const QString &sidecar) {
            const ItemReader listed(catalog, folder.listed.value(QFileInfo(sidecar).fileName(), noID));
            platform::FileId now;
            return platform::fileId(fileSystemPath(sidecar), &now) != 0
                || !(isAmong(known, now) || isSidecarAsKnown(listed, sidecar, isSameMoment));
        };
        // The folder's present place is tried before its old path, and the first one with
        // unchanged sidecars wins.
        for (const QString &place : folder.paths) {
            const QString path = pathInFolder(place, file.nameOnDisk());
            QStringList sidecars = sidecarsWithValues(path);
            sidecars.removeIf(hasChanged);
            if (sidecars.isEmpty())
                continue;
            found.insert(id, {'/' + fileSystemPath(top.relativeFilePath(path)), sizesAndDates(sidecars)});
            break;
        }
    }
    // Older notes that say no sidecars may follow were copied above. They only had to stop the
    // search for those files.
    found.removeIf([](const auto &note) { return note.value().sidecars.isEmpty(); });
    return found;
}

// People may already have chosen settings for the first update. The older format doesn't tell which version
// has updated a catalog.
bool isFromList(quint32 catalog)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    const dbmemCatBlock block = found ? found->block() : dbmemCatBlock();
    return found
        && (found->field(CatalogField::Settings).isEmpty()
            || (block.mCatalogIs64 && block.mLastUpdatedVersionInfo == 0));
}

KnownTexts knownTexts(const ItemReader &item)
{
    // The file counts as read if its texts are stored. If they aren't, media info is taken as a
    // sign that it was read and had none, unless texts were lost or the catalog comes from a list.
    const bool wasRead = !item.field(textsInFileField).isEmpty()
        || (!item.field(ItemField::MediaInfo).isEmpty() && !item.details().has(fileHasLostTexts)
            && !isFromList(item.snapshot().catalog()->id()));
    return {item.field(ItemField::Iptc).toByteArray(),
        wasRead ? item.field(textsInFileField).toByteArray() : iptcGetEmptyData()};
}

bool hasOwnTexts(const ItemReader &item)
{
    return !item.field(textsInFileField).isEmpty() || item.details().has(fileHasLostTexts);
}

QByteArray sizesAndDatesOfSidecars(const QString &path)
{
    return sizesAndDates(sidecarsWithValues(path));
}

QByteArray sizesAndDates(const QStringList &files)
{
    ByteWriter writer;
    // Each file takes 16 bytes, 8 for the size and 8 for the date, so two files give 32. Files
    // that can't be found are left out without a gap.
    for (const QString &path : files) {
        platform::FileId file;
        if (platform::fileId(fileSystemPath(path), &file, true) == 0)
            writer.u64(file.size).u64(quint64(file.modified));
    }
    return writer.result();
}

bool isAmong(QByteArrayView sizesAndDates, const platform::FileId &file)
{
    // Must read the numbers in the order in which sizesAndDates() writes them.
    for (ByteReader reader(sizesAndDates); !reader.atEnd() && reader.ok();) {
        const quint64 size = reader.u64();
        const qint64 modified = reader.i64();
        if (size == file.size && platform::isDateAsLeft(file.modified, modified))
            return true;
    }
    return false;
}

QByteArray stateOfFiles(const QString &path)
{
    platform::FileId file;
    (void)platform::fileId(fileSystemPath(path), &file, true);
    // The inode reveals a replaced file even if the new one has the same size and date.
    return ByteWriter().u64(file.inode).u64(file.size).u64(quint64(file.modified)).result()
        + sizesAndDatesOfSidecars(path);
}
