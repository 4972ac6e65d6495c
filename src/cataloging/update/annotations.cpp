/*
 * Carries what people added to items, such as comments, labels, tags and names, from the previous
 * version of a catalog into the new one. While the disk is read, keep() copies the annotations of
 * the former item into an entry, and keepOwnTexts() adds texts from the file itself. Some matches
 * remain doubtful, and some annotated items aren't found. For these, settle() compares both
 * versions after reading, works out which former item each new one should follow, and rewrites
 * only those where the answer has changed.
 */
#include "cataloging/update/annotations.h"

#include "catalog/records/foldernumber.h"
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "core/text/strings.h"
#include "metadata/client/helperprotocol.h"
#include "metadata/readers/labelafterreading.h"
#include "metadata/readers/quickupdate.h"

#include <algorithm>

Annotations::Annotations(const PreviousItems &items, const catSettingsBlock &settings)
    : m_items(items)
    , m_settings(settings)
{
}

bool Annotations::isAnnotated(quint32 item) const
{
    return m_items.data().record(item)->isAnnotated();
}

bool Annotations::areIn(quint32 folder) const
{
    return std::ranges::any_of(m_items.allBelow(folder), [this](quint32 id) { return isAnnotated(id); });
}

void Annotations::keep(const ItemRecord &before, FoundEntry &entry) const
{
    ItemRecord &record = entry.record;
    entry.formerItem = before.id;
    // Only the label bits are replaced. A former item without a label leaves the label of the new
    // record as it is.
    if (before.flags & ItemFlag::Label && !m_settings.onlyFinderLabels) {
        record.flags = (record.flags & ~ItemFlag::Label) | (before.flags & ItemFlag::Label);
        entry.labelledItem = before.id;
    }
    const auto keep = [&](quint32 field) {
        if (const QByteArray text = m_items.text(before.id, field); !text.isEmpty())
            entry.values.insert(field, text);
    };
    keep(ItemField::Comment);
    if (!m_settings.finderTags) // otherwise, the file's own tags are used
        keep(ItemField::FinderTags);
    if (before.flags & ItemFlag::RenamedInCatalog) {
        // The entry's present name has to be saved as the name on disk before the name that people
        // gave replaces it.
        entry.values.insert(ItemField::NameOnDisk, entry.catalogName().toByteArray());
        entry.values.insert(ItemField::Name, m_items.text(before.id, ItemField::Name));
        record.flags |= ItemFlag::RenamedInCatalog;
    }
}

// If people don't want the catalog to read comments or tags, it only keeps those that it already had.
void Annotations::keepOwnTexts(FoundEntry &entry, const FoundFolder &folder) const
{
    // `formerItem` is set by keep(), so that has to run first.
    const bool isCertain = entry.formerItem && !entry.isDoubtful;
    // A folder goes on even if it is certain, but then its texts are only noted in `ownTexts` and
    // its values stay unchanged.
    if (!entry.hasAttributes || (isCertain && !entry.record.isFolder()))
        return;
    const auto keep = [&](quint32 field, bool readsAll, const QString &text) {
        const QByteArray own = PMRStringGetUTF8Bytes(text);
        // If the setting is off, a text passes only if the previous version already had the same
        // one in this field.
        if (own.isEmpty() || !(readsAll || m_items.haveText(field, own)))
            return;
        entry.ownTexts.insert(field, own);
        // Annotations that keep() has taken over win against the text in the file.
        if (!isCertain && !entry.values.contains(field))
            entry.values.insert(field, own);
    };
    const QString path = fileNameText(folder.pathOf(entry.name));
    keep(ItemField::Comment, m_settings.finderComments, feCopyFinderComment(path));
    keep(ItemField::FinderTags, m_settings.finderTags, feCopyItemTags(path, m_settings.openMetaTags));
}

Annotations::MayBeOther Annotations::findDoubts(const Recognized &found) const
{
    QSet<quint32> withOtherFiles; // and the folders around them
    for (quint32 folder : found.foldersWithOtherFiles) {
        // Stops at the first folder that is already in the set, because all folders around that
        // one were added with it.
        for (const ItemRecord *at = m_items.data().record(folder); at && !withOtherFiles.contains(at->id);
             at = m_items.data().record(at->parent))
            withOtherFiles.insert(at->id);
    }
    // Captures the set by value, so the function can be used after this method has returned.
    return [=](const ItemRecord &before, const ItemRecord &now) {
        // If both have folder numbers, these alone decide. Otherwise, a file can always be another
        // one, and a folder only if it or a folder inside it has other files.
        return folderNumber(before) && folderNumber(now)
            ? folderNumber(before) != folderNumber(now)
            : before.isOneFile() || withOtherFiles.contains(before.id);
    };
}

// Leaves out items without annotations, and folders that certainly are the same.
std::vector<Annotations::Successor> Annotations::doubtfulItems(
    const Recognized &found, const ItemData &now) const
{
    const MayBeOther mayBeOther = findDoubts(found);
    std::vector<Successor> doubtful;
    std::ranges::copy_if(found.doubtful, std::back_inserter(doubtful), [&](const Successor &item) {
        return isAnnotated(item.before)
            && mayBeOther(*m_items.data().record(item.before), *now.record(item.now));
    });
    return doubtful;
}

// Annotated items that weren't found while the disk was read.
std::vector<quint32> Annotations::missingItems(const Recognized &found) const
{
    std::vector<quint32> missing;
    memWalkDynArray(m_items.data().items, [&](quint64, const void *item) {
        const auto &before = *static_cast<const ItemRecord *>(item);
        // `found.items` is indexed by the former ID. It can be shorter than the previous version,
        // and IDs past its end count as not found.
        const bool isKnown = before.id < found.items.size() && found.items[before.id];
        if (!isKnown && !(before.flags & ItemFlag::Archive) && before.isAnnotated())
            missing.push_back(before.id);
        return true;
    });
    return missing;
}

// `moved` shares the memory of the new version, which is changed next. So it ends here.
Annotations::Sources Annotations::findSources(const std::vector<Successor> &doubtful,
    const std::vector<quint32> &missing, const QSet<quint32> &textsFromFiles, const ItemData &now,
    MovedItems moved) const
{
    Sources sources;
    std::vector<quint32> sought;
    for (const Successor &item : doubtful) {
        const quint32 former = moved.formerly(item.now, item.before);
        // 0 is stored on purpose: it tells settle() to take away annotations that the item got
        // while the disk was read.
        sources[item.now] = former && isAnnotated(former) ? former : 0;
        sought.push_back(item.before);
    }
    // Missing items come last, so a doubtful one wins if both lead to the same new item.
    std::ranges::copy(missing, std::back_inserter(sought));
    constexpr quint32 ownAnnotations = ItemFlag::HasComment | ItemFlag::RenamedInCatalog;
    for (const quint32 before : sought) {
        for (const quint32 item : moved.findAll(before)) {
            // An item that has a comment or a name from people keeps it, unless its texts came
            // from its file. emplace() doesn't replace an entry, so the decisions made above for
            // doubtful items stand.
            if (textsFromFiles.contains(item) || !(now.record(item)->flags & ownAnnotations))
                sources.emplace(item, before);
        }
    }
    return sources;
}

bool Annotations::needComparison(const Recognized &found, const ItemData &now) const
{
    // Has to use the same two lists as settle(), which does nothing if both are empty.
    return !doubtfulItems(found, now).empty() || !missingItems(found).empty();
}

int Annotations::settle(
    const Recognized &found, const std::function<MovedItems()> &movedItems, ItemData &now) const
{
    const std::vector<Successor> doubtful = doubtfulItems(found, now);
    const std::vector<quint32> missing = missingItems(found);
    if (doubtful.empty() && missing.empty())
        return 0;
    // Points into `doubtful`, which therefore must not change while this is used.
    QHash<quint32, const Successor *> given; // while the disk was read
    for (const Successor &item : doubtful)
        given.insert(item.now, &item);
    // The costly argument is made only now, when there is something to settle.
    const Sources sources = findSources(doubtful, missing, found.textsFromFiles, now, movedItems());
    for (const auto &[item, source] : sources) {
        const Successor *former = given.value(item);
        // Skips items that already have the right annotations. If item 12 was given those of 7, a
        // source of 7 changes nothing, 9 replaces them, and 0 removes them. An item that was given
        // none counts as 0.
        if (source == (former ? former->before : 0))
            continue;
        // After an error, the items before this one remain changed in `now`.
        if (const int error = annotateAgain(item, source, former, now))
            return error;
    }
    return 0;
}

// Gives a finished item what people wrote about `source`, or nothing if that is 0. If it was `given` the
// annotations of another item, the texts in its file first replace them.
int Annotations::annotateAgain(quint32 item, quint32 source, const Successor *given, ItemData &now) const
{
    // Must be read before the NameOnDisk field is deleted below.
    const QByteArray name = itemNameOnDisk(now, item);
    FoundEntry entry{.record = *now.record(item), .name = name};
    ReaderResult read = storedFindings(now, item);
    // A given label belonged to the other item, so it isn't used as a finding. The label is worked
    // out again from the details that were read.
    read.label = given ? 0 : labelOf(entry.record);
    if (given) {
        entry.record.flags &= ~(ItemFlag::Label | ItemFlag::HasComment | ItemFlag::RenamedInCatalog);
        entry.values.insert(ItemField::Name, name);
        read.addLabel(read.details.text(HelperDetail::Label));
        read.setLabelOf(entry.record);
        memDeleteOneFlexDynArrayItem(now.fields, item, ItemField::Comment);
        memDeleteOneFlexDynArrayItem(now.fields, item, ItemField::NameOnDisk);
        // With the setting on, the stored tags are the file's own and stay.
        if (!m_settings.finderTags)
            memDeleteOneFlexDynArrayItem(now.fields, item, ItemField::FinderTags);
        entry.values.insert(given->ownTexts);
    }
    if (source) {
        // Comes after the file's own texts, so that the source's annotations replace them where
        // both exist.
        keep(*m_items.data().record(source), entry);
        const int label =
            labelAfterReading(read, storedFindings(m_items.data(), source).details, labelOf(entry.record));
        entry.record.flags = (entry.record.flags & ~ItemFlag::Label) | quint32(label) << ItemFlag::LabelShift;
    }
    // Needs the complete values, because the flags that were cleared above are set again from
    // them.
    entry.record.flags |= flagsOfValues(entry.values);
    // IDs begin with 1 but the array with 0, so item 1 is at index 0. Until here, only a copy of
    // the record was changed.
    int error = memSetItem(now.items, item - 1, &entry.record);
    for (auto value = entry.values.begin(); !error && value != entry.values.end(); ++value)
        error = memChangeFlexData(now.fields, item, value.key(), quint64(value->size()), value->constData());
    return error;
}
