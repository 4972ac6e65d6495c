#pragma once

#include "catalog/changes/itemchange.h"
#include "controls/maps/mapview.h"

#include <QDialog>
#include <QTimer>

class QFormLayout;
class QLabel;
class QLineEdit;
class QPushButton;

// Changes to the positions of photos. Values that aren't set stay unchanged.
struct GeotagChange {
    std::optional<ExifPosition> place; // only the latitude and longitude are used
    std::optional<double> altitude;
    std::optional<double> direction; // in degrees; north is 360

    bool isEmpty() const { return !place && !altitude && !direction; }
    // Changes nothing if the item has no position and doesn't get one.
    ItemChange changeFor(const VextalItem &item) const;
};

// Shows the position of the first item on a map and in text fields, which stay in sync.
class QSRGeoTagEditor : public QDialog, MKMapViewGeotaggingDelegate {
public:
    explicit QSRGeoTagEditor(const ItemList &items);

    GeotagChange change() const; // contains only values that differ from those of the first item

private:
    struct Field {
        QLineEdit *edit = nullptr;
        double before = 0;

        std::optional<double> number() const; // 0 for an empty field; nothing if the text isn't a number
        bool isChanged() const { return number() != before; }
        void show(double value, int decimals) const;
    };

    Field addField(QFormLayout *form, const QString &title, double value, int decimals);
    bool hasPlace() const;
    double direction() const; // 0 if there is none
    QString objection() const; // why the values can't be written; null if they can
    void fieldsChanged();
    void movePin(const MapPosition &place);
    void mapViewWasDoubleClicked(TavMapView &map, const MapPosition &place) override;
    void showOnMap();
    void bringPinIntoSight();

    Field m_latitude, m_longitude, m_altitude, m_direction;
    QLabel *m_advice;
    TavMapView *m_map;
    QPushButton *m_write;
    QTimer m_following; // updates the map after people stop typing
};

// Shows the editor and writes the changes to all items. People can undo this in one step.
void editGeoTagForItems(const ItemList &items);
