#include "search/duplicates/listedagain.h"

#include "catalog/storage/snapshot.h"
#include "cataloging/volumes/volumeidentity.h"
#include "core/desktop/fileinfo.h"
#include "core/text/strings.h"

#include <QMultiHash>
#include <algorithm>
#include <numeric>
#include <optional>
#include <set>

namespace {
struct CatalogedFolder {
    VolumeIdentity volume;
    QByteArray diskSerial;
    QStringList path; // from the top folder of the volume
    MacSeconds updated = 0;
};

CatalogedFolder folderOf(const Catalog &catalog)
{
    const dbmemCatBlock block = catalog.block();
    CatalogedFolder folder = {identityOf(catalog), catalog.field(CatalogField::SerialNumber), {},
        std::max(block.mCatalogCreated, block.mCatalogUpdated)};
    folder.volume.isOneOfMany = folder.volume.address.isEmpty(); // without a date, the size must decide
    if (block.mMoreFlags & CatalogFlag::FolderCatalog)
        folder.path =
            PMRStringFromUTF8(catalog.field(CatalogField::FolderPath)).split(':', Qt::SkipEmptyParts);
    for (QString &name : folder.path)
        name = feCopyPathComponentString(name).normalized(QString::NormalizationForm_C);
    return folder;
}

enum class SameVolume { No, Perhaps, Yes };

// Copying the files of a disk also copies its ID. A cloned disk even has the same date.
SameVolume areOnSameVolume(const CatalogedFolder &one, const CatalogedFolder &other)
{
    if (!one.diskSerial.isEmpty() && !other.diskSerial.isEmpty() && one.diskSerial != other.diskSerial)
        return SameVolume::No;
    const Likeness found = likeness(one.volume, other.volume);
    if (found >= Likeness::Date
        || (!one.volume.address.isEmpty() && one.volume.address == other.volume.address))
        return SameVolume::Yes;
    // Cards of the same model all have the same size, and usually the same name.
    const bool hasFolder = !one.path.isEmpty() || !other.path.isEmpty();
    return found == Likeness::Size && hasFolder && one.volume.size != 0 ? SameVolume::Perhaps
                                                                        : SameVolume::No;
}

// A disk that is erased gets a new ID, but keeps its serial number. That number alone isn't enough, because
// all disks in a dock have the dock's.
bool wasErasedSince(const CatalogedFolder &cataloged, const CatalogedFolder &now)
{
    const VolumeIdentity &before = cataloged.volume, &after = now.volume;
    return !cataloged.diskSerial.isEmpty() && cataloged.diskSerial == now.diskSerial
        && before.diskID != after.diskID && before.name == after.name && before.size == after.size
        && cataloged.updated != 0 && after.created > cataloged.updated;
}

// Finds catalogs that may belong to the same volume, without comparing each one with all others.
class CatalogsByVolume {
public:
    explicit CatalogsByVolume(const std::vector<CatalogedFolder> &folders)
    {
        for (size_t i = 0; i < folders.size(); ++i) {
            for (const QString &key : keysOf(folders[i]))
                m_catalogs.insert(key, i);
        }
    }

    std::set<size_t> like(const CatalogedFolder &folder) const
    {
        std::set<size_t> found;
        for (const QString &key : keysOf(folder)) {
            const auto [first, last] = m_catalogs.equal_range(key);
            found.insert(first, last);
        }
        return found;
    }

private:
    static QStringList keysOf(const CatalogedFolder &folder)
    {
        QStringList keys = {"name " + folder.volume.name.toCaseFolded()};
        if (!folder.volume.diskID.isEmpty())
            keys << "id " + folder.volume.diskID.toCaseFolded();
        if (!folder.volume.uuid.isEmpty())
            keys << "uuid " + folder.volume.uuid.toCaseFolded();
        return keys;
    }

    QMultiHash<QString, size_t> m_catalogs;
};

using Name = std::pair<QString, bool>; // and whether it is a folder

QHash<Name, quint32> itemsByName(const CatalogSnapshot &catalog, quint32 folder)
{
    QHash<Name, quint32> items;
    for (const quint32 id : catalog.children(folder)) {
        const ItemReader item(catalog, id);
        items.insert(
            {item.nameOnDisk().normalized(QString::NormalizationForm_C), item.record().isFolder()}, id);
    }
    return items;
}

// Returns 0, the top folder, for an empty path. Empty if there is no such folder.
std::optional<quint32> findFolder(const CatalogSnapshot &catalog, const QStringList &path)
{
    quint32 folder = 0;
    for (const QString &name : path) {
        folder = itemsByName(catalog, folder).value({name, true});
        if (folder == 0)
            return {};
    }
    return folder;
}

struct Listing {
    const CatalogSnapshot &catalog;
    quint32 folder;
};

bool haveSameSizeAndDate(const ItemRecord &one, const ItemRecord &other)
{
    return one.size() == other.size() && one.modified == other.modified;
}

void addAllIn(quint32 folder, const CatalogSnapshot &catalog, QSet<quint32> &items)
{
    for (const quint32 id : catalog.descendants(folder))
        items.insert(id);
}

// Compares the contents of a folder in both catalogs.
void compareFolders(const Listing &again, const Listing &counting, SameVolume certainty,
    const Progress &progress, EntriesInCatalog &found)
{
    std::vector<std::pair<quint32, quint32>> folders = {{again.folder, counting.folder}};
    while (!folders.empty() && !progress.isCancelled()) {
        const auto [folder, countingFolder] = folders.back();
        folders.pop_back();
        const QHash<Name, quint32> counted = itemsByName(counting.catalog, countingFolder);
        for (const auto &[name, id] : itemsByName(again.catalog, folder).asKeyValueRange()) {
            const quint32 other = counted.value(name);
            if (name.second && other != 0)
                folders.emplace_back(id, other);
            else if (name.second)
                addAllIn(id, again.catalog, found.noCopies);
            const bool isSame = other != 0
                && (certainty == SameVolume::Yes
                    || haveSameSizeAndDate(ItemReader(again.catalog, id).record(),
                        ItemReader(counting.catalog, other).record()));
            if (!isSame)
                found.noCopies.insert(id);
            else if (!found.listedAgain.contains(id))
                found.listedAgain.insert(id, {counting.catalog.block().mCatID, other});
        }
    }
}

bool beginsWith(const QStringList &path, const QStringList &start)
{
    return path.size() >= start.size() && std::equal(start.begin(), start.end(), path.begin());
}
}

std::vector<EntriesInCatalog> compareCatalogs(
    const std::vector<CatalogRef> &catalogs, const Progress &progress)
{
    std::vector<CatalogedFolder> folders;
    for (const CatalogRef &catalog : catalogs)
        folders.push_back(folderOf(*catalog));
    const CatalogsByVolume byVolume(folders);
    const auto isNewer = [&](size_t one, size_t other) {
        return std::pair(folders[other].updated, catalogs[one]->id())
            < std::pair(folders[one].updated, catalogs[other]->id());
    };
    std::vector<size_t> newestFirst(catalogs.size());
    std::iota(newestFirst.begin(), newestFirst.end(), 0);
    std::ranges::sort(newestFirst, isNewer);

    std::vector<EntriesInCatalog> found(catalogs.size());
    for (size_t age = 0; age < newestFirst.size(); ++age) {
        const size_t i = newestFirst[age];
        found[i].age = found[i].disk = age;
        std::set<size_t> others = byVolume.like(folders[i]);
        std::erase_if(others, [&](size_t other) { return !isNewer(other, i); });
        std::vector<size_t> inOrder(others.begin(), others.end());
        std::ranges::sort(inOrder, isNewer);
        for (const size_t other : inOrder) {
            const QStringList &path = folders[i].path, &otherPath = folders[other].path;
            const bool overlap = beginsWith(path, otherPath) || beginsWith(otherPath, path);
            if (!overlap && found[i].disk != age) // comparing all catalogs of a disk would take too long
                continue;
            const SameVolume certainty = areOnSameVolume(folders[i], folders[other]);
            if (certainty == SameVolume::No) {
                if (wasErasedSince(folders[i], folders[other]))
                    addAllIn(0, CatalogSnapshot(catalogs[i]), found[i].noCopies);
                continue;
            }
            found[i].disk = found[other].disk;
            if (!overlap)
                continue;
            const CatalogSnapshot again(catalogs[i]), counting(catalogs[other]);
            const auto folder = findFolder(again, otherPath.mid(std::min(path.size(), otherPath.size())));
            const auto countingFolder =
                findFolder(counting, path.mid(std::min(path.size(), otherPath.size())));
            if (folder && countingFolder)
                compareFolders({again, *folder}, {counting, *countingFolder}, certainty, progress, found[i]);
            else if (folder)
                addAllIn(*folder, again, found[i].noCopies);
        }
    }
    return found;
}
