/*
 * Builds the table of menu commands that set, name or show the positions of the selected items. A
 * row joins a title and a menu place with a test whether the command applies, the action, and a
 * test whether it's possible now. The small predicates look at one item; `any`, `one` and `first`
 * turn them into tests of a whole request. Actions that use the first item are paired with a
 * `first` test, so the item tested is the item used.
 */
#include "online/windows/positions/placecommands.h"

#include "catalog/items/vextalitem.h"
#include "catalog/records/iptcrecord.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/placewriting.h"
#include "online/places/placesengine.h"
#include "online/services/webmaps.h"
#include "online/windows/positions/geotageditor.h"
#include "online/windows/positions/placefinder.h"
#include "online/windows/positions/positions.texts.h"

namespace {
using Chosen = const ItemRequest &;

bool hasPosition(const VextalItem &item)
{
    return item.hasGeotag();
}
bool hasNamedPlace(const VextalItem &item)
{
    return !item.iptcStringForType(IptcText::Location).isEmpty();
}
bool takesNewPosition(const VextalItem &item)
{
    return takesGeotag(item) && item.isEditable();
}
bool isProtected(const VextalItem &item)
{
    return item.isWriteProtected();
}
// Checks the file on disk only if a single item is selected, because that takes time.
bool someTakeNewPosition(Chosen request)
{
    // With several items selected, a write-protected file among them doesn't disable the command.
    return any<takesNewPosition>(request) && !one<isProtected>(request);
}
bool canBeNamed(const VextalItem &item)
{
    // Stricter than someTakeNewPosition(): the item must have a position already, because the
    // names are looked up from it.
    return holdsXmp(item) && item.hasGeotag() && item.isEditable() && !item.isWriteProtected();
}

ExifPosition positionOfFirst(Chosen request)
{
    // An item without a position gives a default one. The commands that call this are possible
    // only if the first item has a position.
    return request.items.first()->geotag().value_or(ExifPosition());
}

void describeWebMap(Chosen request, CommandState &state)
{
    // Tags count from 1 and titles from 0, so tag 1 shows the first title. With value(), a tag
    // beyond the list gives an empty title instead of failing.
    state.title = webMapTitles().value(request.tag - 1);
}

constexpr MenuPlace placesToSet(Text::PlaceMenu, 1), placesToShow(Text::PlaceMenu, 2);

// Rows without member names depend on the order of the fields in ItemCommand: name, title, place,
// applies, run, isPossible. The row with designated names shows which is which.
const ItemCommand placeRows[] = {
    {"editGeotag", Text::MenuEditPosition, placesToSet, any<takesGeotag>,
        [](Chosen r) { editGeoTagForItems(r.items); }, someTakeNewPosition},
    {"startGeotaggingSelectionFromMapView", Text::MenuSetPositionOnMap, placesToSet, any<takesGeotag>,
        [](Chosen r) { r.window.controller->startGeotaggingSelectionFromMapView(); },
        [](Chosen r) { return r.window.controller && someTakeNewPosition(r); }},
    {"gpsFindPlaceNames", Text::MenuFindPlaceName, placesToSet, any<holdsXmp>,
        [](Chosen r) { showPlaceFinderForItem(r.items.first()); }, first<canBeNamed>},
    {"addXMPLocationToPlacesList", Text::MenuAddToPlaces, placesToSet, any<holdsXmp>,
        [](Chosen r) { TavPlacesEngine::singleton().addLocationFromVextalItemNoDuplicate(*r.items.first()); },
        first<hasNamedPlace>},
    {.name = "showInGSPService",
        .title = Text::MenuShowInWebMap,
        .place = placesToShow,
        .applies = any<takesGeotag>,
        .run = [](Chosen r) { openWebMap(r.tag, positionOfFirst(r)); },
        .isPossible = first<hasPosition>,
        .describe = describeWebMap,
        .variants = {.first = 1, .countNow = [] { return int(webMapTitles().size()); }}},
    {"showInGoogleEarth", Text::MenuShowInGoogleEarth, placesToShow, any<takesGeotag>,
        [](Chosen r) { gpsFlyGoogleEarthToLocation(positionOfFirst(r)); }, first<hasPosition>},
};
}

std::span<const ItemCommand> placeCommands()
{
    // The table has static storage, so the span stays valid while the program runs.
    return placeRows;
}
