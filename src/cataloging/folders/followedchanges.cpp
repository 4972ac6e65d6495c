// Turns what ItemFollower has found out into changes of the catalog.
#include "cataloging/folders/itemfollower.h"

#include "catalog/contents/readagain.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/versions/moveditems.h"
#include "cataloging/update/metadataupdater.h"
#include "cataloging/update/previousversion.h"
#include "metadata/readers/readers.h"

// Sets the marker in the encoded details and encodes them again. An item that had none gets some
// this way, so flags are worked out from the values and added to those already set.
static void markForReading(AddedItem &item)
{
    ItemDetails details = ItemDetails::decode(item.values.value(ItemField::Details));
    details.setData(mustBeReadAgain, findingsAreOld);
    item.values.insert(ItemField::Details, details.encode());
    item.record.flags |= flagsOfValues(item.values);
}

// If it isn't certain what an item is now, it stays as it is until the whole catalog is updated. So does one
// outside the folder whose file was replaced. No other item takes its file until then.
QSet<quint32> ItemFollower::takeUncertain(FolderChanges &changes)
{
    QHash<quint32, quint32> places; // what is in the places of the items now
    QList<quint32> uncertain;
    for (size_t i = 0; i < all().size(); ++i) {
        const FoundItem &file = all()[i];
        if (!file.replaced)
            continue;
        places.insert(file.replaced, idOf(i));
        if (!m_heirs.contains(file.replaced) && (m_areMoving || isOutside(file.path)))
            uncertain << file.replaced;
    }
    for (const quint32 item : std::as_const(m_missing)) {
        if (m_heirs.contains(item) || !isValued(item))
            continue;
        const bool isUnclear = m_moved && m_moved->isUnclear(item);
        if (isUnclear && wasInside(item))
            changes.unclear.push_back(item);
        if (isUnclear || m_areMoving)
            uncertain << item;
    }
    QSet<quint32> staying;
    // An item that stays keeps its place, so the item that was to take the file there loses its
    // heir and becomes uncertain too. If file 101 is in the place of item 5 and item 8 was to
    // become 101, then 8 stays as well, and next the file in the place of 8 is looked at. This
    // ends because an item is added here only when it loses its heir.
    while (!uncertain.isEmpty()) {
        const quint32 item = uncertain.takeLast();
        staying.insert(item);
        // A folder can't be removed while something in it stays.
        for (const quint32 folder : m_catalog.ancestors(item))
            staying.insert(folder);
        const quint32 owner = m_owners.take(places.value(item));
        if (owner && owner != item && m_heirs.remove(owner))
            uncertain << owner;
    }
    return staying;
}

void ItemFollower::describe(FolderChanges &changes)
{
    // This must come first. It withdraws heirs and owners, and both steps below read what is left
    // of them.
    const QSet<quint32> staying = takeUncertain(changes);
    changes.unread = m_differences.unread;
    std::erase_if(changes.unread,
        [this](const UnreadPath &unread) { return unread.path != m_folder.path && isOutside(unread.path); });
    describeGone(changes, staying);
    describeFound(changes, staying);
}

void ItemFollower::describeGone(FolderChanges &changes, const QSet<quint32> &staying) const
{
    const auto add = [&](quint32 item) {
        if (!staying.contains(item) && isLost(item) && wasInside(item))
            changes.gone.push_back(item);
    };
    for (const quint32 item : m_missing)
        add(item);
    // The place of such an item isn't empty, but the file there has an owner. If that is another
    // item, this one may be lost although a file with its name exists.
    for (size_t i = 0; i < all().size(); ++i) {
        if (all()[i].replaced && m_owners.contains(idOf(i)))
            add(all()[i].replaced);
    }
    // The binary searches below need this order.
    std::ranges::sort(changes.gone);
    const auto lacks = [&](quint32 item) {
        const ItemRecord &missing = record(item);
        return std::ranges::binary_search(changes.gone, item)
            && m_version->isOlder(m_differences.dates.value(missing.parent), missing);
    };
    const auto isOlder = [this](const auto &date) { return m_version->isOlder(date.second, date.first); };
    changes.areOfOlderDisk = m_version
        && (std::ranges::any_of(m_differences.missing, lacks)
            || std::ranges::any_of(m_differences.dates.asKeyValueRange(), isOlder));
    // If all items of the folder itself are gone, people are asked about it anyway.
    const bool isAllGone = std::ranges::all_of(m_catalog.children(m_folder.id),
        [&](quint32 item) { return std::ranges::binary_search(changes.gone, item); });
    // If the updated folder had no items, it counts as all gone too, since all_of is true for an
    // empty list. So it isn't reported as emptied.
    std::ranges::copy_if(m_differences.emptied, std::back_inserter(changes.emptied),
        [&](quint32 folder) { return folder == m_folder.id ? !isAllGone : wasInside(folder); });
}

// Decides first which files become items and only then writes them out, because a file further
// down can make its folder necessary. New items name their folder by its place in `changes.added`,
// so a folder must come before its contents in all().
void ItemFollower::describeFound(FolderChanges &changes, const QSet<quint32> &staying) const
{
    constexpr qsizetype isNotAdded = -1;
    std::vector<qsizetype> places(all().size(), isNotAdded); // in `changes.added`
    std::vector<bool> isAdded(all().size()), hasContents(all().size());
    const auto folderOf = [this](size_t i) { return all()[i].item.newFolder; };
    const auto ownerOf = [this](size_t i) { return m_owners.value(idOf(i)); };
    // If a file outside the folder was only edited, its item stays as it is.
    const auto follows = [&](size_t i) {
        return ownerOf(i) && !(isOutside(all()[i].path) && ownerOf(i) == all()[i].replaced);
    };
    for (size_t i = 0; i < all().size(); ++i) {
        const FoundItem &file = all()[i];
        // If the item that was replaced has no heir, the file isn't added, because it may still be
        // that item. A copy of an item that stays is left out below as well.
        const bool hasFreeName = !file.replaced || m_heirs.contains(file.replaced);
        isAdded[i] = !ownerOf(i) && hasFreeName && !file.hasVanished && !isOutside(file.path)
            && !staying.contains(m_originals.value(idOf(i)));
        if (folderOf(i) >= 0)
            hasContents[size_t(folderOf(i))] = true;
        if (!isAdded[i] && !follows(i))
            continue;
        // A new or moved item needs its folders, even those that the check above turned down, such
        // as new ones outside the updated folder. The walk ends at a folder with an owner, which
        // the catalog has already, or when the index is negative.
        for (qsizetype at = folderOf(i); at >= 0 && !ownerOf(size_t(at)); at = folderOf(size_t(at)))
            isAdded[size_t(at)] = true;
    }
    QSet<QByteArray> readSidecars; // together with their files
    QSet<quint32> copied; // to other folders, where the next update knows their copies only by what they were
    for (size_t i = 0; i < all().size(); ++i) {
        const FoundItem &file = all()[i];
        if (isOutside(file.path))
            copied.insert(m_originals.value(idOf(i)));
        if (isAdded[i] && file.thumbnail) {
            for (const QByteArray &path :
                sidecarNames(sidecarKey(file.path), file.item.record, m_source.settings))
                readSidecars.insert(path);
        }
    }
    const auto isUnreadSidecar = [&](const FoundItem &file) {
        return isSidecarName(file.name()) && !readSidecars.contains(sidecarKey(file.path))
            && !(m_version
                && m_version->leftSidecars().isReadButNotListed(file.path, file.item.record.parent));
    };
    for (size_t i = 0; i < all().size(); ++i) {
        AddedItem item = all()[i].item;
        // Until here, the folder is an index in all(). If folder 3 is now item 57, the parent
        // becomes 57 and the index -1. If it is new and second in `changes.added`, the parent is 0
        // and the index 1.
        if (item.newFolder >= 0) {
            item.record.parent = ownerOf(size_t(item.newFolder));
            item.newFolder = places[size_t(item.newFolder)];
        }
        if (isAdded[i]) {
            places[i] = qsizetype(changes.added.size());
            annotateCopy(i, item);
            if (isUnreadSidecar(all()[i]))
                markForReading(item);
            changes.added.push_back(item);
        } else if (follows(i)) {
            changes.moved.push_back({ownerOf(i), item.record.parent, item.newFolder, all()[i].name(),
                all()[i].path, noteOfLeftSidecars(i)});
            if (!copied.contains(ownerOf(i)))
                noteEdited(ownerOf(i), all()[i], changes);
            if (all()[i].isOpen && !hasContents[i] && !m_catalog.children(ownerOf(i)).empty())
                changes.emptied.push_back(ownerOf(i));
        }
    }
}

QByteArray ItemFollower::noteOfLeftSidecars(size_t i) const
{
    const ItemRecord &before = record(m_owners.value(idOf(i)));
    if (!before.isOneFile())
        return {};
    const AddedItem &file = all()[i].item;
    // The former item of the folder that the file is in now. A new folder gives noID and not the
    // default 0, which formerPath takes for the top folder.
    const quint32 folderBefore =
        file.newFolder < 0 ? file.record.parent : m_owners.value(idOf(size_t(file.newFolder)), noID);
    const FoundItem *oldFolder = found(m_heirs.value(before.parent));
    return m_version->leftSidecars().noteFor(before, Identity::of(m_now, idOf(i)), all()[i].path,
        folderBefore, oldFolder ? oldFolder->path : m_source.path);
}

// What people wrote about a file is also true of its copies, and of the backup that a program has left.
void ItemFollower::annotateCopy(size_t i, AddedItem &copy) const
{
    const quint32 likely = all()[i].likely;
    // A certain original goes before a likely one. Without either, this is 0 and the copy stays as
    // it was found.
    const quint32 original =
        m_originals.value(idOf(i), likely ? m_moved->formerly(idOf(i), likely) : quint32(0));
    if (!original || !record(original).isAnnotated())
        return;
    const QByteArray name = all()[i].name();
    FoundEntry entry{.record = copy.record, .name = name, .values = copy.values};
    m_version->annotations().keep(record(original), entry);
    // Only flags and values are taken back, so the copy keeps its own size, dates and folder.
    copy.record.flags = entry.record.flags | flagsOfValues(entry.values);
    copy.values = entry.values;
}

void ItemFollower::noteEdited(quint32 item, const FoundItem &file, FolderChanges &changes) const
{
    const ItemRecord &before = record(item), now = m_version->withFormerDates(file.item.record, item);
    const bool isKnown = before.flags & ItemFlag::HasMetadata && before.size() == now.size()
        && before.modified == now.modified;
    // Documents aren't read here. The next update of the whole catalog does that.
    const bool isEditedDocument = before.isOneFile() && !now.isFolder() && before.size() != now.size()
        && !VXMetadataUpdater::canReadFileNamed(QString::fromUtf8(file.name()));
    // A file with a thumbnail is skipped if its metadata was read before and size and date are the
    // same. One without is noted only if it is a document whose size changed: from 2000 to 2100
    // bytes it is, with just a new date it isn't.
    if (file.thumbnail ? isKnown : !isEditedDocument)
        return;
    const quint64 size = m_thumbnails.size(item);
    const bool hasSamePicture = size && file.thumbnail && size == file.thumbnail->size
        && checksumsMatch(m_thumbnails.checksum(item), file.thumbnail->checksum);
    changes.edited.push_back({item, file.item, hasSamePicture});
}
