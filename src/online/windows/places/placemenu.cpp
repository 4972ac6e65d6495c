/*
 * Fills the menu of a place with searches, map commands and renaming, and writes places into
 * items. One table drives the find and rename entries, so both follow the same fields in the same
 * order. The actions hold copies of the place, because they run after the function that added them
 * has returned.
 */
#include "online/windows/places/placemenu.h"

#include "catalog/items/vextalitem.h"
#include "controls/commands/itemmenus.h"
#include "controls/commands/itemwindows.h"
#include "controls/dialogs/placewriting.h"
#include "online/places/placesengine.h"
#include "online/windows/places/placepanels.h"
#include "online/windows/places/placerenaming.h"
#include "online/windows/places/places.texts.h"
#include "online/windows/positions/webmapmenu.h"
#include "search/query/findquery.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>

namespace {
// A new field needs its member, its search code and both texts; the menu and the searches then
// include it.
constexpr struct {
    PlaceName name;
    quint16 comparison;
    TextTaking<1> find, rename;
} namedCommands[] = {
    {&TavOnePlace::location, FindIptc::Location, Text::FindByLocation, Text::RenameLocation},
    {&TavOnePlace::city, FindIptc::City, Text::FindByCity, Text::RenameCity},
    {&TavOnePlace::state, FindIptc::State, Text::FindByState, Text::RenameState},
    {&TavOnePlace::country, FindIptc::Country, Text::FindByCountry, Text::RenameCountry},
};

void findItemsIn(const TavOnePlace &place)
{
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    // Adds one condition for each name the place has: Bern in Switzerland, without a location or
    // state, gives two, for city and country.
    for (const auto &command : namedCommands) {
        if (const QString &text = place.*command.name; !text.isEmpty())
            findAddStringParamToQuery(query, FindKind::Iptc, command.comparison, text);
    }
    ask<ItemWindows>()->runQuery(query);
}

void addPositionCommands(QMenu &menu, const TavOnePlace &place)
{
    const ExifPosition position = place.asText().position;
    addNamedEntry(menu, Text::FindPhotosNearby(), [=] { placesOpenGPSSearchPanel(position); });
    menu.addSeparator();
    addNamedEntry(menu, Text::CopyPosition(),
        [=] { QGuiApplication::clipboard()->setText(GeotagText{.position = position}.inDegrees()); });
    addWebMaps(menu, position);
    menu.addSeparator();
    addNamedEntry(menu, Text::NamePhotosNearby(), [=] { nameNearbyPhotos(place); });
}
}

void fillPlaceMenu(QMenu &menu, const TavOnePlace &place, const std::function<void()> &renamed)
{
    if (place.hasName())
        addNamedEntry(menu, Text::FindItemsOfPlace(), [=] { findItemsIn(place); });
    if (place.latitude && place.longitude)
        addPositionCommands(menu, place);
    menu.addSeparator();
    for (const auto &command : namedCommands) {
        // A place with nothing but this name, so the search ignores the others. For the city Bern,
        // findItemsIn() adds one condition.
        TavOnePlace only;
        only.*command.name = place.*command.name;
        if (only.hasName())
            addNamedEntry(menu, command.find(onOneLine(place.*command.name)), [=] { findItemsIn(only); });
    }
    // Renaming has to change the list of places, so a locked file ends the menu here. That leaves
    // out writing into the selection, too.
    if (TavPlacesEngine::singleton().fileIsLocked())
        return;
    menu.addSeparator();
    for (const auto &command : namedCommands) {
        if (const QString &text = place.*command.name; !text.isEmpty())
            addNamedEntry(menu, command.rename(onOneLine(text)) + "...", [=, name = command.name] {
                // Returns after its panel has closed; renamed() follows even if people cancelled.
                renamePlace(place, name);
                renamed();
            });
    }
    // Taken while the menu is filled, so the entry's count and its action use the same items.
    const ItemList selection = ask<ItemWindows>()->frontmostSelection();
    if (selection.isEmpty())
        return;
    menu.addSeparator();
    addNamedEntry(
        menu, Text::WriteIntoSelected(int(selection.size())), [=] { givePlaceTo(selection, place); });
}

void givePlaceTo(const ItemList &items, const TavOnePlace &place)
{
    const auto isReachable = [](const VextalItem &item) {
        return item.isOnlineNow() && !item.fileIsInsideArchive();
    };
    // A single item that is offline or in an archive is left alone. Longer lists are passed on
    // whole, whatever their items are.
    if (items.size() != 1 || isReachable(*items.first()))
        pasteLocationInto(items, place.asText());
}
