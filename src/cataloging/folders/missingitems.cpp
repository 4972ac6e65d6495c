/*
 * Matches items whose files are missing with items that were just added, and then changes the
 * catalog so that the old item lives on under the new file's name and folder. findHeirs() works on
 * copies of the catalog's data and fills m_heirs, m_copies and m_kept, which settle() then carries
 * out, so it must run first. settle() copies findings and annotations, then renames and moves
 * items, and removes what is left over at the end. Moving can give items other IDs, so the lists
 * that are needed afterwards are translated on the way.
 */
#include "cataloging/folders/missingitems.h"

#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemrenaming.h"
#include "catalog/versions/moveditems.h"
#include "cataloging/folders/valueditems.h"
#include "cataloging/update/metadataupdater.h"

#include <algorithm>

namespace {
// An item can be listed together with its folder, so duplicates are dropped after sorting.
std::vector<quint32> withContents(const CatalogSnapshot &catalog, const std::vector<quint32> &items)
{
    std::vector<quint32> all = items;
    for (const quint32 item : items)
        std::ranges::copy(catalog.descendants(item), std::back_inserter(all));
    std::ranges::sort(all);
    all.erase(std::ranges::unique(all).begin(), all.end());
    return all;
}

// Leaves out some items. Files that were read have a picture, which is not yet in the catalog.
ItemData contentOnDisk(
    ItemData data, const std::vector<quint32> &items, const QHash<quint32, quint64> &thumbnailSizes)
{
    // A size of 0 means that the file has no thumbnail, so its flag stays as it is. `data` is a
    // copy, and the catalog itself doesn't change here.
    for (const auto &[item, size] : thumbnailSizes.asKeyValueRange()) {
        if (const ItemRecord *record = size ? data.record(item) : nullptr) {
            ItemRecord withPicture = *record;
            withPicture.flags |= ItemFlag::HasBlocks;
            Result(storeRecord(data, withPicture)).logFailure("noting that a photo has a thumbnail");
        }
    }
    // Each index is looked up right before it is used, because a deletion can shift the others.
    // IDs that aren't in the data are skipped.
    for (auto item = items.rbegin(); item != items.rend(); ++item) {
        quint64 index = 0;
        if (memGetItemIndexFromID(data.items, *item, &index) == Result::Ok)
            Result(memDeleteOneItem(data.items, index)).logFailure("leaving out a missing item");
    }
    return data;
}
}

void MissingItems::findHeirs()
{
    // `left` is added to the search but not to `missing`. So settle() doesn't remove these folders
    // if nothing is found for them.
    const CatalogSnapshot catalog(m_catalog);
    missing = withContents(catalog, missing);
    std::vector<quint32> sought = missing;
    std::ranges::copy(left, std::back_inserter(sought));
    std::ranges::sort(sought);
    sought.erase(std::ranges::unique(sought).begin(), sought.end());
    // Without the sought items themselves, none of them can be recognized as its own successor.
    const ItemData now = contentOnDisk(catalog.data(), sought, thumbnailSizes);
    MovedItems moved(m_before, now, [&](quint32 item) {
        const auto read = thumbnailSizes.constFind(item);
        return read != thumbnailSizes.constEnd() ? *read : findBlock(now, item, BlockType::Thumbnail).length;
    });
    // `m_before` has the former IDs, but the lists have the current ones. If newIDs has 5 -> 9,
    // item 9 is looked up as 5.
    QHash<quint32, quint32> formerIDs;
    for (const auto &[former, current] : newIDs.asKeyValueRange())
        formerIDs.insert(current, former);
    const QSet<quint32> isNew(added.begin(), added.end());
    // A folder can take the name of another one that has gone.
    const auto isOtherFolder = [&](quint32 found, quint32 former) {
        return now.record(found)->isFolder() && moved.formerly(found) == former;
    };
    for (const quint32 item : sought) {
        const quint32 former = formerIDs.value(item, item);
        for (const quint32 found : moved.findAll(former)) {
            if (!isNew.contains(found) && !isOtherFolder(found, former))
                continue;
            // The first match becomes the heir, and further ones count as copies. Copies with
            // annotations of their own are left out, since copyAnnotations() would overwrite their
            // comments.
            if (!m_heirs.contains(item))
                m_heirs.insert(item, found);
            else if (!isAnnotated(*now.record(found)))
                m_copies.emplace_back(item, found);
        }
    }
    keepUncertain();
}

void MissingItems::keepUncertain()
{
    // Keeping one item can take the heir from another one, which then becomes uncertain too. With
    // changed = {3: 20, 4: 21} and heirs = {4: 20}, item 3 has no heir and is kept. Its file 20
    // can't go to item 4 then, so 4 loses its heir and is kept as well. This ends because each
    // further round needs an heir that is still there to be removed.
    QHash<quint32, quint32> owners;
    for (const auto &[item, heir] : m_heirs.asKeyValueRange())
        owners.insert(heir, item);
    QList<quint32> uncertain = changed.keys();
    uncertain.removeIf([this](quint32 item) { return hasHeir(item); });
    while (!uncertain.isEmpty()) {
        const quint32 item = uncertain.takeLast();
        m_kept.insert(item);
        const quint32 owner = owners.value(changed.value(item));
        if (owner && m_heirs.remove(owner))
            uncertain << owner;
    }
}

// If the file could not be read, the item keeps what it had, and the next update of the whole catalog tries
// again.
Result MissingItems::giveFindings(quint32 item, quint32 heir) const
{
    // Findings are needed only for files that were read and whose size or date has changed.
    const CatalogSnapshot catalog(m_catalog);
    const ItemRecord &before = *catalog.data().record(item), now = *catalog.data().record(heir);
    if (now.isFolder() || !thumbnailSizes.contains(heir)
        || (before.size() == now.size() && before.modified == now.modified))
        return Result::Ok;
    // Thumbnails are compared by length alone. An item without one doesn't match, even if the
    // other length is 0 too.
    const quint64 thumbnail = findBlock(catalog.data(), item, BlockType::Thumbnail).length;
    return VXMetadataUpdater::takeFindings(
        m_catalog, item, heir, thumbnail && thumbnail == thumbnailSizes.value(heir));
}

Result MissingItems::copyAnnotations(quint32 item, quint32 copy) const
{
    const ItemReader source(m_catalog, item);
    return editItem(m_catalog, copy, [&](ItemEditor &editor) {
        editor.record.flags |= source.record().flags & ItemFlag::Label;
        return editor.setComment(source.text(ItemField::Comment));
    });
}

// Gives the missing items the names and folders of their files.
Result MissingItems::followHeirs()
{
    // An heir can lie in a folder that is itself an heir, and both are removed later. So wherever
    // an heir's folder has an owner, the owner takes its place. With heirs = {7: 30, 8: 31} and 31
    // inside 30, item 8 goes into folder 7, or stays if it is there already.
    const CatalogSnapshot catalog(m_catalog);
    QHash<quint32, quint32> owners; // the missing items by their heirs
    for (const auto &[item, heir] : m_heirs.asKeyValueRange())
        owners.insert(heir, item);
    std::vector<std::pair<quint32, QByteArray>> names;
    QMap<quint32, quint32> folders;
    const auto moveTo = [&](quint32 item, quint32 folder) {
        if (catalog.parent(*catalog.data().record(item)) != folder)
            folders.insert(item, folder);
    };
    for (const auto &[item, heir] : m_heirs.asKeyValueRange()) {
        const ItemReader before(catalog, item), now(catalog, heir);
        if (now.nameOnDisk() != before.nameOnDisk())
            names.emplace_back(item, catalog.storedName(now.nameOnDisk()).toUtf8());
        moveTo(item, owners.value(now.parent(), now.parent()));
        // What is in the new folder and has no old item must move to the old folder. Otherwise
        // remove() would find it there and keep the new folder too.
        for (const quint32 inside : catalog.children(heir)) {
            if (!owners.contains(inside))
                moveTo(inside, item);
        }
    }
    // Names come first, because they are listed by IDs that moving can change.
    if (const Result error = names.empty() ? Result() : dbCatItemFilesWereRenamed(m_catalog, names))
        return error;
    QHash<quint32, quint32> renumbered;
    if (const Result error =
            folders.isEmpty() ? Result() : dbCatItemFilesWereMoved(m_catalog, folders, &renumbered))
        return error;
    // settle() still needs these lists. m_copies and thumbnailSizes keep the old IDs, so they must
    // be used before this method runs.
    const auto follow = [&](quint32 &item) { item = renumbered.value(item, item); };
    for (std::vector<quint32> *items : {&missing, &added, &elsewhere})
        std::ranges::for_each(*items, follow);
    for (QHash<quint32, quint32> *pairs : {&m_heirs, &changed}) {
        QHash<quint32, quint32> current;
        for (const auto &[item, other] : pairs->asKeyValueRange())
            current.insert(renumbered.value(item, item), renumbered.value(other, other));
        *pairs = current;
    }
    QSet<quint32> kept;
    for (const quint32 item : std::as_const(m_kept))
        kept.insert(renumbered.value(item, item));
    m_kept = kept;
    return Result::Ok;
}

// Keeps folders in which something else is now.
Result MissingItems::remove(const QSet<quint32> &items) const
{
    // A folder goes only if everything in it goes too. If folder 7 holds 8 and 9, the set {7, 8}
    // removes just 8. IDs without a record are skipped.
    const CatalogSnapshot catalog(m_catalog);
    std::vector<quint32> removed;
    for (const quint32 item : items) {
        const auto isRemoved = [&](quint32 inside) { return items.contains(inside); };
        if (catalog.data().record(item) && std::ranges::all_of(catalog.descendants(item), isRemoved))
            removed.push_back(item);
    }
    return removed.empty() ? Result(Result::Ok) : dbCatItemFilesAreGone(m_catalog, removed);
}

Result MissingItems::settle()
{
    for (const auto &[item, heir] : m_heirs.asKeyValueRange()) {
        if (const Result error = giveFindings(item, heir))
            return error;
    }
    for (const auto &[item, copy] : m_copies) {
        if (const Result error = copyAnnotations(item, copy))
            return error;
    }
    if (const Result error = followHeirs())
        return error;
    // Starts with all that is missing or was added only for the search. For a kept item, the one
    // added under its name goes instead, and for an item with an heir, the heir goes. No item is
    // in both groups, because keepUncertain() takes the heirs away from those it keeps.
    QSet<quint32> removed(missing.begin(), missing.end());
    removed.unite({elsewhere.begin(), elsewhere.end()});
    for (const quint32 item : std::as_const(m_kept)) {
        removed.remove(item);
        removed.insert(changed.value(item));
    }
    for (const auto &[item, heir] : m_heirs.asKeyValueRange()) {
        removed.remove(item);
        removed.insert(heir);
    }
    return remove(removed);
}

Result MissingItems::takeBack()
{
    // This needs just `added`, so it also works without findHeirs().
    return remove({added.begin(), added.end()});
}
