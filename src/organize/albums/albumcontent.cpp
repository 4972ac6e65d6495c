/*
 * Reads and writes albums as text, finds the items that their references name, and keeps both in
 * step when catalogs change. decode() looks nothing up; a member's `catalog` says whether it
 * hasn't been looked for, is missing, or where it was found. `m_found` records the catalog version
 * to which the item IDs belong, so IDs may be used only with a snapshot from versionOf() or after
 * a new search. Changed references go to `m_replaced`; addReferences() exports them, and
 * findReferences() applies such a table to an album that has the old texts.
 */
#include "organize/albums/albumcontent.h"

#include "catalog/items/vextalitem.h"
#include "platform/system/memory.h"

#include <QHash>

namespace {

constexpr char albumStart[] = "<VextalAlbum>";
constexpr char albumEnd[] = "</VextalAlbum>";
constexpr char itemStart[] = "<item>";

QByteArray textOf(const ItemReference &reference)
{
    QByteArray text;
    reference.appendTo(text);
    return text;
}

quint32 catalogOf(const QByteArray &uuid)
{
    // A reference without a UUID can't name a catalog, so it counts as missing without a query.
    return uuid.isEmpty() ? noID : dbGetCatIDFromUUID(QString::fromUtf8(uuid));
}

// Returns 0 for missing items.
std::vector<quint32> idsAfterUpdate(
    const std::vector<AlbumContent::Item *> &items, const CatalogSnapshot &now, MovedItems &moved)
{
    std::vector<quint32> found;
    std::vector<size_t> missing;
    std::vector<ItemReference> names;
    for (const AlbumContent::Item *item : items) {
        // Items that were found before the update are traced by comparing the versions. The rest
        // get 0 and are searched for by name below.
        found.push_back(item->isThere() ? moved.find(item->reference.itemID) : 0);
        if (found.back() == 0) {
            missing.push_back(found.size() - 1);
            names.push_back(item->reference.asLost()); // the old ID may belong to another item now
        }
    }
    // The pointers are taken only when `names` is complete, because a growing vector moves its
    // elements.
    std::vector<const ItemReference *> wanted;
    for (const ItemReference &name : names)
        wanted.push_back(&name);
    const std::vector<quint32> namesakes = findReferenced(now, wanted);
    for (size_t i = 0; i < missing.size(); ++i) {
        // A reference that wasn't found before the update may be newer than the catalog, because people moved
        // the item just before a crash, or another computer has updated the album already.
        const AlbumContent::Item &item = *items[missing[i]];
        // A member that was missing takes whatever has its name now. One that was there takes it
        // only if that item had the member's ID before; otherwise, another item has got the name,
        // and the member stays at 0.
        if (!item.isThere() || (namesakes[i] && moved.formerly(namesakes[i]) == item.reference.itemID))
            found[missing[i]] = namesakes[i];
    }
    return found;
}

void makeRoom(AlbumContent::Items &items, qsizetype count)
{
    items.reserve(count);
    // Must follow reserve(), because it needs the address of the new buffer.
    platform::useLargePages(items.data(), size_t(count) * sizeof(AlbumContent::Item));
}

// If only a few items are looked for in a large album, the others needn't be hashed. Empty if there are many.
QSet<pmrToken> ifFew(const std::vector<pmrToken> &items, qsizetype all)
{
    constexpr qsizetype muchLess = 8;
    // 100 items in an album of 1000 are few, since 800 is less than 1000; in an album of 800, they
    // aren't. Callers take an empty set to mean that they should hash everything.
    return qsizetype(items.size()) * muchLess < all ? QSet(items.begin(), items.end()) : QSet<pmrToken>();
}

}

// Returns true if the reference differs afterwards, which tells callers that the album has
// changed.
bool AlbumContent::Item::follow(const ItemReader &file)
{
    const ItemReference before = reference;
    reference.follow(file);
    return reference != before;
}

void AlbumContent::Item::lose()
{
    catalog = noID;
    // Adds a flag and keeps the other bits of the ID. From now on, the searches skip this member;
    // only findLost() brings it back.
    reference.itemID |= ItemReference::lostItem;
}

pmrToken AlbumContent::Item::token() const
{
    // Missing members have a null token in common, so callers must rule out null before they
    // compare tokens.
    if (!isThere())
        return {};
    // An item ID of 0 stands for the whole catalog.
    return reference.itemID ? dbGetCatItemToken(catalog, reference.itemID) : dbGetCatalogToken(catalog);
}

AlbumContent AlbumContent::decode(QByteArrayView text, const FormerVersions *former)
{
    AlbumContent album;
    // Only the pointer is kept, so the former versions must outlive the album.
    album.m_former = former;
    // The head is everything before the first item, or before the end tag if there are no items.
    // With neither, the whole text is the head. encode() writes it back unchanged, so whatever
    // else it holds survives.
    qsizetype headEnd = text.indexOf(itemStart);
    if (headEnd < 0)
        headEnd = text.indexOf(albumEnd);
    album.m_head = (headEnd < 0 ? text : text.first(headEnd)).toByteArray();
    QByteArrayView rest = text.sliced(album.m_head.size());
    constexpr qsizetype leastLength = 160; // of a reference; counting them takes longer than reading them
    makeRoom(album.m_items, rest.size() / leastLength);
    QSet<QByteArray> texts; // shares equal texts, because many references name the same catalog and folders
    while (std::optional<ItemReference> reference = ItemReference::takeFrom(rest)) {
        for (QByteArray *repeated : {&reference->uuid, &reference->catName, &reference->folder})
            *repeated = *texts.insert(*repeated);
        // Lost members count as missing at once. The others wait for findItems() or for a method
        // that searches their catalog.
        const quint32 catalog = reference->isLost() ? noID : notLookedFor;
        album.m_items.push_back({std::move(*reference), catalog});
    }
    // Reading stops at the first item that can't be read. Its start tag is then still in the rest,
    // and the album counts as incomplete.
    album.m_isWhole = album.m_head.contains(albumStart) && !rest.contains(itemStart);
    return album;
}

QByteArray AlbumContent::encode() const
{
    constexpr qsizetype usualLength = 256;
    QByteArray text = m_head;
    // Reserved before the loop, so that the large pages are asked for the buffer that the
    // references will fill.
    text.reserve(text.size() + m_items.size() * usualLength);
    platform::useLargePages(text.data(), size_t(text.capacity()));
    if (!text.endsWith('\n'))
        text.append('\n');
    for (const Item &item : m_items)
        item.reference.appendTo(text);
    return text.append(albumEnd).append('\n');
}

bool AlbumContent::refersTo(const QByteArray &catalogUuid) const
{
    return std::ranges::any_of(m_items, [&](const Item &item) { return item.reference.uuid == catalogUuid; });
}

bool AlbumContent::isVersionOf(const AlbumContent &other) const
{
    // True if the shorter album can be made from the longer one by leaving out members. A C is a
    // version of A B C, but C A isn't: after C, no A follows. Albums of the same length must be
    // equal. An empty album would fit any other, so it's ruled out at the end.
    const bool isLonger = m_items.size() > other.m_items.size();
    const Items &longer = isLonger ? m_items : other.m_items, &shorter = isLonger ? other.m_items : m_items;
    auto next = shorter.begin();
    for (const Item &item : longer) {
        if (next != shorter.end() && item.reference == next->reference)
            ++next;
    }
    return !shorter.empty() && next == shorter.end();
}

int AlbumContent::count() const
{
    // Remembers for each UUID whether the catalog is known, so that many members of one catalog
    // need a single query.
    QHash<QByteArray, bool> isListed;
    return int(std::ranges::count_if(m_items, [&](const Item &item) {
        // Members not looked for yet count if their catalog is known. This avoids loading
        // catalogs, but the number may drop once findItems() has run.
        if (item.catalog != notLookedFor)
            return item.isThere();
        const auto known = isListed.constFind(item.reference.uuid);
        return known != isListed.constEnd()
            ? *known
            : *isListed.insert(item.reference.uuid, catalogOf(item.reference.uuid) != noID);
    }));
}

void AlbumContent::findItems()
{
    // Grouped by catalog, so each one needs only one snapshot and one search.
    QHash<QByteArray, std::vector<Item *>> byCatalog;
    for (Item &item : m_items) {
        if (!item.isLost())
            byCatalog[item.reference.uuid].push_back(&item);
    }
    for (auto items = byCatalog.cbegin(); items != byCatalog.cend(); ++items) {
        const quint32 catalog = catalogOf(items.key());
        // If the catalog isn't known here, its members are marked as missing, which also keeps
        // count() from asking again.
        if (catalog != noID)
            findItemsIn(versionOf(catalog), items.value());
        else
            std::ranges::for_each(items.value(), [](Item *item) { item->catalog = noID; });
    }
}

// An album that has already followed the update needs the current version, even if others haven't yet.
CatalogSnapshot AlbumContent::versionOf(quint32 catalog) const
{
    // `m_found` tells which version this album's IDs belong to. If it has no entry, the album
    // starts with the former version and can follow the update from there.
    if (m_former) {
        const auto former = m_former->find(catalog);
        const auto known = m_found.constFind(catalog);
        if (former != m_former->end()
            && (known == m_found.constEnd() || *known == UpdateMark::of(former->second->catalog.contents())))
            return former->second->catalog;
    }
    return CatalogSnapshot(catalog); // loads the catalog, which may apply someone else's update
}

bool AlbumContent::findItemsIn(const CatalogSnapshot &catalog)
{
    // Returns false if there is no catalog to search.
    return catalog.catalog() && findItemsIn(catalog, itemsOf(catalog.catalog()->id()));
}

bool AlbumContent::findItemsIn(const CatalogSnapshot &snapshot, const std::vector<Item *> &items)
{
    if (snapshot.result()) // its server may be hanging, so the items aren't missing yet
        return false;
    const auto isNew = [](const Item *item) { return item->catalog == notLookedFor; };
    const quint32 catalog = snapshot.catalog()->id();
    const UpdateMark mark = UpdateMark::of(snapshot.contents());
    const auto known = m_found.constFind(catalog);
    // Nothing to do if the version is the same and no member waits for a search. To force a new
    // search in the same version, set members to `notLookedFor` first, as findMissing() does.
    if (known != m_found.constEnd() && *known == mark && std::ranges::none_of(items, isNew))
        return false;
    // Recorded even if `items` is empty; followUpdate() relies on that.
    m_found.insert(catalog, mark);
    std::vector<const ItemReference *> wanted;
    for (const Item *item : items)
        wanted.push_back(&item->reference);
    const std::vector<quint32> found = findReferenced(snapshot, wanted);
    bool haveOtherIDs = false;
    for (size_t i = 0; i < items.size(); ++i) {
        Item &item = *items[i];
        // A reference to the whole catalog needs no item: it's there as soon as the catalog is.
        const bool isCatalog = item.reference.itemID == 0;
        item.catalog = isCatalog || found[i] != 0 ? catalog : noID;
        // If a reference with ID 12 is found as 15, it takes the new ID. The result is true only
        // in such cases, not when an item is merely found.
        if (found[i] != 0 && found[i] != item.reference.itemID) {
            item.follow(ItemReader(snapshot, found[i])); // its name may be new, too
            haveOtherIDs = true;
        }
    }
    return haveOtherIDs;
}

// Other changes than updates may have brought them back.
void AlbumContent::findMissing(std::vector<Item *> items, const CatalogSnapshot &catalog)
{
    std::erase_if(items, &Item::isThere);
    // Without this mark, findItemsIn() would return early if the version is known.
    for (Item *item : items)
        item->catalog = notLookedFor;
    findItemsIn(catalog, items);
}

void AlbumContent::lookAgainIn(quint32 catalog)
{
    for (Item &item : m_items) {
        // A missing member doesn't hold the ID of its catalog any more, so those of other catalogs
        // are reset, too. This only marks them; the search comes later.
        if (!item.isLost() && (item.catalog == catalog || item.catalog == noID))
            item.catalog = notLookedFor;
    }
}

std::vector<pmrToken> AlbumContent::tokens() const
{
    std::vector<pmrToken> tokens;
    // Missing members are left out, so an index into the result isn't a place in the album.
    for (const Item &item : m_items) {
        if (item.isThere())
            tokens.push_back(item.token());
    }
    return tokens;
}

ItemList AlbumContent::itemsThere(const ItemRef &album) const
{
    // Keeps one snapshot for each catalog, so that versionOf() runs once for each and all its
    // items are read from the same version.
    std::map<quint32, CatalogSnapshot> versions;
    ItemList list;
    list.reserve(m_items.size());
    for (const Item &item : m_items) {
        if (!item.isThere())
            continue;
        auto version = versions.find(item.catalog);
        if (version == versions.end())
            version = versions.emplace(item.catalog, versionOf(item.catalog)).first;
        // ID 0 gives the catalog itself. Other items are listed only if the snapshot has a record
        // for them.
        if (item.reference.itemID == 0)
            list << VextalItem::itemWithCatalog(item.catalog, album);
        else if (const ItemReader file(version->second, item.reference.itemID); file)
            list << std::make_shared<VextalItem>(item.token(), album, file.record().isFolder());
    }
    return list;
}

AlbumContent::Items::iterator AlbumContent::find(const pmrToken &item)
{
    // Missing members have a null token, so a null argument would find the first of them. It gives
    // the end instead, which insert() and move() use to put items last.
    return item.isNull() ? m_items.end() : std::ranges::find(m_items, item, &Item::token);
}

std::vector<AlbumContent::Item *> AlbumContent::itemsOf(quint32 catalog)
{
    // Compares UUIDs, not `catalog`, so members that are missing or not looked for yet are
    // included. The pointers are valid only until members are added or removed.
    const QByteArray catalogUuid = dbGetCatalogUUID(catalog).toUtf8();
    std::vector<Item *> items;
    for (Item &item : m_items) {
        if (item.reference.uuid == catalogUuid && !item.isLost())
            items.push_back(&item);
    }
    return items;
}

void AlbumContent::findItemsLike(const std::vector<pmrToken> &items)
{
    // A catalog is searched once, however many of the items it holds. Null tokens are skipped,
    // such as a `before` that stands for the end.
    QSet<quint32> catalogs;
    for (const pmrToken &item : items) {
        if (item.isNull() || catalogs.contains(item.catID))
            continue;
        catalogs.insert(item.catID);
        findItemsIn(versionOf(item.catID));
    }
}

bool AlbumContent::insert(const std::vector<pmrToken> &items, const pmrToken &before)
{
    // Members not looked for yet have a null token. Without these searches, items already in the
    // album would be added twice, and `before` might not be found.
    findItemsLike(items);
    findItemsLike({before});
    QSet<pmrToken> known;
    const QSet<pmrToken> few = ifFew(items, m_items.size());
    for (const Item &item : m_items) {
        if (const pmrToken token = item.token(); few.isEmpty() || few.contains(token))
            known.insert(token);
    }
    // The reference to a catalog and its snapshot are made once and copied for each of its items.
    struct Source {
        ItemReference catalog;
        CatalogSnapshot version;
    };
    std::map<quint32, Source> sources;
    // An index, because makeRoom() may move the members and make iterators invalid.
    const qsizetype place = find(before) - m_items.begin();
    const qsizetype others = m_items.size();
    makeRoom(m_items, others + qsizetype(items.size()));
    for (const pmrToken &item : items) {
        if (known.contains(item))
            continue;
        // Added at once, so an item that occurs twice in `items` is inserted once.
        known.insert(item);
        auto source = sources.find(item.catID);
        if (source == sources.end())
            source =
                sources.emplace(item.catID, Source{ItemReference::to(item.catID, 0), versionOf(item.catID)})
                    .first;
        // Starts as a reference to the whole catalog. For ID 0 it's complete; otherwise, follow()
        // below makes it refer to the item.
        Item member = {source->second.catalog, item.catID};
        if (member.reference.uuid.isEmpty())
            continue; // locked catalogs of an old version have no ID to refer to
        if (item.catItemID != 0) {
            const ItemReader file(source->second.version, item.catItemID);
            if (!file)
                continue; // deleted meanwhile; a reference without an item would mean the whole catalog
            member.reference.follow(file);
        }
        m_items.push_back(std::move(member));
    }
    // The new members were appended and now move to their place. With A B C, place 1 and new X Y,
    // A B C X Y becomes A X Y B C.
    std::rotate(m_items.begin() + place, m_items.begin() + others, m_items.end());
    return m_items.size() > others;
}

bool AlbumContent::move(const std::vector<pmrToken> &items, const pmrToken &before)
{
    findItemsLike(items);
    findItemsLike({before});
    const QSet<pmrToken> moved(items.begin(), items.end());
    const auto isMoved = [&](const Item &item) { return item.isThere() && moved.contains(item.token()); };
    // If people drop the items on one of themselves, insert them before the next item that isn't moved.
    const auto target = std::find_if_not(find(before), m_items.end(), isMoved);
    // Nothing changes if the moved items already end the part before the target or begin the part
    // after it. Moving B and C before D in A B C D is such a case.
    if (std::is_partitioned(m_items.begin(), target, std::not_fn(isMoved))
        && std::is_partitioned(target, m_items.end(), isMoved))
        return false; // they are already there
    // Gathers the moved items on both sides of the target. Moving A and D before C in A B C D
    // turns A B into B A and C D into D C, which gives B A D C. The items keep their order in the
    // album, whatever their order in `items`.
    std::stable_partition(m_items.begin(), target, std::not_fn(isMoved));
    std::stable_partition(target, m_items.end(), isMoved);
    return true;
}

bool AlbumContent::remove(const std::vector<pmrToken> &items)
{
    findItemsLike(items);
    const QSet<pmrToken> removed(items.begin(), items.end());
    // Members that aren't there are kept even if `items` contains a null token, which would equal
    // theirs.
    return m_items.removeIf(
        [&](const Item &item) { return item.isThere() && removed.contains(item.token()); });
}

std::vector<qsizetype> AlbumContent::placesOf(const std::vector<pmrToken> &items)
{
    findItemsLike(items);
    QHash<pmrToken, qsizetype> known;
    const QSet<pmrToken> few = ifFew(items, m_items.size());
    for (const Item &item : m_items) {
        // Places count all members, including missing ones. Only items that are there get a place.
        if (const pmrToken token = item.token(); item.isThere() && (few.isEmpty() || few.contains(token)))
            known.insert(token, &item - m_items.data());
    }
    std::vector<qsizetype> places;
    // One place for each item, in the order of `items`, as putBack() expects.
    for (const pmrToken &item : items)
        places.push_back(known.value(item, notThere));
    return places;
}

bool AlbumContent::putBack(const std::vector<pmrToken> &items, const std::vector<qsizetype> &places)
{
    // Items that are still in the album are taken out first. Otherwise, insert() would skip them
    // as known, and they would stay where they are.
    const bool hasRemoved = remove(items);
    // Sorts the items by their old places, since the merge below walks through them in that order.
    QMap<qsizetype, pmrToken> inOrder;
    QHash<pmrToken, qsizetype> placeOf;
    for (size_t i = 0; i < items.size(); ++i) {
        if (items[i].isNull() || places[i] == notThere)
            continue;
        inOrder.insert(places[i], items[i]);
        placeOf.insert(items[i], places[i]);
    }
    const qsizetype others = m_items.size();
    const QList<pmrToken> added = inOrder.values();
    // A null `before` appends them, so everything from `others` on has been put back. Items that
    // insert() skips, such as deleted ones, are just absent there.
    const bool hasAdded = insert({added.begin(), added.end()}, {});
    Items merged;
    makeRoom(merged, m_items.size());
    const auto middle = m_items.begin() + others;
    for (auto other = m_items.begin(), back = middle; other != middle || back != m_items.end();) {
        // An item goes back as soon as the merged list has reached its old place. With A C left, B
        // from place 1 and D from place 3: A, then B at size 1, C, and D at size 3. If too few
        // others are left, the remaining items follow at the end.
        const bool isHere =
            back != m_items.end() && (other == middle || placeOf.value(back->token()) <= merged.size());
        merged.push_back(std::move(isHere ? *back++ : *other++));
    }
    m_items = std::move(merged);
    return hasRemoved || hasAdded;
}

bool AlbumContent::lose(quint32 catalog, const QSet<quint32> &items)
{
    const CatalogSnapshot snapshot = versionOf(catalog);
    bool hasLost = false;
    for (Item *item : itemsOf(catalog)) {
        if (!item->isThere() || !items.contains(item->reference.itemID))
            continue;
        const ItemReference before = item->reference;
        // Updates the reference a last time before it's marked, so that it describes the item as
        // it was when it got lost.
        item->follow(ItemReader(snapshot, before.itemID));
        item->lose();
        // Keeps the old text with the ID, so that addReferences() can still export it after the
        // member has changed.
        m_replaced.push_back({before, catalog, before.itemID, UpdateMark::of(snapshot.contents())});
        hasLost = true;
    }
    return hasLost;
}

bool AlbumContent::findLost(quint32 catalog, const Albums::References &references)
{
    // The items of this catalog that the album has now. A lost member that turns out to be one of
    // them is removed instead of restored, so no item is listed twice.
    QSet<quint32> known;
    for (const Item &item : std::as_const(m_items)) {
        if (item.catalog == catalog)
            known.insert(item.reference.itemID);
    }
    QSet<const Item *> doubles; // people have added the items again
    bool hasFound = false;
    for (Item &item : m_items) {
        // The table is looked up by the text of the reference. Texts it doesn't have give 0, and
        // those members stay lost.
        const quint32 id = item.isLost() ? references.value(textOf(item.reference.asLost())) : 0;
        if (id == 0)
            continue;
        hasFound = true;
        if (known.contains(id))
            doubles.insert(&item);
        else
            item = {ItemReference::to(catalog, id), catalog};
        known.insert(id);
    }
    m_items.removeIf([&](const Item &item) { return doubles.contains(&item); });
    return hasFound;
}

bool AlbumContent::follow(quint32 catalog, const ItemsFollowed &happened)
{
    const CatalogSnapshot snapshot = versionOf(catalog);
    // If another computer has updated the catalog since, these IDs belong to other items now.
    if (m_found.value(catalog) != UpdateMark::of(snapshot.contents()))
        return findItemsIn(snapshot);
    // Follows a chain of new IDs to its end: with 5 to 8 and 8 to 11, 5 gives 11. The chain must
    // not lead back to itself.
    const auto currentID = [&](quint32 id) {
        while (happened.renumbered.contains(id))
            id = happened.renumbered.value(id);
        return id;
    };
    // Earlier replacements point to items by ID as well, so they have to follow, or
    // addReferences() would export old IDs.
    for (Replaced &one : m_replaced)
        one.item = one.catalog == catalog ? currentID(one.item) : one.item;
    QSet<quint32> changedNow;
    for (const quint32 id : happened.changed)
        changedNow.insert(currentID(id));
    // No value leaves a member alone. An ID makes replaceReferences() update the member, or remove
    // it if there is no such item.
    const bool hasReplaced = replaceReferences(snapshot, [&](const Item &item) -> std::optional<quint32> {
        if (item.catalog != catalog || item.reference.itemID == 0)
            return {};
        const quint32 id = currentID(item.reference.itemID);
        const ItemReader file(snapshot, id);
        // An item that can't be read counts as gone only if something was deleted.
        const bool isGone = !file && !happened.deleted.isEmpty();
        // A change of the parent folder counts, too, because the reference contains the folder.
        const bool hasChanged = file
            && (id != item.reference.itemID || changedNow.contains(id) || changedNow.contains(file.parent()));
        return isGone || hasChanged ? std::optional(id) : std::nullopt;
    });
    // settleMissing() has to stand first; after a true `hasReplaced`, it would be skipped.
    const bool changed = settleMissing(snapshot, changedNow) || hasReplaced;
    if (!happened.mayHaveNew)
        return changed;
    // Missing members are marked for a new search, because one of the new items may be theirs.
    // Without the mark, findItemsIn() would stop at the known version.
    for (Item *item : itemsOf(catalog))
        item->catalog = item->isThere() ? catalog : notLookedFor;
    return findItemsIn(snapshot) || changed;
}

// A renamed or moved item may have the name of a missing one now. They are the same if the program crashed
// after this album was saved with that name, but before the catalog was. Otherwise, the missing one can only
// come back as a new file, and the album would confuse the two after a restart.
bool AlbumContent::settleMissing(const CatalogSnapshot &catalog, const QSet<quint32> &changed)
{
    std::vector<Item *> missing;
    std::vector<const ItemReference *> names;
    // Without changed items, no missing member can have got a namesake, so nothing is searched.
    for (Item *item : changed.isEmpty() ? std::vector<Item *>() : itemsOf(catalog.catalog()->id())) {
        if (item->catalog == noID) {
            missing.push_back(item);
            names.push_back(&item->reference);
        }
    }
    if (missing.empty() || catalog.result())
        return false;
    const std::vector<quint32> found = findReferenced(catalog, names);
    const quint32 catalogID = catalog.catalog()->id();
    QSet<const Item *> taken;
    bool hasFound = false;
    for (size_t i = 0; i < missing.size(); ++i) {
        const ItemReader file(catalog, found[i]);
        // Considers only namesakes that have changed themselves or whose folder has. Others can't
        // have got the name through this change.
        if (!file || !(changed.contains(file.id()) || changed.contains(file.parent())))
            continue;
        Item &item = *missing[i];
        // Another creation date means another file, and an item that the album already has must
        // not be listed twice. In both cases, the missing member is removed. Otherwise, it's taken
        // to be this item.
        if (item.reference.created != file.record().created
            || find(dbGetCatItemToken(catalogID, file.id())) != m_items.end()) {
            taken.insert(&item);
            continue;
        }
        item.catalog = catalogID;
        item.follow(file);
        hasFound = true;
    }
    if (!taken.isEmpty())
        m_items.removeIf([&](const Item &item) { return taken.contains(&item); });
    return hasFound || !taken.isEmpty();
}

bool AlbumContent::replaceReferences(const CatalogSnapshot &catalog, const ItemMeant &meant)
{
    if (catalog.result()) // its items aren't gone, they only can't be read
        return false;
    const quint32 catalogID = catalog.catalog()->id();
    bool changed = false;
    QSet<const Item *> gone; // collect them first, because removeIf() moves items while it runs
    for (Item *item : itemsOf(catalogID)) {
        const std::optional<quint32> id = meant(*item);
        if (!id)
            continue;
        const ItemReader file(catalog, *id);
        // Copied before follow() changes it, because other albums still have the old text and look
        // it up by that.
        const ItemReference before = item->reference;
        if (!file)
            gone.insert(item);
        else if (!item->follow(file))
            continue;
        // References that stay the same leave no entry. Those of removed members do, so that an
        // album with the same reference can drop it as well.
        m_replaced.push_back({before, catalogID, *id, UpdateMark::of(catalog.contents())});
        changed = true;
    }
    if (!gone.isEmpty())
        m_items.removeIf([&](const Item &item) { return gone.contains(&item); });
    return changed;
}

bool AlbumContent::followUpdate(FormerVersion &former, const CatalogSnapshot &now)
{
    const quint32 catalog = now.catalog()->id();
    // The IDs don't belong to the former version, so comparing the two versions would mislead. The
    // references are looked up in the current one instead.
    if (m_found.contains(catalog) && m_found.value(catalog) != UpdateMark::of(former.catalog.contents()))
        return findItemsIn(now);
    std::vector<Item *> items = itemsOf(catalog);
    // Missing members get a last search in the former version, so that any found there can be
    // traced by ID like the rest.
    findMissing(items, former.catalog);
    // References to the whole catalog have no item ID to trace.
    std::erase_if(items, [](const Item *item) { return item->reference.itemID == 0; });
    const bool isReplaced = former.catalog.catalog()->id() != catalog; // see catalogWasReplaced()
    const std::vector<quint32> newIDs = idsAfterUpdate(items, now, former.comparedWith(now));
    QSet<quint32> found;
    QSet<const Item *> dropped;
    bool changed = false;
    for (size_t i = 0; i < items.size(); ++i) {
        Item &item = *items[i];
        // If another version has replaced the catalog, the member is only missing and keeps its
        // reference. After a normal update, the item is gone, so the member is marked as lost.
        if (newIDs[i] == 0 && isReplaced) {
            item.catalog = noID; // people may bring back the version that has it
        } else if (newIDs[i] == 0) {
            item.lose();
            changed = true;
        } else if (found.contains(newIDs[i])) {
            dropped.insert(&item);
        } else {
            // If the members 4 and 9 both become 12, the first one keeps its place and the second
            // is dropped.
            found.insert(newIDs[i]);
            item.catalog = catalog;
            // With |=, follow() runs even if `changed` is already true; || would skip it.
            changed |= item.follow(ItemReader(now, newIDs[i]));
        }
    }
    findItemsIn(now, {}); // all are found, so this only remembers the version
    m_items.removeIf([&](const Item &item) { return dropped.contains(&item); });
    return changed || !dropped.isEmpty();
}

QSet<quint32> AlbumContent::catalogsToFollow() const
{
    QSet<quint32> catalogs;
    for (const Replaced &one : m_replaced)
        catalogs.insert(one.catalog);
    return catalogs;
}

void AlbumContent::addReferences(
    quint32 catalog, const QSet<quint32> &changed, Albums::References *references) const
{
    const CatalogSnapshot snapshot = versionOf(catalog);
    for (const Item &item : m_items) {
        // ID 0 stands in for members of other catalogs, so the reader is empty and they are passed
        // over, like references to a whole catalog.
        const ItemReader file(snapshot, item.catalog == catalog ? item.reference.itemID : 0);
        if (file && (changed.contains(file.id()) || changed.contains(file.parent())))
            references->insert(textOf(item.reference), file.id());
    }
    for (const Replaced &one : m_replaced) {
        // IDs hold for one version only, so replacements recorded for another version are left
        // out.
        if (one.catalog == catalog && one.version == UpdateMark::of(snapshot.contents()))
            references->insert(textOf(one.reference), one.item);
    }
}

bool AlbumContent::findReferences(const CatalogSnapshot &catalog, const Albums::References &references)
{
    // Members whose text isn't in the table stay as they are. The others take the ID given there,
    // or are removed if the catalog has no such item.
    return replaceReferences(catalog, [&](const Item &item) {
        const auto known = references.constFind(textOf(item.reference));
        return known == references.constEnd() ? std::nullopt : std::optional(*known);
    });
}
