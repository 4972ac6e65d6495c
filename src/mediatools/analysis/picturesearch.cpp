/*
 * Runs a picture task over whole catalogs as a job with progress, and can send its hits to the
 * found items. findPictures() first stops a running search and claims the right to search, then
 * clears the old hits and lets searchPictures() do the walk.
 */
#include "catalog/storage/cataloglist.h"
#include "core/base/runloop.h"
#include "core/feedback/job.h"
#include "core/feedback/panelprogress.h"
#include "mediatools/analysis/picturewalk.h"
#include "search/findengine.h"
#include "search/found/founditems.h"

#include <QCoreApplication>

int searchPictures(const QList<quint32> &catalogs, const ProgressLook &look, const PictureTask &task)
{
    std::vector<PictureSource> sources;
    ProgressLook shown = look;
    for (const quint32 id : catalogs) {
        if (const CatalogRef catalog = CatalogList::singleton().find(id)) {
            sources.emplace_back(catalog);
            shown.total += sources.back().count();
        }
    }
    if (sources.empty())
        return Result::NotFound;
    // The job uses `sources` and `task` by reference, so runJob() must not return before the walk
    // has ended.
    return runJob(shown, [&](Progress &progress) { return walkPictures(sources, task, progress); });
}

void findPictures(const QList<quint32> &catalogs, const ProgressLook &look, PictureTask task)
{
    stopFinds();
    {
        const FindClaim claim;
        if (!claim) { // the stopped search is still finishing further up the call stack
            // Captures copies, because the caller's arguments may be gone when this runs.
            RunLoop::after(0, qApp, [=] { findPictures(catalogs, look, task); });
            return;
        }
        task.found = [](FoundPart &&hits) { dbFoundItemsAdd(std::move(hits)); };
        dbFoundItemsDeleteAll();
        dbFoundItemsSearchStarted();
        searchPictures(catalogs, look, task);
    }
    // The claim is released by the end of the block above, before the search is reported as done.
    dbFoundItemsSearchDone();
}
