/*
 * Merges two sets of edits to a catalog by replaying the differences between an older version and
 * one descendant on a copy of the other. findChanges() sorts items into changes and removals; the
 * later steps then edit m_result, while the three inputs stay as they are. IDs can differ between
 * versions, so m_find leads from `base` to `theirs`, and m_places remembers where items of `mine`
 * ended up, because later steps need that to find folders. The order is fixed: values and
 * additions, then moves, then removals. Edits that find no place are reported in m_lost.
 */
#include "catalog/versions/itemmerge.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/versions/itemfinder.h"
#include "catalog/versions/moveditems.h"
#include "catalog/versions/replacedtexts.h"
#include "core/base/format.h"
#include "core/text/strings.h"

#include <algorithm>

namespace {
constexpr int deepest = 4096; // nested folders; if there are more, it's a loop

// Ignores a folder's size and number of children, because they are calculated from its contents, and its
// number on the disk, which older catalogs don't have.
bool sameValues(ItemRecord a, ItemRecord b)
{
    if (a.isFolder() && b.isFolder()) {
        a.setSize(b.size());
        a.type = b.type;
    }
    if (!a.isOneFile() && !b.isOneFile())
        a.creator = b.creator;
    // This includes the ID and the parent, so a moved item counts as changed. To compare items
    // whose IDs differ, the caller must make these equal first, as isUntouched() does.
    return memcmp(&a, &b, sizeof a) == 0;
}

// These flags say whether an item has the field, and follow it. If they were merged on their own, a comment
// that one person clears while another edits it would stay without its flag, and nobody would see it.
constexpr struct {
    quint32 field, flag;
} flagsOfFields[] = {
    {ItemField::Comment, ItemFlag::HasComment},
    {ItemField::Details, ItemFlag::HasDetails},
    {ItemField::NameOnDisk, ItemFlag::RenamedInCatalog},
};

// The name on the disk is stored only if it differs from the name in the catalog. To merge them, both are
// needed.
ItemValues withBothNames(ItemValues values)
{
    // An item with the name "a.jpg" and no name on the disk gets "a.jpg" for both. Otherwise, the
    // missing field would look like a deleted one beside a version that has it. changeFields()
    // drops it again if both are equal.
    if (!values.contains(ItemField::NameOnDisk))
        values.insert(ItemField::NameOnDisk, values.value(ItemField::Name));
    return values;
}

template <typename Finder>
std::function<quint32(quint32)> findWith(const std::shared_ptr<Finder> &finder)
{
    return [finder](quint32 item) { return finder->find(item); };
}
}

ItemMerge::ItemMerge(const ItemData &base, const ItemData &mine, const ItemData &theirs,
    const std::shared_ptr<MovedItems> &moved, LostEdits *lost, const NewerByItem &newer)
    : m_base(base)
    , m_mine(mine)
    , m_theirs(theirs)
    , m_result(theirs)
    , m_moved(moved)
    , m_find(moved ? findWith(moved) : findWith(std::make_shared<ItemFinder>(base, theirs, false)))
    , m_lost(lost)
    , m_newer(newer)
{
    m_result.highestUsedID = std::max(mine.highestUsedID, theirs.highestUsedID);
}

ItemData ItemMerge::run()
{
    findChanges();
    // The changes are sorted by their IDs in `mine`, so a new folder is added, and known to
    // m_places, before the new items inside it.
    for (const Change &change : m_changes) {
        if (change.before == 0)
            add(change.now);
        else
            changeValues(change);
    }
    // Moves need the new folders of `mine` in the result. Removals come last, because a folder can
    // be removed only when its contents have been moved out or deleted.
    for (const Change &change : m_changes)
        changeFolder(change);
    if (!m_removed.empty())
        removeAll();
    return m_result;
}

void ItemMerge::findChanges()
{
    std::vector<quint32> newItems;
    quint64 before = 0, now = 0;
    // Both lists must be sorted by ID. With 1, 2, 3 in `base` and 1, 3, 4 in `mine`, 2 is removed,
    // 4 is new, and 1 and 3 are compared.
    while (before < m_base.count() || now < m_mine.count()) {
        const ItemRecord *old = m_base.recordAt(before);
        const ItemRecord *item = m_mine.recordAt(now);
        if (!item || (old && old->id < item->id)) {
            m_removed.push_back(old->id);
            ++before;
        } else if (!old || item->id < old->id) {
            newItems.push_back(item->id);
            ++now;
        } else {
            if (!sameValues(*old, *item))
                m_changes.push_back({old->id, item->id});
            ++before;
            ++now;
        }
    }
    findChangedFields();
    // An item whose origin is found counts as changed, not as new, so that it's merged with what
    // others did to the old one.
    for (quint32 item : newItems)
        m_changes.push_back({origin(item), item});
    // An item can be in the list more than once, for its record and for its fields, but must be
    // merged once. unique() finds just neighbours, so it needs the sorted list, as does run().
    std::ranges::sort(m_changes, {}, &Change::now);
    const auto repeated = std::ranges::unique(m_changes, {}, &Change::now);
    m_changes.erase(repeated.begin(), repeated.end());
    // An item that moved from ID 7 to 12 was first noted as 7 removed and 12 new. Now that it's
    // the change {7, 12}, 7 must leave m_removed, or removeAll() might delete it.
    for (const Change &change : m_changes) {
        const auto moved = std::lower_bound(m_removed.begin(), m_removed.end(), change.before);
        if (change.before != change.now && moved != m_removed.end() && *moved == change.before)
            m_removed.erase(moved);
    }
}

// For items that exist in both.
void ItemMerge::findChangedFields()
{
    memWalkDifferences(m_base.fields, m_mine.fields, [this](quint32 id) {
        if (m_base.record(id) && m_mine.record(id))
            m_changes.push_back({id, id});
        return true;
    });
}

// If an item got a new ID when it was moved, this returns its old one.
quint32 ItemMerge::origin(quint32 item) const
{
    // If the old ID is still in use in `mine`, the new item exists beside the old one and is added
    // as an item of its own.
    const quint32 old = blocksOfItem(m_mine, item);
    return m_base.record(old) && !m_mine.record(old) ? old : 0;
}

std::optional<quint32> ItemMerge::folderFor(quint32 item)
{
    if (item == 0)
        return 0;
    if (const auto place = m_places.constFind(item); place != m_places.constEnd())
        return *place;
    // 0 would mean the top level, so a folder that's gone must be returned as no value.
    const quint32 found = m_find(item);
    return found ? std::optional(found) : std::nullopt;
}

// Keeps what people have added, even if its folder is gone.
void ItemMerge::add(quint32 item)
{
    ItemRecord record = *m_mine.record(item);
    const std::optional<quint32> folder = folderFor(record.parent);
    // If a save failed at the very end, another computer may have finished it, so the item is there already.
    const ItemRecord *there = m_theirs.record(item);
    if (there && there->parent == folder && sameValues(record, *there)
        && itemName(m_mine, item) == itemName(m_theirs, item)) {
        m_places.insert(item, item);
        return changeFields({0, item}, item);
    }
    if (!folder)
        lose(m_mine, record.parent);
    record.id = qMax(item, m_result.nextItemID());
    record.parent = folder.value_or(0);
    m_places.insert(item, record.id);
    const qint64 size = record.isFolder() ? 0 : qint64(record.size());
    if (record.isFolder()) { // its contents are counted when they are added
        record.setSize(0);
        record.type = 0;
    }
    memAppendItem(m_result.items, &record);
    for (const flexRecord &field : memGetFlexFields(m_mine.fields, item)) {
        memAddFlexDataAtEnd(
            m_result.fields, record.id, field.field, quint64(field.data.size()), field.data.data());
    }
    addToFolders(record.parent, size, 1);
}

void ItemMerge::changeValues(const Change &change)
{
    quint32 place = m_find(change.before);
    if (place == 0) {
        place = findEdited(change.now);
        if (place == 0)
            return loseComment(change);
        // This must come before the merge. If `base` has the comment "A" and the recognized file
        // has none, the merge would take that for a comment that somebody has cleared.
        annotate(place, change.before);
    }
    changeRecord(change, place);
    changeFields(change, place);
    m_places.insert(change.now, place);
}

// If people edited a file and then renamed it, only `mine` knows the size and date with which the update has
// found it.
quint32 ItemMerge::findEdited(quint32 item)
{
    if (!m_moved)
        return 0;
    if (!m_edited)
        m_edited = std::make_shared<MovedItems>(m_mine, m_theirs);
    const quint32 found = m_edited->find(item);
    // If `found` already belongs to an item of `base`, it isn't taken, or two items would be
    // merged into one place.
    return found && m_moved->formerly(found) == 0 ? found : 0;
}

// The update didn't recognize this item, so it has nothing of what people had written about it in `base`.
void ItemMerge::annotate(quint32 place, quint32 before)
{
    const ItemRecord &old = *m_base.record(before);
    ItemRecord record = *m_result.record(place);
    const auto give = [&](quint32 field, const QByteArray &text) {
        if (!text.isEmpty())
            memChangeFlexData(m_result.fields, place, field, quint64(text.size()), text.constData());
    };
    for (const quint32 field : {ItemField::Comment, ItemField::FinderTags}) {
        if (fieldOfItem(m_result, place, field).isEmpty())
            give(field, fieldOfItem(m_base, before, field).toByteArray());
    }
    // The order matters: the result's own name must be read before it's replaced. If "1.jpg" was
    // called "Beach" and is now "2.jpg", "2.jpg" becomes the name on the disk and "Beach" the name
    // in the catalog.
    if (old.flags & ~record.flags & ItemFlag::RenamedInCatalog) {
        give(ItemField::NameOnDisk, itemName(m_result, place));
        give(ItemField::Name, itemName(m_base, before));
    }
    if (!(record.flags & ItemFlag::Label))
        record.flags |= old.flags & ItemFlag::Label;
    record.flags |= old.flags & (ItemFlag::HasComment | ItemFlag::RenamedInCatalog);
    memSetItemWithSameID(m_result.items, &record);
}

void ItemMerge::changeFolder(const Change &change)
{
    const auto place = m_places.find(change.now);
    if (change.before == 0 || place == m_places.end())
        return;
    const quint32 folder = m_mine.record(change.now)->parent;
    if (folder == m_base.record(change.before)->parent || staysWhereTheyMovedIt(change.before))
        return;
    // The parent can differ just because the folder itself got a new ID. If the item is still in
    // it, folderFor() leads to the folder where it already is, and move() changes nothing. Neither
    // of them may insert into m_places, because that can invalidate `place`.
    if (const std::optional<quint32> target = folderFor(folder))
        *place = move(*place, *target);
    else
        lose(m_mine, folder);
}

void ItemMerge::changeRecord(const Change &change, quint32 place)
{
    const ItemRecord &base = *m_base.record(change.before);
    const ItemRecord theirs = *m_result.record(place);
    const auto &[newer, older] = newerFirst(*m_mine.record(change.now), theirs, m_newer(change.now));
    ItemRecord record = theirs;
    record.flags =
        mergeFlags(base.flags, newer.flags, older.flags, {ItemFlag::Label, ItemFlag::ContainerKind});
    for (const auto &[field, flag] : flagsOfFields) // changeFields() merges these
        record.flags = (record.flags & ~flag) | (theirs.flags & flag);
    record.creator = mergeValue(base.creator, newer.creator, older.creator);
    record.created = mergeValue(base.created, newer.created, older.created);
    record.modified = mergeValue(base.modified, newer.modified, older.modified);
    if (!record.isFolder()) {
        const quint64 size = mergeValue(base.size(), newer.size(), older.size());
        // `record` still has the old size here, so this must precede setSize(). If a file shrinks
        // from 30 to 10, the unsigned difference wraps around, and the cast turns it into -20.
        addToFolders(record.parent, qint64(size - record.size()), 0);
        record.type = mergeValue(base.type, newer.type, older.type);
        record.setSize(size);
    }
    memSetItemWithSameID(m_result.items, &record);
}

void ItemMerge::changeFields(const Change &change, quint32 place)
{
    ItemValues base = itemValues(m_base.fields, change.before);
    const ItemValues mine = itemValues(m_mine.fields, change.now);
    const ItemValues theirs = itemValues(m_result.fields, place);
    // Two people may have written the first title and the first headline, or the first camera and the first
    // artist.
    const std::pair<quint32, QByteArray> emptyRecords[] = {
        {ItemField::Iptc, iptcGetEmptyData()}, {ItemField::Exif, exifDataRecord{.exifVersion = 1}.encode()}};
    // With an empty record as the common start, a title from one side and a headline from the
    // other both look like additions to it. Without one, the merge would have nothing to compare
    // the two records with.
    for (const auto &[field, record] : emptyRecords) {
        if (!base.contains(field) && mine.contains(field) && theirs.contains(field))
            base.insert(field, record);
    }
    const auto &[newer, older] = newerFirst(mine, theirs, m_newer(change.now));
    ItemValues merged = mergeItemValues(withBothNames(base), withBothNames(newer), withBothNames(older));
    if (merged.value(ItemField::NameOnDisk) == merged.value(ItemField::Name))
        merged.remove(ItemField::NameOnDisk);
    // If `theirs` still equals `base`, nobody else has edited these fields, and no text of theirs
    // can be replaced.
    if (theirs != base) {
        const QString name = PMRStringFromUTF8(itemName(m_mine, change.now));
        const QList<ReplacedText> replaced = replacedTexts(
            name, writtenTextsOfItem(base), writtenTextsOfItem(newer), writtenTextsOfItem(older));
        for (const ReplacedText &each : replaced)
            m_lost->log.append(formatText("this text about '%@' was replaced: %@", {name, each.text}));
        m_lost->replaced += replaced;
    }
    for (auto value = theirs.begin(); value != theirs.end(); ++value) {
        if (!merged.contains(value.key()))
            memDeleteOneFlexDynArrayItem(m_result.fields, place, value.key());
    }
    for (auto value = merged.begin(); value != merged.end(); ++value) {
        if (!theirs.contains(value.key()) || theirs.value(value.key()) != *value) {
            memChangeFlexData(
                m_result.fields, place, value.key(), quint64(value->size()), value->constData());
        }
    }
    ItemRecord record = *m_result.record(place);
    for (const auto &[field, flag] : flagsOfFields) {
        if (merged.value(field) != theirs.value(field))
            record.flags = merged.contains(field) ? record.flags | flag : record.flags & ~flag;
    }
    memSetItemWithSameID(m_result.items, &record);
}

// Returns the item's new ID.
quint32 ItemMerge::move(quint32 place, quint32 folder)
{
    ItemRecord record = *m_result.record(place);
    if (record.parent == folder)
        return place;
    // This happens if `mine` moved A into B while others moved B into A. Both together would make
    // a loop that's cut off from the top level, so the item stays and the edit is reported.
    if (liesIn(folder, place)) {
        lose(m_result, place);
        return place;
    }
    addToFolders(record.parent, -qint64(record.size()), -1);
    addToFolders(folder, qint64(record.size()), 1);
    if (folder > place)
        return renumber(place, folder);
    record.parent = folder;
    memSetItemWithSameID(m_result.items, &record);
    return place;
}

// Every folder must come before its contents.
quint32 ItemMerge::renumber(quint32 place, quint32 folder)
{
    ItemRecord record = *m_result.record(place);
    record.id = m_result.nextItemID();
    record.parent = folder;
    ItemValues values = itemValues(m_result.fields, place);
    keepBlocksOf(values, place);
    for (auto value = values.begin(); value != values.end(); ++value)
        memAddFlexDataAtEnd(
            m_result.fields, record.id, value.key(), quint64(value->size()), value->constData());
    memDeleteAllFlexData(m_result.fields, place);
    memDeleteItemWithID(m_result.items, place);
    memAppendItem(m_result.items, &record);

    if (record.isFolder()) {
        for (quint64 i = 0; i < m_result.count(); ++i) {
            ItemRecord child = *m_result.recordAt(i);
            if (child.parent == place) {
                child.parent = record.id;
                memSetItem(m_result.items, i, &child);
            }
        }
    }
    return record.id;
}

// Keeps items that somebody else has changed, and folders to which somebody has added something.
void ItemMerge::removeAll()
{
    const ChildrenIndex children(m_result.items);
    // Goes backwards, so that contents with higher IDs are deleted before their folder, which can
    // then be empty.
    for (auto item = m_removed.rbegin(); item != m_removed.rend(); ++item) {
        const quint32 place = m_find(*item);
        const ItemRecord *found = m_result.record(place);
        if (!found)
            continue;
        // `children` was built before the first deletion, so children that are gone by now must be
        // skipped.
        const bool isEmpty = std::ranges::none_of(
            children.children(place), [&](quint32 child) { return m_result.record(child); });
        if (!isEmpty || !isUntouched(*item, place) || staysWhereTheyMovedIt(*item))
            continue;
        const ItemRecord record = *found;
        const qint64 size = record.isFolder() ? 0 : qint64(record.size());
        memDeleteItemWithID(m_result.items, place);
        memDeleteAllFlexData(m_result.fields, place);
        addToFolders(record.parent, -size, -1);
    }
}

bool ItemMerge::isUntouched(quint32 item, quint32 place) const
{
    ItemRecord before = *m_base.record(item);
    const ItemRecord *now = m_theirs.record(place);
    if (!now) // it's new or was already moved here
        return false;
    before.id = now->id; // updates can change IDs
    before.parent = now->parent;
    return sameValues(before, *now) && itemValues(m_base.fields, item) == itemValues(m_theirs.fields, place);
}

bool ItemMerge::staysWhereTheyMovedIt(quint32 item) const
{
    if (m_newer(item) == Newer::Mine)
        return false;
    const ItemRecord *now = m_theirs.record(m_find(item));
    const quint32 folder = m_base.record(item)->parent;
    // The old folder's ID is translated for `theirs`. Otherwise, an update that renumbered the
    // folder would make its contents look moved.
    return now && now->parent != (folder ? m_find(folder) : 0);
}

void ItemMerge::addToFolders(quint32 folder, qint64 size, int children)
{
    for (int depth = 0; folder != 0 && depth < deepest; ++depth) {
        const ItemRecord *found = m_result.record(folder);
        if (!found || !found->isFolder())
            return;
        ItemRecord record = *found;
        // Computed with signs and stopped at 0, because an unsigned size would wrap around to a
        // huge number.
        record.setSize(quint64(qMax(qint64(0), qint64(record.size()) + size)));
        // Only the folder itself gains or loses a child. For a file of size 500 added to B inside
        // A, B gets 500 and one child, and A just 500.
        if (depth == 0)
            record.type = quint32(qMax(0, int(record.type) + children));
        memSetItemWithSameID(m_result.items, &record);
        folder = record.parent;
    }
}

bool ItemMerge::liesIn(quint32 folder, quint32 item) const
{
    for (int depth = 0; folder != 0 && depth < deepest; ++depth) {
        if (folder == item)
            return true;
        const ItemRecord *record = m_result.record(folder);
        folder = record ? record->parent : 0;
    }
    // If the limit was reached, the folders are taken for a loop, and the answer is yes, so that
    // move() refuses.
    return folder != 0;
}

void ItemMerge::lose(const ItemData &data, quint32 item)
{
    m_lost->log.append(
        formatText("no place is left for the edit of '%@'", {PMRStringFromUTF8(itemName(data, item))}));
}

// Other texts aren't lost, because they are in the file, too.
void ItemMerge::loseComment(const Change &change)
{
    lose(m_mine, change.now);
    const QByteArrayView comment = fieldOfItem(m_mine, change.now, ItemField::Comment);
    // A comment that `mine` didn't change isn't an edit, so it's not reported as a lost text.
    if (comment.isEmpty() || comment == fieldOfItem(m_base, change.before, ItemField::Comment))
        return;
    const QString name = PMRStringFromUTF8(itemName(m_mine, change.now)), text = PMRStringFromUTF8(comment);
    m_lost->texts.append(name + ": " + text);
    m_lost->log.append(formatText("this text about '%@' was not saved: %@", {name, text}));
}
