/*
 * Moves a cataloged file and its sidecars to the Trash and collects the catalog items that
 * belonged to them, then waits behind a progress panel until the moves are flushed.
 */
#include "catalog/entries/itemtrashing.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/entries.texts.h"
#include "catalog/entries/itemlookups.h"
#include "core/feedback/panelprogress.h"

Result trashFileOfItem(quint32 catalog, quint32 item, const QString &path, TrashedFiles *trashed)
{
    if (const Result refusal = refusalOfChanges())
        return refusal;
    if (const Result refusal = CatalogedFile(catalog, item).check(path))
        return refusal;
    const qsizetype before = trashed->files.size();
    if (const Result error = trashWithSidecars(path, &trashed->files))
        return error;
    if (item != noID)
        trashed->items.push_back(item);
    // The entry at `before` is the file itself, whose item was noted above. With 3 files from
    // earlier calls and 3 added now, this visits indexes 4 and 5.
    for (const TrashedItem &sidecar : trashed->files.sliced(before + 1)) {
        const quint32 entry = dbFindCatItemByFinderPath(catalog, sidecar.path);
        if (entry != noID)
            trashed->items.push_back(entry);
    }
    return Result::Ok;
}

Result settleInTrash(const QList<TrashedItem> &files)
{
    return files.isEmpty() ? 0 : runBehindPanel(Text::MovingToTrash, [&] { return int(flushTrash(files)); });
}
