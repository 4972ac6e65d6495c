// The menus of the map.
#include "online/windows/positions/mapviewcontroller.h"

#include "catalog/records/catalogprefs.h"
#include "core/text/stringutils.h"
#include "online/windows/articles/articles.texts.h"
#include "online/windows/articles/wikipediainspector.h"
#include "online/windows/positions/positions.texts.h"
#include "online/windows/positions/webmapmenu.h"

#include <QApplication>
#include <QClipboard>
#include <QMenu>

// Makes the menu the parent and the context of the action, so clearing or deleting the menu also
// deletes the action and its closure.
static void addChoice(QMenu *menu, const QString &title, bool isChosen, std::function<void()> choose)
{
    QAction *action = menu->addAction(title, menu, std::move(choose));
    action->setCheckable(true);
    action->setChecked(isChosen);
}

QAction *VXMapViewController::addGoToPin(QMenu *menu)
{
    // Copied now, so the action goes to the position that was right when the menu was filled, even
    // if the selection changes while it's open. Without a pin, the middle of the map stands in.
    const ExifPosition position = pin() ? *pin() : center();
    return menu->addAction(Text::GoToPin(), menu, [=, this] { centerOn(position); });
}

void VXMapViewController::fillToolMenu(QMenu *menu)
{
    // Fills the menu from scratch, because the check marks and the pin are read here once. It has
    // to run again before the menu is shown with other preferences or another selection.
    menu->clear();
    const bool isSatellite = Prefs::useSatelliteMap.get(), showsNames = Prefs::showPointsOfInterest.get();
    addChoice(menu, Text::PlainMap(), !isSatellite, [] { Prefs::useSatelliteMap.set(false); });
    addChoice(menu, Text::SatelliteMap(), isSatellite, [] { Prefs::useSatelliteMap.set(true); });
    // The new value is derived from the one read above, not from the check mark, which Qt has
    // already toggled when this runs.
    addChoice(menu, Text::PointsOfInterest(), showsNames,
        [showsNames] { Prefs::showPointsOfInterest.set(!showsNames); });
    menu->addSeparator();
    addGoToPin(menu)->setEnabled(pin());
    menu->addAction(Text::NameOfPlaceInMiddle(), menu, [this] { whereOnEarthAreWe(); });
    menu->addAction(Text::ShowArticlesNearby(), menu, [this] {
        // Reads the markers when the entry is clicked, not when the menu is filled. Without
        // markers, it searches around the middle of the map.
        VXWikipediaInspector::showNear(
            m_shown.markers.isEmpty() ? center() : m_shown.markers.first().position);
    });
    menu->addSeparator();
    addWebMaps(*menu, pin() ? *pin() : center());
}

QMenu *VXMapViewController::contextMenu(const MapPosition &clicked)
{
    auto *menu = new QMenu(this);
    // The menu deletes itself when it closes, so callers must not keep the pointer after that.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const ExifPosition position = {.latitude = clicked.latitude, .longitude = clicked.longitude};
    const QString asText = GeotagText{.position = position}.inDegrees();
    menu->addAction(Text::CopyThisPosition(), menu, [asText] { QApplication::clipboard()->setText(asText); });
    // The text is read once and captured, so the entry uses the text that has passed the test even
    // if the clipboard changes meanwhile.
    if (const QString copied = QApplication::clipboard()->text(); isGPSGeotagString(copied)) {
        menu->addAction(Text::GoToCopiedPosition(), menu, [this, copied] {
            centerOn({.latitude = getGPSLatitude(copied), .longitude = getGPSLongitude(copied)}, true);
        });
    }
    // Without a pin, the entry is left out here, while fillToolMenu() shows it disabled.
    if (pin())
        addGoToPin(menu);
    const bool mayWrite = m_shown.someTakePosition;
    // The first item decides: if it has no position, the entry adds one; otherwise, the entry
    // moves the existing ones. With no items and no markers, neither entry appears.
    if (!m_shown.items.isEmpty() && !m_shown.firstHasPosition) {
        menu->addAction(Text::AddPositionHere(), menu, [=, this] { writePositionOfSelection(position); })
            ->setEnabled(mayWrite);
    } else if (!m_shown.markers.isEmpty()) {
        menu->addAction(Text::MovePositionsHere(), menu, [=, this] { movePositions(m_shown.items, clicked); })
            ->setEnabled(mayWrite);
    }
    menu->addSeparator();
    constexpr qsizetype webMapsHere = 2;
    // Up to two web maps and Google Earth, so at most three entries.
    addWebMaps(*menu, position, webMapsHere);
    return menu;
}
