/*
 * Adds catalogs made from a list to the database, or lets them replace the ones they belong to.
 * addListedVolumes() looks up the old catalog of each volume by its UUID, and a volume without one
 * is added as new. Otherwise the listed catalog becomes a ScanResult that takes over IDs and
 * people's values from the old one, and is then passed on like the result of an update. A failure
 * is noted for its volume, and the loop goes on with the next.
 */
#include "cataloging/listedhandover.h"

#include "catalog/library/catalogadding.h"
#include "catalog/library/catalogdata.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/handover.h"
#include "cataloging/listings/writtenvalues.h"
#include "cataloging/walk/keptids.h"
#include "core/feedback/progress.h"

int prepareReplacement(const CatalogRef &old, ListedCatalog &listed, ScanResult &scan)
{
    scan.catalog = listed.take();
    scan.catalog.block.mCatalogUpdated = convRemoveSecondsFromMacDate(KVGetDateTime());
    scan.catalog.block.mLastUpdatedVersionInfo = thisVersionInfo;
    // A listed catalog has a block store only if it got a thumbnail. keepWrittenValues() needs one
    // in any case, so it is opened here, in the folder of the old catalog.
    if (!scan.catalog.blocks)
        scan.catalog.blocks = BLOBWriterRef::dbBlockStoreOpen(QFileInfo(old->path()).path(), true);
    if (!scan.catalog.blocks)
        return Result::AccessDenied;
    if (const int error = readPreviousVersion(*old, &scan.previous, *scan.catalog.blocks))
        return error;
    // former[new ID] is the old ID, or 0 for a new item. keepIDs() comes last, because
    // keepWrittenValues() finds the new records by the IDs that the list gave them.
    std::vector<quint32> former;
    const int error = keepWrittenValues(scan.previous, old->path(), scan.catalog, &former);
    return error ? error : keepIDs(former, false, scan);
}

static Result replaceCatalog(const CatalogRef &old, ListedCatalog &listed, Progress &progress)
{
    if (const int refusal = mayUpdate(old->id()))
        return refusal == Result::UpdateRunning ? Result::Busy : Result::FileLocked;
    // Has to last until catalogDoAnUpdate() has returned, since events can be handled during a
    // long save.
    const CatalogInUse beingUpdated(old, CatalogUse::Update);
    ScanResult scan;
    if (const int error = prepareReplacement(old, listed, scan))
        return error;
    return catalogDoAnUpdate(scan, progress, {}, old->id());
}

// A list can contain any UUID, even that of a different catalog. That catalog stays unchanged and keeps its
// UUID.
static CatalogRef catalogOf(ListedCatalog &listed)
{
    const std::vector<CatalogRef> known = CatalogList::singleton().allByUuid(listed.identity());
    const auto same = std::ranges::find_if(known, [&](const CatalogRef &catalog) {
        return catalog->block().mVolumeType == listed.block().mVolumeType;
    });
    if (same != known.end())
        return *same;
    if (!known.empty())
        listed.fields().remove(CatalogField::Uuid);
    return nullptr;
}

static bool differOnlyInNumbers(QString one, QString other)
{
    // "Tape 12" and "Tape 13" both become "Tape ", so the result is true. "12" and "13" leave
    // nothing to compare, and equal texts need no change: false.
    const auto isDigit = [](QChar c) { return c.isDigit(); };
    const bool differ = one != other;
    one.removeIf(isDigit);
    return differ && !one.trimmed().isEmpty() && one == other.removeIf(isDigit);
}

static Result addCatalog(const CatalogRef &old, ListedCatalog &listed, Progress &progress, quint32 *id)
{
    if (listed.error())
        return listed.error();
    if (!old)
        return lsAddNewCatalog(listed.take(), id, writeBehindPanel);
    *id = old->id();
    // The comment of a tape has the number of its index. People's own comment stays.
    const QString comment = listed.text(CatalogField::Comment);
    // This moves the contents out of `listed`, so the comment had to be read before.
    const Result result = replaceCatalog(old, listed, progress);
    const bool isOutdated = differOnlyInNumbers(old->field(CatalogField::Comment), comment);
    return !result && isOutdated ? dbSetCatalogComment(old->id(), comment) : result;
}

ListedOutcome addListedVolumes(ListedVolumes &volumes, bool isWhole, Progress &progress)
{
    ListedOutcome outcome;
    const auto all = volumes.all();
    progress.setTotal(all.size());
    for (size_t i = 0; i < all.size() && !progress.isCancelled(); ++i) {
        ListedCatalog &listed = *all[i];
        const CatalogRef old = catalogOf(listed);
        if (listed.isEmpty())
            continue;
        // With a list that was read only in part, the items it didn't reach would vanish from the
        // old catalog.
        if (old && !isWhole) {
            outcome.unchanged << old->name();
            continue;
        }
        const QString name = old ? old->name() : listed.text(CatalogField::Name);
        progress.setCaption(name);
        outcome.thumbnailError = outcome.thumbnailError ? outcome.thumbnailError : listed.thumbnailError();
        quint32 id = 0;
        if (const int error = addCatalog(old, listed, progress, &id))
            outcome.failures.push_back({name, error});
        else
            outcome.catalogs.push_back(id);
        progress.setDone(i + 1);
    }
    return outcome;
}
