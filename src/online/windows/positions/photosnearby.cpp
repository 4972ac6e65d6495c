#include "online/windows/positions/photosnearby.h"

#include "catalog/contents/updatemark.h"
#include "catalog/entries/itemsasseen.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/geodistance.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/snapshot.h"
#include "controls/dialogs/placewriting.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "online/windows/positions/positions.texts.h"

#include <map>

namespace {
struct NearbySearch {
    const ExifPosition position;
    const quint32 metres;
    const std::vector<quint32> &catalogs;
    const pmrToken except;

    std::vector<pmrToken> found = {};
    std::map<quint32, UpdateMark> marks = {}; // of the catalogues in which they lie

    int run(Progress &progress);
};

int NearbySearch::run(Progress &progress)
{
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        if (std::ranges::find(catalogs, catalog->id()) == catalogs.end())
            continue;
        if (progress.isCancelled())
            return Result::Cancelled;
        progress.setItemName(catalog->name());
        const UpdateMark mark = UpdateMark::of(catalog->contents());
        const CatalogSnapshot snapshot(catalog);
        if (snapshot.result())
            return snapshot.result();
        for (const flexRecord &field : snapshot.data().fields) {
            const pmrToken item{ItemClass::Item, catalog->id(), field.id};
            if (field.field != ItemField::Exif || item == except)
                continue;
            const std::optional<exifDataRecord> photo = exifDataRecord::decodeNumbers(field.data);
            if (photo && gpsLocationIsNear(*photo, metres, position.latitude, position.longitude)) {
                found.push_back(item);
                marks.emplace(catalog->id(), mark);
            }
        }
    }
    return Result::Ok;
}

// An update may have ended meanwhile, after which the IDs are those of other items.
bool stillHold(const std::map<quint32, UpdateMark> &marks)
{
    for (const auto &[id, mark] : marks) {
        const CatalogRef catalog = CatalogList::singleton().find(id);
        if (!catalog || UpdateMark::of(catalog->contents()) != mark) {
            tellCatalogHasChanged(catalog ? catalog->name() : QString());
            return false;
        }
    }
    return true;
}
}

bool namePlaceOfPhotosNearby(
    const GeotagText &place, quint32 metres, const std::vector<quint32> &catalogs, const ItemRef &except)
{
    NearbySearch search{place.position, metres, catalogs, except ? except->realToken() : pmrToken()};
    const Result error = runJob(ProgressLook{.title = Text::LookingForPhotosNearby()},
        [&search](Progress &progress) { return search.run(progress); });
    if (error && error != Result::Cancelled)
        ioErrorNameRef(Text::ToFindPhotosNearby, error, {});
    if (error || !stillHold(search.marks))
        return false;
    ItemList items;
    for (const pmrToken &token : search.found)
        items << VextalItem::itemWithPMRToken(token);
    items.removeIf([](const ItemRef &item) { return !holdsXmp(*item); });
    if (items.isEmpty()) {
        displayMessage(Text::NoPhotosNearby(int(metres)));
        return false;
    }
    GeotagText names = place;
    names.position = {};
    return pasteLocationInto(items, names);
}
