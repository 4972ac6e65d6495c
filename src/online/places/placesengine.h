#pragma once

#include "catalog/database/sharedfile.h"
#include "core/base/notification.h"
#include "online/places/oneplace.h"

#include <functional>

class VextalItem;

namespace Notify {
// Posted only for changes made by this program.
inline constexpr Notification<> PlacesChanged{"placesChanged"};
}

// The list of places, shared by everyone who uses the open database, in the order in which they were added.
// Each change is saved immediately, and applied to the current contents of the file. Use this on the main
// thread.
class TavPlacesEngine {
public:
    using Places = QList<TavOnePlace>;

    static TavPlacesEngine &singleton();

    const Places &placesList(); // reads the current file; empty if that fails
    Result state(); // why the list can't be read
    bool fileIsLocked(); // true if the list can't be changed or the file contains something else
    bool autoAddNewPlacesToList(); // whether to add places that people give to items
    QString filePath() const;

    // `edit` returns whether it changed anything. It must look places up by value, because someone else may
    // have moved them. If this fails, nothing has changed.
    Result change(const std::function<bool(Places &)> &edit);
    // NotFound if someone else removed it.
    Result replacePlace(const TavOnePlace &former, const TavOnePlace &place);
    Result removePlaces(const Places &places);

    bool addPlaceNoDuplicate(const TavOnePlace &place); // does nothing if one isEqual()
    qsizetype addPlacesNoDuplicate(const Places &places); // returns how many were added
    // Adds places whose texts are new to the list, ignoring case. Returns how many were added.
    qsizetype addLocations(const Places &places);
    bool addLocationFromVextalItemNoDuplicate(const VextalItem &item);
    bool mayAddLocationFromVextalItem(const VextalItem &item); // only if people have turned that on

    Result savePlacesToPath(const QString &path); // exports a copy
    // Replaces the list. Returns BadParameter if the file isn't a list of places.
    Result readPlacesFileFromPath(const QString &path);

private:
    using IsNew = std::function<bool(const TavOnePlace &)>; // remembers each place for which it returns true
    qsizetype addThose(const Places &added, const std::function<IsNew(const Places &)> &unlikeAny);

    TavPlacesEngine();
    SharedFile::Take take();

    SharedFile m_file;
    Places m_places; // as last read or saved
};
