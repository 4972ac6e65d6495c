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
    QString title; // its callout shows it
    bool isMovable = false;
};

// A map of the world, which repeats east and west. It is moved by dragging and the arrow keys, and zoomed by
// the wheel, pinching, double clicks, + and -. Page Up and Page Down go through the pins, Enter clicks the
// picture in a pin's callout.
//
// Zoom levels are those that people choose and preferences keep: level n shows tiles of level n + 1.
class TavMapView : public QWidget {
    Q_OBJECT

public:
    explicit TavMapView(QWidget *parent = nullptr);

    // With sides of 2^29 units, whole numbers.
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
    int getZoomLevel() const; // one less than what the map was set to
    unsigned zoomLevelToKeep() const; // gives the same view again
    MapPosition positionAtPoint(const QPointF &point) const
    {
        return positionAt(m_frame.worldPointAt(point));
    }
    QPointF pointOf(const MapPosition &position) const; // of the copy that is nearest to the middle

    // A double click then tells the delegate where it was, until it ends this.
    void startGeotaggingWithDelegate(MKMapViewGeotaggingDelegate *delegate);
    void endGeotagging();

    void setPins(const QList<MapPin> &pins);
    const QList<MapPin> &pins() const { return m_pins; }
    void showAllPins(); // fits them
    void setCircle(const MapPosition &center, double metres); // 0: none
    void showCircle(); // fits it
    // 0: none; north is 360. With a position people can give it a direction, too.
    void setWedge(const MapPosition &position, double degrees);

    void setSatellite(bool isSatellite); // under borders and names
    void setPointsOfInterest(bool areShown); // the names that we draw; those in tiles stay

    std::function<QMenu *(QContextMenuEvent *)> contextMenuForEvent; // may answer null
    std::function<bool(int pin, const MapPosition &position)> pinDropped; // false: it goes back
    std::function<QPixmap(int pin)> calloutPicture; // above the title of a clicked pin; may be null
    std::function<void(double degrees)> wedgeTurned; // while it is set, people can turn the wedge

Q_SIGNALS:
    void regionChanged(); // once the map rests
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
    BuiltInLayer m_builtIn, m_borders; // these over satellite pictures
    WebTileLayer m_web;
    struct Credit {
        bool webTiles = false, builtInMap = true, photo = false, isPackageMissing = false;
        bool operator==(const Credit &) const = default;
    } m_credited;
    QLabel *m_credit;
    QVariantAnimation m_flight; // from 0 to 1
    struct {
        QPointF worldPoint, from, to; // a place, and where it lies in the view
        double fromZoom = 0, toZoom = 0;
    } m_course;

    QList<MapPin> m_pins;
    std::vector<int> m_pinOrder; // from the north, so that a pin covers those behind it
    double m_pinScale = 1; // many are small, else they hide the map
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
