#include "online/clouds/cloudrenaming.h"

#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemrenaming.h"
#include "catalog/items/realitem.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/snapshot.h"
#include "catalog/versions/itemfinder.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "online/clouds/dropbox.texts.h"

namespace {
// A request about one item in a store. Keeps the old catalog, because an update could change the item's ID
// while the request waits.
struct ItemAction {
    CloudService &service;
    std::shared_ptr<CloudStore> store;
    CatalogSnapshot catalog;
    quint32 id;
    TextID caption;
    std::function<CloudOutcome(const ItemAction &, Progress &)> ask;
    std::function<void(const ItemAction &)> done;
    bool isForCatalog = true; // the result changes the catalog, so it's also needed while the program quits

    CloudItem item() const { return CloudItem::of(ItemReader(catalog, id)); }
    void start() const;
    void tell(const CloudOutcome &failure) const;
};

void ItemAction::start() const
{
    const auto outcome = std::make_shared<CloudOutcome>(CloudOutcome::cancelled());
    service.queue().add({{item().name(), caption, 0, Text::Cancel},
        [=, action = *this](Progress &progress) { *outcome = action.ask(action, progress); },
        [=, action = *this](bool isQuitting) {
            if (isQuitting && !action.isForCatalog)
                return;
            if (outcome->isDone())
                action.done(action);
            else if (!isQuitting && !outcome->isCancelled())
                action.tell(*outcome);
        }});
}

void ItemAction::tell(const CloudOutcome &failure) const
{
    TavForceLog(formatText("%@ %@: %@", {caption(), item().path(), failure.text()}));
    if (failure.needsPeople)
        service.askToConnect(failure, [action = *this] { action.start(); });
    else
        service.tell(item().path() + "\n\n" + failure.text());
    if (isForCatalog)
        announce(Notify::ItemRenamed,
            dbGetCatItemToken(catalog.catalog()->id(), id)); // makes fields show the old name again
}

std::optional<ItemAction> actionFor(CloudService &service, const VextalItem &item, TextID caption)
{
    const RealItem real(item);
    const std::shared_ptr<CloudStore> store = real.isItem() ? service.storeOf(real.catID) : nullptr;
    return store
        ? std::optional(ItemAction{service, store, CatalogSnapshot(real.catID), real.catItemID, caption})
        : std::nullopt;
}

void renameEntry(const ItemAction &action, const QString &name, TMTime modified)
{
    const quint32 catalog = action.catalog.catalog()->id();
    const CatalogSnapshot now(catalog);
    const quint32 entry = ItemFinder(action.catalog.data(), now.data(), true).find(action.id);
    Result error = dbCatItemFileWasRenamed(catalog, entry, name);
    if (!error && modified)
        error = dbChangeCatItemAttributes(catalog, entry, 0, modified, 0);
    if (error)
        action.tell({error});
    else
        announce(Notify::ItemRenamed, dbGetCatItemToken(catalog, entry));
}
}

void renameItemInStore(CloudService &service, const VextalItem &item, const QString &name)
{
    std::optional<ItemAction> action = actionFor(service, item, Text::RenamingInStore);
    if (!action)
        return;
    const auto modified = std::make_shared<TMTime>(0);
    action->ask = [=](const ItemAction &a, Progress &progress) {
        return a.store->rename(a.item(), name, modified.get(), progress);
    };
    action->done = [=](const ItemAction &a) { renameEntry(a, name, *modified); };
    action->start();
}

void makeLinkInStore(
    CloudService &service, const VextalItem &file, std::function<void(const QString &link)> done)
{
    std::optional<ItemAction> action = actionFor(service, file, Text::AskingForLink);
    if (!action)
        return;
    const auto link = std::make_shared<QUrl>();
    action->isForCatalog = false;
    action->ask = [link](const ItemAction &a, Progress &progress) {
        return a.store->makeLink(a.item(), link.get(), progress);
    };
    action->done = [link, done](const ItemAction &) { done(link->toString(QUrl::FullyEncoded)); };
    action->start();
    service.workBegins(); // people are waiting for the link
}
