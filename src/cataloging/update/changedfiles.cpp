/*
 * Compares cataloged files with the disk and collects the items that no longer match. Dates are
 * compared with the clock shifts of the item's catalog, which are worked out once per catalog and
 * call, because that takes a sample of its files.
 */
#include "cataloging/update/changedfiles.h"

#include "catalog/entries/itempaths.h"
#include "catalog/entries/knownfile.h"
#include "catalog/items/realitem.h"
#include "cataloging/update/clockshifts.h"
#include "cataloging/update/localminutes.h"
#include "cataloging/update/previousitems.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"

#include <map>

static ClockShifts clockShiftsOf(quint32 id)
{
    // The result keeps only numbers of its own, so the snapshot and the items can go when this
    // returns.
    const CatalogSnapshot catalog(id);
    const PreviousItems items({catalog.block(), catalog.fields(), catalog.data(), true});
    return {items, fileSystemPath(catalogStartPath(id)), LocalMinutes()};
}

ItemList changedFilesAmong(const ItemList &items, const Progress &progress)
{
    std::map<quint32, ClockShifts> catalogs;
    ItemList changed;
    for (const ItemRef &item : items) {
        const RealItem real(*item);
        const QString path = real.isItem() ? dbGetCatalogItemPath(real.catID, real.catItemID) : QString();
        // After a cancellation, the caller gets the changed items found so far.
        if (progress.isCancelled())
            break;
        if (path.isNull() || !feFileExists(path))
            continue;
        // Only reached for a file that exists, so a catalog without available files is never
        // sampled.
        if (!catalogs.contains(real.catID))
            catalogs.emplace(real.catID, clockShiftsOf(real.catID));
        const ClockShifts &shifts = catalogs.at(real.catID);
        const auto isSameMoment = [&](TMTime known, TMTime now) { return shifts.isSameMoment(known, now); };
        if (!isFileAsKnown(real.catID, real.catItemID, path, isSameMoment))
            changed << item;
    }
    return changed;
}
