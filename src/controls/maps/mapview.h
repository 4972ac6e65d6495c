#pragma once

#include "controls/maps/builtinlayer.h"
#include "controls/maps/webtilelayer.h"

#include <QVariantAnimation>
#include <QWidget>

class QLabel;
class QMenu;
class MapCallout;
class TavMapView;

class MKMapViewGeotaggingDelegate {
public:
    virtual ~MKMapViewGeotaggingDelegate() = default;
    virtual void mapViewWasDoubleClicked(TavMapView &map, const MapPosition &position) = 0;
};

struct MapPin {
    MapPosition position;
    QString title; // shown in the callout
    bool isMovable = false;
};

// A map of the world that repeats to the east and west. People move it by dragging or with the arrow keys,
// and zoom with the wheel, by pinching or double-clicking, or with + and -. Page Up and Page Down go through
// the pins, and Enter clicks the picture in a pin's callout.
//
// Zoom levels are the numbers that people choose and preferences store: level n shows tiles of level n + 1.
class TavMapView : public QWidget {
    Q_OBJECT

public:
    explicit TavMapView(QWidget *parent = nullptr);

    // These use a world whose sides are 2^29 units long, and return whole numbers.
    static double longitudeToPixelSpaceX(double longitude);
    static double latitudeToPixelSpaceY(double latitude);
    static double pixelSpaceXToLongitude(double x);
    static double pixelSpaceYToLatitude(double y);
    struct Span {
        double latitude = 0, longitude = 0;
    };
    static Span coordinateSpan(const QSizeF &view, const MapPosition &center, int zoomLevel);

    void setCenterCoordinate(const MapPosition &center, unsigned zoomLevel, bool animated);
    MapPosition centerCoordinate() const { return positionAt(m_frame.middle); }
    int getZoomLevel() const; // one less than the level that was set
    unsigned zoomLevelToKeep() const; // pass this to setCenterCoordinate() to get the same view again
    MapPosition positionAtPoint(const QPointF &point) const
    {
        return positionAt(m_frame.worldPointAt(point));
    }
    // The position in the copy of the world that is nearest to the center.
    QPointF pointOf(const MapPosition &position) const;

    // From now on, a double-click reports its position to the delegate, until endGeotagging().
    void startGeotaggingWithDelegate(MKMapViewGeotaggingDelegate *delegate);
    void endGeotagging();

    void setPins(const QList<MapPin> &pins);
    const QList<MapPin> &pins() const { return m_pins; }
    void showAllPins(); // moves and zooms the map to fit them
    void setCircle(const MapPosition &center, double metres); // 0 removes the circle
    void showCircle(); // moves and zooms the map to fit it
    // Shows in which direction a photo was taken. 0 hides the wedge, so north is 360. If there is a position,
    // people can also add a direction.
    void setWedge(const MapPosition &position, double degrees);

    void setSatellite(bool isSatellite); // shows satellite pictures below borders and names
    void setPointsOfInterest(bool areShown); // only affects names that we draw, not those in tiles

    std::function<QMenu *(QContextMenuEvent *)> contextMenuForEvent; // may return null
    // If it returns false, the pin moves back.
    std::function<bool(int pin, const MapPosition &position)> pinDropped;
    std::function<QPixmap(int pin)> calloutPicture; // shown above the title of a clicked pin; may be null
    std::function<void(double degrees)> wedgeTurned; // if set, people can turn the wedge

Q_SIGNALS:
    void regionChanged(); // sent when the map has stopped moving
    void pinClicked(int pin);
    void calloutPictureClicked(int pin);

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void changeEvent(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    void showPart(QPointF middle, double zoom);
    void zoomAround(const QPointF &point, double zoom, bool animated);
    void fly(const QPointF &worldPoint, const QPointF &from, const QPointF &to, double zoom);
    void moveBy(const QPointF &points);
    double leastZoom() const;
    static QPixmap pinPicture(double scale);
    QPointF tipOfPin(int pin) const;
    QPointF headOfPin(int pin) const;
    int pinAt(const QPointF &point) const;
    void movePin(int pin, const MapPosition &position);
    void paintPins(QPainter &painter) const;
    void paintCircle(QPainter &painter) const;
    void paintWedge(QPainter &painter) const;
    bool canTurnWedge() const;
    double wedgeSide() const;
    QPointF wedgeHandle() const;
    bool isOnWedge(const QPointF &point) const;
    void turnWedgeTo(const QPointF &point);
    void showCursorFor(const QPointF &point);
    void openCallout(int pin);
    void placeCallout();
    void closeCallout();
    void stepThroughPins(int step);
    void chooseTiles();
    void showCredit();

    MapFrame m_frame;
    BuiltInLayer m_builtIn, m_borders; // m_borders is drawn over satellite pictures
    WebTileLayer m_web;
    struct Credit {
        bool webTiles = false, builtInMap = true, photo = false, isPackageMissing = false;
        bool operator==(const Credit &) const = default;
    } m_credited;
    QLabel *m_credit;
    QVariantAnimation m_flight; // runs from 0 to 1
    struct {
        QPointF worldPoint, from, to; // a place, and its position in the view before and after the animation
        double fromZoom = 0, toZoom = 0;
    } m_course;

    QList<MapPin> m_pins;
    std::vector<int> m_pinOrder; // from north to south, so that a pin covers those behind it
    double m_pinScale = 1; // smaller if there are many pins, so that they don't hide the map
    MapPosition m_circleCenter, m_wedgePosition;
    double m_circleMetres = 0, m_wedgeDegrees = 0;
    bool m_isSatellite = false, m_showsNames = true;

    MKMapViewGeotaggingDelegate *m_geotagDelegate = nullptr;
    QCursor m_geotaggingCursor;
    bool m_isGeotagging = false, m_wasMoved = false;
    enum class Drag { None, Map, Pin, Wedge } m_drag = Drag::None;
    QPointF m_pressedAt, m_lastDrag;
    int m_draggedPin = -1, m_calledOut = -1;
    MapCallout *m_callout = nullptr;
    MapPosition m_pinCameFrom;
};
