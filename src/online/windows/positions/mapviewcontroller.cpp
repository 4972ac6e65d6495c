/*
 * Shows the selected items as pins on a map and lets people drag them, search for places, find the
 * photos in the visible area and give the selection a position. A new selection or a change in the
 * catalog leads to readMarkers(), which collects the markers in a job and passes them to
 * showMarkers(); a hidden map only sets m_isStale and reads when it is shown. The number of a pin
 * is an index into m_shown.markers, so pins and markers must keep the same order. Geotagging and
 * its notice begin and end together, through startGeotagging() and closeNotices().
 */
#include "online/windows/positions/mapviewcontroller.h"

#include "catalog/changes/itemchange.h"
#include "catalog/items/asseen.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "controls/commands/itemwindows.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/placewriting.h"
#include "controls/displays/popovernotification.h"
#include "controls/displays/roundview.h"
#include "controls/look/colorview.h"
#include "controls/look/itemicons.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/searchfield.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/text/stringutils.h"
#include "core/values/conversions.h"
#include "online/windows/positions/foundplaces.h"
#include "online/windows/positions/geotageditor.h"
#include "online/windows/positions/positions.texts.h"
#include "search/query/findcodes.h"
#include "search/query/findquery.h"

#include <QBoxLayout>
#include <QMenu>
#include <QSignalBlocker>
#include <QSlider>
#include <cmath>

namespace {
constexpr int farthestLevel = 2, closestLevel = 18;

// The last position of the map, used for every new map.
const Pref<double> mapLatitude{"mainWindowMapLatitude", 50};
const Pref<double> mapLongitude{"mainWindowMapLongitude", 10};
const Pref<int> mapZoom{"mainWindowMapZoom", 5, {0, closestLevel}};
const Pref<QStringList> recentPlaceSearches{"recentPlaceSearches"};

// Altitude and direction don't survive the way to the map and back through offMap(), so keep the
// ExifPosition where they are needed.
MapPosition onMap(const ExifPosition &position)
{
    return {position.latitude, position.longitude};
}

ExifPosition offMap(const MapPosition &position)
{
    return {.latitude = position.latitude, .longitude = position.longitude};
}

bool isSameItem(const MapViewMarker &one, const MapViewMarker &other)
{
    return one.theItem->sameItem(*other.theItem);
}

// Compares what people can see or do: title, place, whether the pin can be dragged, and the
// azimuth for the wedge. A different altitude doesn't count, because it isn't passed to the map.
bool looksTheSame(const MapViewMarker &one, const MapViewMarker &other)
{
    return isSameItem(one, other) && one.title == other.title && one.isMovable == other.isMovable
        && onMap(one.position) == onMap(other.position) && one.position.azimuth == other.position.azimuth;
}
}

VXMapViewController::VXMapViewController(VextalWindowControllerProtocol &window)
    : m_window(window)
    , m_bar(new KVColorView(&KVAppearance::sectionHeaderBackgroundColor))
    , m_search(new SearchField(Text::FindPlaceOnMap(), recentPlaceSearches))
    , m_addGeotag(new KVColorButton("GPS_Pin_plus", Text::SetPositionOnMap()))
    , m_map(new TavMapView)
    , m_zoomPanel(new TavColorRoundView(m_map))
    , m_zoom(new QSlider(Qt::Vertical))
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_bar);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(m_map, 1);
    setupBar();
    setupSlider();
    setupMap();
    observeChanges();
}

VXMapViewController::~VXMapViewController()
{
    delete m_foundPlaces; // it's a child of the window, not of this widget
}

void VXMapViewController::setupBar()
{
    auto *find = new KVColorButton("geofind", Text::FindPhotosInArea());
    auto *tools = new VXPopupButton("gear", Text::MapCommands());
    auto *row = new QHBoxLayout(m_bar);
    row->setContentsMargins(8, 4, 6, 4);
    row->setSpacing(4);
    row->addWidget(m_search, 1);
    for (KVColorButton *button : {m_addGeotag, find, static_cast<KVColorButton *>(tools)})
        row->addWidget(button);
    connect(m_search, &QLineEdit::returnPressed, this, &VXMapViewController::searchPlace);
    connect(m_addGeotag, &QToolButton::clicked, this, &VXMapViewController::startGeotaggingButtonAction);
    connect(find, &QToolButton::clicked, this, &VXMapViewController::findAllPhotosInMap);
    connect(tools->menu(), &QMenu::aboutToShow, this, [this, tools] { fillToolMenu(tools->menu()); });
    // Stays hidden until showMarkers() learns that an item takes a position.
    m_addGeotag->hide();
}

void VXMapViewController::setupSlider()
{
    auto *column = new QVBoxLayout(m_zoomPanel);
    column->setContentsMargins(3, 6, 3, 6);
    column->addWidget(m_zoom);
    // Set the range before connecting valueChanged. It raises the slider from its initial 0 to 2,
    // and that signal would already move the map.
    m_zoom->setRange(farthestLevel, closestLevel);
    m_zoom->setPageStep(1);
    m_zoom->setFocusPolicy(Qt::TabFocus);
    m_zoom->setAccessibleName(Text::ZoomOfMap());
    m_zoom->setToolTip(m_zoom->accessibleName());
    connect(m_zoom, &QSlider::valueChanged, this, [this](int level) {
        // People zoom to find the right place while geotagging, and closeNotices() would end it.
        if (!m_isGeotagging)
            closeNotices();
        m_map->setCenterCoordinate(m_map->centerCoordinate(), unsigned(level), true);
    });
}

void VXMapViewController::setupMap()
{
    m_map->setCenterCoordinate({mapLatitude.get(), mapLongitude.get()}, unsigned(mapZoom.get()), false);
    // The signal isn't connected yet, so this call gives the slider the stored zoom level.
    regionDidChange();
    connect(m_map, &TavMapView::regionChanged, this, &VXMapViewController::regionDidChange);
    Prefs::useSatelliteMap.follow(this, [this](bool isSatellite) { m_map->setSatellite(isSatellite); });
    Prefs::showPointsOfInterest.follow(this, [this](bool areShown) { m_map->setPointsOfInterest(areShown); });
    m_map->contextMenuForEvent = [this](const QContextMenuEvent *event) {
        return contextMenu(m_map->positionAtPoint(event->pos()));
    };
    // Leave the pin where it was dropped. If the file can't be changed, reading it again moves the pin back.
    m_map->pinDropped = [this](int pin, const MapPosition &position) {
        // The markers may have been replaced by a shorter list, so the number of the pin is
        // checked first.
        if (pin >= m_shown.markers.size())
            return false;
        // Changing m_shown as well keeps it in step with the pin. If the file then gives the same
        // position, showMarkers() finds no difference and leaves the map alone.
        MapViewMarker &marker = m_shown.markers[pin];
        marker.position.latitude = position.latitude;
        marker.position.longitude = position.longitude;
        // Write from the event loop, once the map has finished handling the drop. Item and
        // position are copied, because m_shown may be replaced before that.
        RunLoop::after(0, this, [this, item = marker.theItem, position] { movePositions({item}, position); });
        return true;
    };
    m_map->calloutPicture = [this](int pin) {
        constexpr qsizetype mostWithPictures = 99;
        constexpr QSize size(128, 128);
        const ItemRef item = m_shown.markers.value(pin).theItem;
        // Counts the selected items, not the pins: 2 to 99 items get pictures, 100 don't. For a
        // number without a marker, value() gives an empty marker, so the item can be null.
        const bool hasPicture =
            m_items.size() > 1 && m_items.size() <= mostWithPictures && item && item->hasPhotoThumbnail();
        return hasPicture ? iconOfSize(*item).pixmap(size, devicePixelRatioF()) : QPixmap();
    };
    connect(m_map, &TavMapView::calloutPictureClicked, this, [this](int pin) {
        if (const ItemRef item = m_shown.markers.value(pin).theItem)
            m_window.selectItems({item});
    });
}

void VXMapViewController::observeChanges()
{
    using namespace Notify;
    Notifications &center = Notifications::center();
    center.observe({CatalogDataChanged, MetadataChanged, ItemsMetadataChanged, BulkChangeDone, MountsChanged,
                       ItemRenamed},
        this, [this] { refresh(); });
    const auto colorZoomPanel = [this] {
        QColor color = KVAppearance::singleton().findPopupContentColor();
        color.setAlphaF(0.85f);
        m_zoomPanel->setBgColor(color);
    };
    colorZoomPanel();
    center.observe(AppearanceChanged, this, colorZoomPanel);
    center.observe(DatabaseWillLoad, this, [this] {
        // Empty the markers and the pins at once, instead of waiting for the reading that
        // mapUpdateSelection() starts or puts off.
        m_shown = {};
        m_map->setPins({});
        mapUpdateSelection({});
    });
    Prefs::forbidChanges.observe(this, [this] { refresh(); });
}

// The panel lies on the map and gets shorter with it, leaving room for the credit at the bottom. A
// map 400 high gives 140, a map 120 high gives 120 - 8 - 24 = 88.
void VXMapViewController::resizeEvent(QResizeEvent *)
{
    constexpr int margin = 8, usualHeight = 140, heightOfCredit = 24;
    const int high = qMin(usualHeight, m_map->height() - margin - heightOfCredit);
    m_zoomPanel->setGeometry(margin, margin, m_zoomPanel->sizeHint().width(), high);
}

void VXMapViewController::showEvent(QShowEvent *)
{
    if (m_isStale)
        readMarkers();
}

// Late answers would open a notice or a panel for a map that nobody sees, so the searches are
// cancelled. The found places need closing because they are a child of the window and wouldn't
// disappear with this widget.
void VXMapViewController::hideEvent(QHideEvent *event)
{
    if (event->spontaneous()) // the window was only minimized
        return;
    closeNotices();
    m_placeSearch.cancel();
    m_placeName.cancel();
    closeFoundPlaces();
}

void VXMapViewController::mapUpdateSelection(const ItemList &items)
{
    m_items = items;
    if (isVisible())
        readMarkers();
    else
        m_isStale = true;
}

// Joins many notifications in a row into one reading: the first one queues it, and the others
// return because m_readsSoon is set. The queued call looks at m_isStale again, since showEvent()
// or mapUpdateSelection() may have read the markers in the meantime.
void VXMapViewController::refresh()
{
    m_isStale = true;
    if (std::exchange(m_readsSoon, true))
        return;
    RunLoop::after(0, this, [this] {
        m_readsSoon = false;
        if (m_isStale && isVisible())
            readMarkers();
    });
}

void VXMapViewController::readMarkers()
{
    // Clear this before the reading starts, so that a refresh() during the reading can set it
    // again.
    m_isStale = false;
    // The job gets its own copy of the list, so a new selection doesn't change it during the
    // reading. The function it returns takes the finished markers to the widgets.
    m_reader.start([this, items = m_items](const LatestJob::IsWanted &isWanted) {
        return [this, markers = mapMarkersOf(items, isWanted)] { showMarkers(markers); };
    });
}

// Replaces m_shown even if the pins stay, because movePositions() relies on its newest state.
// Equal markers aren't enough to stop early: if people add a photo without a position to a single
// selected one, the pins stay the same, but the wedge has to go, as pin() then gives null.
void VXMapViewController::showMarkers(const MapMarkers &markers)
{
    const MapMarkers before = std::exchange(m_shown, markers);
    m_addGeotag->setVisible(markers.someTakePosition);
    // Leave the map alone if the pins look the same, because people may be dragging one or looking at another
    // area.
    if (std::ranges::equal(before.markers, markers.markers, looksTheSame)
        && (before.items.size() == 1) == (markers.items.size() == 1))
        return;
    // Compares just which items there are. A renamed or moved photo still counts as the same, so
    // the map can stay where it is.
    const bool areOthers = !std::ranges::equal(before.markers, markers.markers, isSameItem);
    QList<MapPin> pins;
    for (const MapViewMarker &marker : markers.markers)
        pins.append({onMap(marker.position), marker.title, marker.isMovable});
    m_map->setPins(pins);
    const ExifPosition *only = pin();
    // An azimuth of 0 stands for no direction, so this also removes the wedge of an earlier item.
    m_map->setWedge(only ? onMap(*only) : MapPosition(), only ? only->azimuth : 0);
    const bool noneIsInSight = std::ranges::none_of(pins,
        [this](const MapPin &pin) { return m_map->rect().contains(m_map->pointOf(pin.position).toPoint()); });
    if (areOthers)
        closeFoundPlaces();
    // With the same items, one pin in sight is enough to keep the area that people are looking at.
    // Other items, or pins that are all out of sight, move the map.
    if (pins.isEmpty() || (!areOthers && !noneIsInSight))
        return;
    if (only)
        centerOn(*only);
    else
        m_map->showAllPins();
}

// Depends on the number of selected items, not of markers: five items of which one has a position
// give null. The pointer leads into m_shown, so don't keep it beyond the next showMarkers().
const ExifPosition *VXMapViewController::pin() const
{
    return m_shown.items.size() == 1 && !m_shown.markers.isEmpty() ? &m_shown.markers.first().position
                                                                   : nullptr;
}

ExifPosition VXMapViewController::center() const
{
    return offMap(m_map->centerCoordinate());
}

// Takes the zoom level from the slider, so it lies between 2 and 18.
void VXMapViewController::centerOn(const ExifPosition &position, bool animated)
{
    m_map->setCenterCoordinate(onMap(position), unsigned(m_zoom->value()), animated);
}

void VXMapViewController::regionDidChange()
{
    // Without this, setValue() would run the slider's handler, which closes notices and centers
    // the map again, although the map has just moved by itself.
    const QSignalBlocker notByPeople(m_zoom);
    m_zoom->setValue(int(m_map->zoomLevelToKeep()));
    // Keeps the stored level within the limit of the preference.
    mapZoom.set(qMin(int(m_map->zoomLevelToKeep()), closestLevel));
    mapLatitude.set(m_map->centerCoordinate().latitude);
    mapLongitude.set(m_map->centerCoordinate().longitude);
}

// While geotagging, the notice holds the button for the center of the map, so the text is added
// above the instructions in a new notice instead of replacing them. The focus is noted before that
// and given back afterwards, so that people can go on typing.
void VXMapViewController::showNotice(const QString &text)
{
    if (m_isGeotagging) {
        const bool isTyping = m_search->hasFocus();
        startGeotagging(text);
        if (isTyping)
            m_search->setFocus();
        return;
    }
    closeNotices();
    m_notice = KVPopoverNotification::showMessage(text, m_bar, 0);
}

void VXMapViewController::closeNotices()
{
    // Clear the flag before anything is closed. If this is called again from the notice's
    // cancelled handler, geotagging isn't ended twice.
    if (std::exchange(m_isGeotagging, false))
        m_map->endGeotagging();
    if (m_notice)
        m_notice->close();
}

void VXMapViewController::closeFoundPlaces()
{
    if (m_foundPlaces)
        m_foundPlaces->close();
}

// Coordinates are recognized first and shown directly, without asking the place search. Empty text
// just closes the earlier results.
void VXMapViewController::searchPlace()
{
    closeFoundPlaces();
    const QString text = m_search->text().trimmed();
    if (isGPSGeotagString(text)) {
        centerOn({.latitude = getGPSLatitude(text), .longitude = getGPSLongitude(text)});
    } else if (!text.isEmpty()) {
        m_placeSearch.findPlaces(
            text, [this](const PlaceAnswer<QList<FoundPlace>> &answer) { showFoundPlaces(answer); });
    }
}

void VXMapViewController::showFoundPlaces(const PlaceAnswer<QList<FoundPlace>> &answer)
{
    if (!answer.trouble.isEmpty() || answer.found.isEmpty())
        return showNotice(answer.trouble.isEmpty() ? Text::NoPlaceFound() : answer.trouble);
    m_foundPlaces = new FoundPlacesPanel(
        answer.found, m_search, [this](const ExifPosition &position) { centerOn(position); });
}

void VXMapViewController::whereOnEarthAreWe()
{
    // Keep the place that was asked about. People may move the map before the answer arrives, and
    // the notice has to show the coordinates that belong to the name.
    const ExifPosition place = center();
    m_placeName.findNearestPlace(place, [this, place](const PlaceAnswer<FoundPlace> &answer) {
        const QString names = answer.found.title();
        if (!answer.trouble.isEmpty() || names.isEmpty())
            return showNotice(answer.trouble.isEmpty() ? Text::NoPlaceFound() : answer.trouble);
        showNotice(names + '\n' + convGetCoordinateString(place.latitude, place.longitude));
    });
}

// If the area crosses the 180th meridian, west is greater than east, and the area is divided. From
// 170 to -170 gives 170 to 180 and -180 to -170. A photo lies in one of these two, not in both,
// which is why the query is prepared differently then.
findQueryRecord photosInArea(double south, double west, double north, double east)
{
    // The map ends there, and shows pins closer to the pole at its edge.
    const auto upToPole = [](double latitude) {
        constexpr double edge = 85.05, pole = 90;
        return std::abs(latitude) < edge ? latitude : std::copysign(pole, latitude);
    };
    // A latitude of 60 stays as it is, 85.06 becomes 90 and -85.2 becomes -90.
    south = upToPole(south);
    north = upToPole(north);
    const bool isDivided = west > east;
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, !isDivided);
    const auto add = [&](double from, double to) {
        findAddGPSAreaParamToQuery(query, FindKind::Exif, FindExif::InArea, south, from, north, to);
    };
    add(west, isDivided ? 180 : east);
    if (isDivided)
        add(-180, east);
    return query;
}

void VXMapViewController::findAllPhotosInMap()
{
    closeNotices();
    // Vertical points count downwards, so the south-west corner is at the full height.
    const MapPosition southWest = m_map->positionAtPoint({0, double(m_map->height())});
    const MapPosition northEast = m_map->positionAtPoint({double(m_map->width()), 0});
    const MapPosition middle = m_map->centerCoordinate();
    // The width of one degree tells whether the whole world fits. With 2 points a degree it is 720
    // wide, so a map 800 wide shows all longitudes. The longitudes at its edges would then
    // describe too small an area, and -180 to 180 is used instead.
    const double pointsOfDegree =
        m_map->pointOf({middle.latitude, middle.longitude + 1}).x() - m_map->pointOf(middle).x();
    const bool showsAll = m_map->width() >= 360 * pointsOfDegree;
    ask<ItemWindows>()->runQuery(photosInArea(southWest.latitude, showsAll ? -180 : southWest.longitude,
        northEast.latitude, showsAll ? 180 : northEast.longitude));
}

void VXMapViewController::startGeotaggingButtonAction()
{
    // Ask again at the click, because the markers that made the button visible may have been read
    // before the preference changed.
    if (!Prefs::forbidChanges.get())
        startGeotagging();
}

void VXMapViewController::startGeotagging(const QString &news)
{
    // Has to come before m_isGeotagging is set, or it would end the geotagging that starts here.
    closeNotices();
    m_isGeotagging = true;
    m_map->startGeotaggingWithDelegate(this);
    m_notice = KVPopoverNotification::showMessageWithCancel(
        news.isEmpty() ? Text::DoubleClickMap() : news + "\n\n" + Text::DoubleClickMap(),
        Text::UseCenterOfMap(), m_bar, [this] {
            closeNotices();
            writePositionOfSelection(center());
        });
    m_notice->cancelled = [this] { closeNotices(); };
}

// Geotagging ends with the first double click. The write waits until the map has handled the
// event, because writePositionOfSelection() may take a while and this widget may be gone after it.
void VXMapViewController::mapViewWasDoubleClicked(TavMapView &, const MapPosition &position)
{
    closeNotices();
    RunLoop::after(0, this, [this, position] { writePositionOfSelection(offMap(position)); });
}

void VXMapViewController::writePositionOfSelection(const ExifPosition &position)
{
    // The widget can be deleted during the write, so self is checked before any member is used
    // again.
    const QPointer self(this);
    const ItemList items = m_items; // people may select other items while the direction is being set
    if (!writePositionInto(items, position, AltitudeAndDirection::Kept) || !self || !isVisible())
        return;
    closeNotices();
    constexpr double seconds = 8;
    // The state of the items is noted after the write, and the editor opens only if it still holds
    // at the click. The function doesn't use this widget, so it doesn't matter whether the map
    // still exists.
    m_notice = KVPopoverNotification::showMessage(
        Text::PositionWasSet(), m_bar, seconds, Text::EditViewDirection(), [items, seen = asSeen(items)] {
            if (seen.stillHold())
                editGeoTagForItems(items);
        });
}

// Writes nothing if the items are no longer as they were when the markers were read. refresh()
// follows in both cases, so the pin ends up where the file says. Each item is checked again at the
// write and gets an empty change if it doesn't take a position now.
void VXMapViewController::movePositions(const ItemList &items, const MapPosition &position)
{
    const QPointer self(this);
    if (m_shown.seen.stillHold()) {
        changeItems(items, {Text::WritingPositions, Text::ToWriteGeotag}, [position](const VextalItem &item) {
            ItemChange change;
            if (takesPositionNow(item))
                // Without altitude and direction, so the file keeps its own.
                change.position = offMap(position);
            return change;
        });
    }
    if (self)
        refresh();
}
