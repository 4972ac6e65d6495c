/*
 * Makes catalogs from the discs of a release, one after another: each is built from the disc's
 * data, gets a serial number and is then added, and a failure ends the work for that disc only.
 */
#include "cataloging/releases.h"

#include "cataloging/discs/disccatalog.h"
#include "cataloging/discscan.h"
#include "cataloging/handover.h"
#include "cataloging/volumes/volumefacts.h"
#include "core/feedback/progress.h"

static int catalogDisc(const caAudioCD &disc, const catSettingsBlock &request)
{
    ScanResult scan;
    if (const int error = aCDStoreNewCatalog(disc, request, {}, scan.catalog))
        return error;
    giveSerialNumber(scan.catalog);
    UnseenProgress progress;
    quint32 id = 0;
    return catalogAddNewCatalog(scan, progress, request.people, &id);
}

Result catalogRelease(const ReleaseOfBarcode &release, const catSettingsBlock &request)
{
    if (release.discs.isEmpty())
        return Result::NothingFound;
    // The first known disc stands for the others. If the second and third of three are known, the
    // question is about the second.
    const auto known = std::ranges::find_if(
        release.discs, [](const caAudioCD &disc) { return catalogOfDisc(disc).has_value(); });
    if (known != release.discs.end() && !mayCatalogDisc(*known, request))
        return Result::Cancelled;
    int result = 0;
    for (const caAudioCD &disc : release.discs) {
        if (const int error = catalogDisc(disc, request))
            result = error;
    }
    return result;
}
