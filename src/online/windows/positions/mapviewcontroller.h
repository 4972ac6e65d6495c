#pragma once

#include "controls/maps/mapview.h"
#include "core/base/latestjob.h"
#include "core/preferences/pref.h"
#include "online/services/placeservices.h"
#include "online/windows/positions/mapmarkers.h"

#include <QPointer>

class FoundPlacesPanel;
class KVColorButton;
class KVPopoverNotification;
class SearchField;
class TavColorRoundView;
class QSlider;
class VextalWindowControllerProtocol;
struct findQueryRecord;

namespace Prefs {
inline const Pref<bool> useSatelliteMap{"useSatelliteMap"};
inline const Pref<bool> showPointsOfInterest{"mkshwPOI", true};
}

// Shows a window's selected items on a map. People can add and move positions there, search for places, and
// find the photos taken in an area. Reads no items while it's hidden.
class VXMapViewController : public QWidget, MKMapViewGeotaggingDelegate {
public:
    explicit VXMapViewController(VextalWindowControllerProtocol &window);
    ~VXMapViewController() override;

    void mapUpdateSelection(const ItemList &items);
    // The next double-click on the map sets the position of the selected items.
    void startGeotaggingButtonAction();
    bool isGeotagging() const { return m_isGeotagging; }

protected:
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void setupMap();
    void setupBar();
    void setupSlider();
    void observeChanges();

    void refresh(); // call this when the items are the same, but their data has changed
    void readMarkers();
    void showMarkers(const MapMarkers &markers);
    const ExifPosition *pin() const; // the position if only one item is selected; null if there is none
    ExifPosition center() const;
    void centerOn(const ExifPosition &position, bool animated = false);
    void regionDidChange();

    void startGeotagging(const QString &news = {});
    void showNotice(const QString &text); // doesn't end geotagging
    void closeNotices(); // also ends geotagging

    void searchPlace();
    void closeFoundPlaces();
    void showFoundPlaces(const PlaceAnswer<QList<FoundPlace>> &answer);
    void whereOnEarthAreWe();
    void findAllPhotosInMap();

    void mapViewWasDoubleClicked(TavMapView &map, const MapPosition &position) override;
    void writePositionOfSelection(const ExifPosition &position);
    void movePositions(const ItemList &items, const MapPosition &position);

    QAction *addGoToPin(QMenu *menu);
    void fillToolMenu(QMenu *menu);
    QMenu *contextMenu(const MapPosition &clicked);

    VextalWindowControllerProtocol &m_window;
    QWidget *m_bar;
    SearchField *m_search;
    KVColorButton *m_addGeotag;
    TavMapView *m_map;
    TavColorRoundView *m_zoomPanel;
    QSlider *m_zoom;

    ItemList m_items;
    bool m_isStale = false, m_readsSoon = false;
    MapMarkers m_shown; // empty until the items are read
    LatestJob m_reader;

    PlaceQuestion m_placeSearch, m_placeName;
    QPointer<FoundPlacesPanel> m_foundPlaces;
    QPointer<KVPopoverNotification> m_notice;
    bool m_isGeotagging = false;
};

// The area may cross the 180th meridian. In that case, `west` is greater than `east`.
findQueryRecord photosInArea(double south, double west, double north, double east);
