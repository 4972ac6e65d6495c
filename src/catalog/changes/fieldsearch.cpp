/*
 * Goes through the stored fields of the catalogs on a job's thread and collects the tokens of
 * items with a matching field. Tokens only mean something while their catalog keeps its IDs, so a
 * mark is noted for each catalog with matches and compared after the job. Only if all marks still
 * hold are the tokens turned into items.
 */
#include "catalog/changes/fieldsearch.h"

#include "catalog/contents/updatemark.h"
#include "catalog/entries/itemsasseen.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/snapshot.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"

namespace {
struct FoundByField {
    std::vector<pmrToken> items;
    std::map<quint32, UpdateMark> marks; // of the items' catalogs

    int search(const FieldSearch &wanted, Progress &progress);
    bool stillHold() const;
};

int FoundByField::search(const FieldSearch &wanted, Progress &progress)
{
    constexpr int betweenLooks = 16'384;
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        if (wanted.catalogs && std::ranges::find(*wanted.catalogs, catalog->id()) == wanted.catalogs->end())
            continue;
        progress.setItemName(catalog->name());
        // Taken before the snapshot, so that an update between the two makes stillHold() fail
        // instead of going unnoticed.
        const UpdateMark mark = UpdateMark::of(catalog->contents());
        const CatalogSnapshot snapshot(catalog);
        if (snapshot.result()) {
            if (!wanted.unread)
                return snapshot.result();
            // A later catalog that can't be read doesn't replace the first one.
            if (!wanted.unread->error)
                *wanted.unread = {snapshot.result(), catalog->name()};
            continue;
        }
        int looked = 0;
        for (const flexRecord &field : snapshot.data().fields) {
            // Looks for Stop at the first field and then after each 16,384, as asking for every
            // field would slow down the search.
            if (looked++ % betweenLooks == 0 && progress.isCancelled())
                return Result::Cancelled;
            const auto matches = wanted.matches.find(ItemField::Code(field.field));
            if (matches == wanted.matches.end() || !matches->second(field.data))
                continue;
            const pmrToken item = {ItemClass::Item, catalog->id(), field.id};
            // Compares with the last match only, which is enough as long as the fields of an item
            // follow one another.
            if (items.empty() || !sameToken(items.back(), item)) // another field may have matched, too
                items.push_back(item);
            marks.emplace(catalog->id(), mark);
        }
    }
    return Result::Ok;
}

bool FoundByField::stillHold() const
{
    // A catalog that is no longer in the list counts as changed, too, and is reported without a
    // name.
    for (const auto &[id, mark] : marks) {
        const CatalogRef catalog = CatalogList::singleton().find(id);
        if (!catalog || UpdateMark::of(catalog->contents()) != mark) {
            tellCatalogHasChanged(catalog ? catalog->name() : QString());
            return false;
        }
    }
    return true;
}
}

std::optional<ItemList> findItems(const FieldSearch &search)
{
    FoundByField found;
    const Result error = runJob(ProgressLook{.title = search.title(), .caption = search.caption},
        [&](Progress &progress) { return found.search(search, progress); });
    if (error && error != Result::Cancelled)
        ioErrorNameRef(search.operation, error, {});
    if (error || !found.stillHold())
        return {};
    ItemList items;
    for (const pmrToken &token : found.items)
        items << VextalItem::itemWithPMRToken(token);
    return items;
}
