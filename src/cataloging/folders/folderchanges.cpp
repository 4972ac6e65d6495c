/*
 * Works out what an update of one folder must change in the catalog, in steps that cost more and
 * more. A comparison of names comes first and ends the work if it leaves nothing to do. Otherwise
 * an ItemFollower takes over the differences. It reads the new files at once if nothing can have
 * moved, or else gets a comparison of the files too, of this folder and, if it asks for that, of
 * the whole source.
 */
#include "cataloging/folders/folderchanges.h"

#include "catalog/entries/exchangedfile.h"
#include "catalog/entries/knownfile.h"
#include "cataloging/folders/folders.texts.h"
#include "cataloging/folders/itemfollower.h"
#include "cataloging/folders/unchangedfolders.h"
#include "cataloging/update/leftsidecars.h"
#include "cataloging/update/previousversion.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"
#include "metadata/readers/readers.h"

static QSet<quint32> mayHaveLeftSidecars(const CatalogSnapshot &catalog, const FolderDifferences &names)
{
    const QSet<quint32> missing(names.missing.begin(), names.missing.end());
    QSet<std::pair<quint64, TMTime>> found; // sizes and dates
    for (const FoundItem &file : names.found)
        found.insert({file.item.record.size(), file.item.record.modified});
    // An item passes the second test if it is missing itself, or if a found file has both its size
    // and its date, as a moved file would.
    return mayHaveLeftSidecars(
        catalog.data(), [&](quint32 item) { return !missing.contains(item); },
        [&](const ItemRecord &item) {
            return missing.contains(item.id) || found.contains({item.size(), item.modified});
        });
}

static FolderChanges compareFolder(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress)
{
    FolderDifferences names = compareNames(source, catalog, folder, progress);
    FolderChanges changes{.result = names.result, .unread = names.unread};
    const bool areAllKnown = names.found.empty() && names.missing.empty();
    // If it's a different folder now, only an update of the whole catalog can tell what its items are.
    const auto isOtherFolder = [&] {
        return isExchanged(ItemReader(catalog, folder.id), fileNameText(folder.path));
    };
    // If all names match, only a folder that changed since the last update gives a reason to go
    // on. isOtherFolder() runs just in that case.
    if (names.result || (areAllKnown && (!names.haveChanged || isOtherFolder())))
        return changes;
    changes.inAlbums = itemsInAlbums(catalog.catalog()->id(), progress);
    const QSet<quint32> missed = changes.inAlbums + mayHaveLeftSidecars(catalog, names);
    const ValuedItems valued(catalog.data(), missed);
    std::optional<PreviousVersion> version; // `items` uses it to the end
    // Takes the contents of `names`, so `areAllKnown` and `missed` must be worked out before.
    ItemFollower items(source, catalog, folder, valued, std::move(names));
    // With differing names but no possible moves, reading is enough. If all names are known, files
    // may have been replaced under the same name, so they must be compared.
    if (!areAllKnown && !items.mayHaveMoved()) {
        changes.result = items.read(progress);
    } else {
        version.emplace(CatalogContents{catalog.block(), catalog.fields(), catalog.data(), true}, source,
            changes.inAlbums);
        const UnchangedFolders unchanged(source, catalog, folder.path);
        const auto follow = [&](const CatalogedFolder &compared) {
            return items.follow(
                compareFiles(source, catalog, compared, progress, *version, unchanged), *version, progress);
        };
        changes.result = follow(folder);
        // The second pass starts at the source's own path with ID 0, so it covers the whole
        // catalog, not just this folder.
        if (!changes.result && items.mustSearchElsewhere(progress)) {
            progress.setCaption(Text::LookingForMovedFiles());
            changes.result = follow({.path = source.path});
        }
    }
    if (!changes.result)
        items.describe(changes);
    return changes;
}

FolderChanges findFolderChanges(const ScanSource &source, const CatalogSnapshot &catalog,
    const CatalogedFolder &folder, Progress &progress)
{
    try {
        return compareFolder(source, catalog, folder, progress);
    } catch (const std::bad_alloc &) {
        return {.result = Result::OutOfMemory};
    } catch (const std::system_error &error) { // no more threads available
        return {.result = error.code().value()};
    }
}
