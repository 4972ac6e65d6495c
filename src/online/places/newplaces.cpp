#include "online/places/newplaces.h"

#include "cataloging/cataloging.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "online/places/placesengine.h"
#include "online/places/placesofitems.h"

namespace {
struct UntilUnwanted : UnseenProgress {
    explicit UntilUnwanted(const LatestJob::IsWanted &isWanted)
        : isWanted(isWanted)
    {
    }
    bool isCancelled() const override { return !isWanted(); }

    const LatestJob::IsWanted &isWanted;
};
}

NewPlaces::NewPlaces()
{
    Notifications &center = Notifications::center();
    center.observe(Notify::CatalogingDone, this, [this](const CatalogingOutcome &outcome) {
        if (outcome.catalog != 0)
            addFrom(outcome.catalog);
    });
    center.observe({Notify::DatabaseWillLoad, Notify::Quitting}, this, [this] {
        m_job.stop();
        m_catalogs.clear();
    });
}

// Starting the job again drops the previous results, so search all remaining catalogs again.
void NewPlaces::addFrom(quint32 catalog)
{
    if (!TavPlacesEngine::singleton().autoAddNewPlacesToList())
        return;
    m_catalogs << catalog;
    CatalogList::List catalogs = CatalogList::singleton().all();
    catalogs.removeIf([this](const CatalogRef &one) { return !m_catalogs.contains(one->id()); });
    m_job.start([this, catalogs](const LatestJob::IsWanted &isWanted) {
        UntilUnwanted progress(isWanted);
        return [this, places = placesOfItems(catalogs, progress)] {
            m_catalogs.clear();
            TavPlacesEngine::singleton().addPlacesNoDuplicate(places);
        };
    });
}
