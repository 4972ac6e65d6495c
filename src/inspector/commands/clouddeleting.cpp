#include "inspector/commands/clouddeleting.h"

#include "catalog/items/asseen.h"
#include "catalog/items/realitem.h"
#include "catalog/records/catalogprefs.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/itemdeleting.h"
#include "inspector/commands/lastcopies.h"
#include "online/clouds/cloudservice.h"
#include "online/windows/clouds/cloudcommands.h"

static bool peopleAgree(const ItemList &items)
{
    const auto isFolder = [](const ItemRef &item) { return item->isFolder(); };
    const auto isOnBackblaze = [](const ItemRef &item) { return item->isOnBackblaze(); };
    QStringList details = {Text::GoesFromStore()};
    if (std::ranges::any_of(items, isOnBackblaze))
        details << Text::GoesForGood();
    if (std::ranges::any_of(items, isFolder))
        details << Text::FolderGoesWithContents();
    const QString question = items.size() == 1 ? Text::DeleteInStoreQuestion(items.first()->name())
                                               : Text::DeleteSeveralInStoreQuestion(items.size());
    return confirm(question, details.join('\n'), Text::Delete, Stakes::High);
}

void askAndDeleteInClouds(const ItemList &items)
{
    if (Prefs::forbidChanges.get())
        return (void)displayMessage(Text::ChangesAreForbidden());
    const std::set<DuplicateMember> lastCopies = lastCopiesAmong(items);
    ItemList deletable;
    bool hasFolderOnBackblaze = false;
    for (const ItemRef &item : items) {
        const RealItem real(*item);
        if (item->isOnBackblaze() && item->isFolder())
            hasFolderOnBackblaze = true;
        else if (canDeleteItem(*item) && !lastCopies.contains({real.catID, real.catItemID}))
            deletable << item;
    }
    if (hasFolderOnBackblaze)
        displayMessage(Text::BackblazeFoldersStay());
    if (deletable.isEmpty() || !askAbout(deletable, [&] { return peopleAgree(deletable); }))
        return;
    QHash<CloudService *, ItemList> byService;
    for (const ItemRef &item : deletable)
        byService[cloudServiceOf(RealItem(*item).catID)] << item;
    for (const auto &[service, itemsThere] : byService.asKeyValueRange()) {
        if (service)
            deleteItemsInStore(*service, itemsThere);
    }
}
