/*
 * Writes positions and place names into items. Both writing functions first pick the items that
 * can store the value, ask people through askAbout(), change the items with changeItems() and then
 * report those left out. False can therefore mean that nothing suited, that people declined or
 * that changeItems() didn't change everything.
 */
#include "controls/dialogs/placewriting.h"

#include "catalog/changes/itemchange.h"
#include "catalog/changes/leftoutmedia.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "controls/commands/commands.texts.h"
#include "controls/commands/itemcommands.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/itemdialog.h"
#include "controls/dialogs/locationdialog.h"
#include "controls/dialogs/placefields.h"
#include "core/feedback/alerts.h"

bool holdsXmp(const VextalItem &item)
{
    return item.canHaveRating(); // true for files that can have XMP data and aren't in a cloud store
}

bool takesGeotag(const VextalItem &item)
{
    return holdsXmp(item) && item.canSetGeotag();
}

TextID whyNoGeotag(const ItemList &items)
{
    const auto isMp4 = [](const ItemRef &item) {
        const QString name = item->fileName().toLower();
        return name.endsWith(".mp4") || name.endsWith(".m4v");
    };
    // One name such as CLIP.MP4 is enough for the text about videos, even if other items were
    // skipped for another reason. The preference must be 0 for that.
    const bool canBeTurnedOn = Prefs::internalMovieXMP.get() == 0 && std::ranges::any_of(items, isMp4);
    return canBeTurnedOn ? Text::WhyVideosTakeNoPosition : Text::WhyFilesNotChanged;
}

bool writePositionInto(const ItemList &items, const ExifPosition &position, AltitudeAndDirection former)
{
    const ItemList takers = thoseThat(takesGeotag, items);
    const QString place = GeotagText{.position = position}.inDegrees();
    const auto question = [&] {
        return confirm(Text::WritePositionQuestion(), place, Text::Write, Stakes::Low);
    };
    const LeftOutMedia others(takesGeotag, items, LeftOutMedia::pictures);
    const TextID why = whyNoGeotag(items);
    // Without a text for the position, this ends before any question or message.
    if (place.isNull())
        return false;
    // People learn the reason here instead of getting a question about no items.
    // pasteLocationInto() returns silently in this case.
    if (takers.isEmpty()) {
        others.tell(why);
        return false;
    }
    if (!askAbout(takers, question))
        return false;
    const bool wereAllChanged =
        changeItems(takers, {Text::WritingPositions, Text::ToWriteGeotag}, [&](const VextalItem &) {
            ItemChange change;
            change.position = position;
            change.removesPosition = former == AltitudeAndDirection::Replaced;
            return change;
        });
    others.tell(why);
    return wereAllChanged;
}

bool pasteLocationInto(const ItemList &items, const GeotagText &place, const QString &question)
{
    const ItemList takers = thoseThat(holdsXmp, items);
    if (takers.isEmpty())
        return false;
    // Only a null question is replaced by the usual one; an empty one that isn't null is shown as
    // it is.
    const QString usual =
        takers.size() == 1 ? Text::WritePlaceIntoOne(takers.first()->name()) : Text::WritePlaceQuestion();
    LocationDialog dialog(place, question.isNull() ? usual : question);
    if (!askAbout(takers, dialog))
        return false;
    const GeotagText confirmed = dialog.place();
    const LeftOutMedia others(holdsXmp, items);
    const bool wereAllChanged =
        changeItems(takers, {Text::WritingPlaces, Text::ToWritePlace}, [&confirmed](const VextalItem &item) {
            ItemChange change;
            for (const auto &[title, name, code] : placeFields) {
                // Empty fields are left out of the change, so they don't erase what an item has.
                // If only the city is filled in, the change holds one text.
                if (!(confirmed.*name).isEmpty())
                    change.texts.insert(code, confirmed.*name);
            }
            // The items were picked with holdsXmp() only, so each one is checked again for the
            // position. An item that has a position already, or can't take one, still gets the
            // texts.
            if (confirmed.hasPosition() && !item.hasGeotag() && takesGeotag(item)) {
                change.position = confirmed.position;
                change.fillsGaps = true;
            }
            return change;
        });
    others.tell();
    return wereAllChanged;
}
