/*
 * Sorts a selection of cloud items before anything is deleted. Folders on Backblaze and last
 * copies are held back, the items that may go are collected, and the copies that remain on disks
 * are noted for each duplicate. Only then does the question come, so people first read what will
 * stay. After they agree, the deletable items go to their services, one call for each service,
 * together with the noted copies.
 */
#include "inspector/commands/clouddeleting.h"

#include "catalog/entries/changecheck.h"
#include "catalog/items/asseen.h"
#include "catalog/items/realitem.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/itemdeleting.h"
#include "inspector/commands/lastcopies.h"
#include "online/clouds/cloudservice.h"
#include "online/windows/clouds/cloudcommands.h"
#include "search/duplicates/duplicateitems.h"

#include <set>

static bool peopleAgree(const ItemList &items)
{
    const auto isFolder = [](const ItemRef &item) { return item->isFolder(); };
    const auto isOnBackblaze = [](const ItemRef &item) { return item->isOnBackblaze(); };
    QStringList details = {Text::GoesFromStore()};
    // One item on Backblaze is enough for this line, even if the others are in other stores.
    if (std::ranges::any_of(items, isOnBackblaze))
        details << Text::GoesForGood();
    if (std::ranges::any_of(items, isFolder))
        details << Text::FolderGoesWithContents();
    const QString question = items.size() == 1 ? Text::DeleteInStoreQuestion(items.first()->name())
                                               : Text::DeleteSeveralInStoreQuestion(items.size());
    return confirm(question, details.join('\n'), Text::Delete, Stakes::High);
}

// Returns the copies that remain. Only copies on disks count, because what another catalog lists in a cloud
// store may be the same file, or about to be deleted. Returns nothing for files that can be deleted without a
// copy, because they are no duplicates or the whole group was selected.
static std::optional<QStringList> copiesThatStay(
    const VextalItem &item, const std::set<DuplicateMember> &chosen, NotesInCatalogs &inCatalogs)
{
    const auto *duplicate = dynamic_cast<const VextalItemDuplicate *>(&item);
    if (!duplicate)
        return {};
    std::vector<DuplicateMember> others = duplicate->group();
    std::erase_if(others, [&](const DuplicateMember &member) { return chosen.contains(member); });
    // If nothing is left over but the head isn't selected, the function goes on and returns an
    // empty list, which the caller counts as a last copy.
    if (others.empty() && chosen.contains(duplicate->head()))
        return {};
    const CopyNotes notes = inCatalogs.of({{item.itemID(), item.itemSubID()}});
    QStringList copies;
    for (const DuplicateMember &member : others) {
        const QString path = pathOfCopy(member);
        // A copy counts only if it has a path and all notes of this item. If the item has a tag
        // and a comment and the copy only the tag, deleting the item would lose the comment. The
        // comparison needs sorted ranges, which the sets provide.
        if (!path.isNull() && std::ranges::includes(inCatalogs.of(duplicate->entriesOf(member)), notes))
            copies << path;
    }
    return copies;
}

void askAndDeleteInClouds(const ItemList &items)
{
    if (refusalOfChanges())
        return (void)displayMessage(Text::ChangesAreForbidden());
    // This must be complete before the first call of copiesThatStay, or a copy selected further
    // down would count as one that stays.
    std::set<DuplicateMember> chosen;
    for (const ItemRef &item : items)
        chosen.insert({RealItem(*item).catID, RealItem(*item).catItemID});
    qsizetype lastCopies = 0;
    ItemList deletable;
    CopiesOnDisk copiesOnDisk;
    NotesInCatalogs inCatalogs;
    bool hasFolderOnBackblaze = false;
    for (const ItemRef &item : items) {
        // No value and an empty list mean different things: without a value the item needs no
        // copy, while an empty list means that nothing would remain. Folders on Backblaze are
        // tested first, so they aren't counted as last copies, too.
        const std::optional<QStringList> copies = copiesThatStay(*item, chosen, inCatalogs);
        if (item->isOnBackblaze() && item->isFolder())
            hasFolderOnBackblaze = true;
        else if (copies && copies->isEmpty())
            ++lastCopies;
        else if (canDeleteItem(*item))
            deletable << item;
        if (copies)
            copiesOnDisk[{RealItem(*item).catID, RealItem(*item).catItemID}] = *copies;
    }
    const auto question = [&] {
        if (hasFolderOnBackblaze)
            displayMessage(Text::BackblazeFoldersStay());
        if (lastCopies > 0)
            displayMessage(Text::LastCopiesInStoreStay());
        // With nothing to delete, this ends after the messages, and people aren't asked about an
        // empty list.
        return !deletable.isEmpty() && peopleAgree(deletable);
    };
    if (!askAbout(deletable, question))
        return;
    const QHash<CloudService *, ItemList> byService = itemsByService(deletable);
    for (const auto &[service, itemsThere] : byService.asKeyValueRange())
        deleteItemsInStore(*service, itemsThere, copiesOnDisk);
}
