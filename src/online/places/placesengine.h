#pragma once

#include "catalog/database/sharedfile.h"
#include "core/base/notification.h"
#include "online/places/oneplace.h"

#include <functional>

class VextalItem;

namespace Notify {
inline constexpr Notification<> PlacesChanged{"placesChanged"}; // only for changes by this program
}

// The places that everybody who works with the open database shares, in the order in which they were added.
// Nothing waits to be saved: each change is made to what the file holds by then. Main thread.
class TavPlacesEngine {
public:
    using Places = QList<TavOnePlace>;

    static TavPlacesEngine &singleton();

    const Places &placesList(); // as the file has them now; none while it cannot be read
    bool fileIsLocked(); // nobody may change the list, or the file holds something else
    bool autoAddNewPlacesToList(); // whether the places that people give to items join it
    QString filePath() const;

    // `edit` answers whether anything changed, and finds its places by value: others may have moved them.
    // After a failure nothing has changed.
    Result change(const std::function<bool(Places &)> &edit);
    Result replacePlace(const TavOnePlace &former, const TavOnePlace &place); // NotFound: others removed it
    Result removePlaces(const Places &places);

    bool addPlaceNoDuplicate(const TavOnePlace &place); // unless one isEqual()
    qsizetype addPlacesNoDuplicate(const Places &places); // answers how many
    // Those whose texts no place of the list has, whatever their case; answers how many.
    qsizetype addLocations(const Places &places);
    bool addLocationFromVextalItemNoDuplicate(const VextalItem &item);
    bool mayAddLocationFromVextalItem(const VextalItem &item); // if people want that

    Result savePlacesToPath(const QString &path); // a copy for somebody else
    Result readPlacesFileFromPath(
        const QString &path); // replaces the list; BadParameter: not a list of places

private:
    using IsNew = std::function<bool(const TavOnePlace &)>; // and remembers those that are
    qsizetype addThose(const Places &added, const std::function<IsNew(const Places &)> &unlikeAny);

    TavPlacesEngine();
    SharedFile::Take take();

    SharedFile m_file;
    Places m_places; // as they were read or stored last
};
