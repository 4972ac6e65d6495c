#pragma once

#include "catalog/items/itemchange.h"
#include "controls/maps/mapview.h"

#include <QDialog>
#include <QTimer>

class QFormLayout;
class QLabel;
class QLineEdit;
class QPushButton;

// What people change about the positions of photos. What is empty stays as it is.
struct GeotagChange {
    std::optional<ExifPosition> place; // only its latitude and longitude count
    std::optional<double> altitude;
    std::optional<double> direction; // north is 360

    bool isEmpty() const { return !place && !altitude && !direction; }
    ItemChange changeFor(const VextalItem &item) const; // nothing for an item that stays without a position
};

// Shows the position of the first item on a map and in fields, which follow each other.
class QSRGeoTagEditor : public QDialog, MKMapViewGeotaggingDelegate {
public:
    explicit QSRGeoTagEditor(const ItemList &items);

    GeotagChange change() const; // only what is no longer as the first item has it

private:
    struct Field {
        QLineEdit *edit = nullptr;
        double before = 0;

        std::optional<double> number() const; // empty: what is typed is none; 0 for no text
        bool isChanged() const { return number() != before; }
        void show(double value, int decimals) const;
    };

    Field addField(QFormLayout *form, const QString &title, double value, int decimals);
    bool hasPlace() const;
    double direction() const; // 0: none
    QString objection() const; // why this cannot be written; null when it can
    void fieldsChanged();
    void movePin(const MapPosition &place);
    void mapViewWasDoubleClicked(TavMapView &map, const MapPosition &place) override;
    void showOnMap();
    void bringPinIntoSight();

    Field m_latitude, m_longitude, m_altitude, m_direction;
    QLabel *m_advice;
    TavMapView *m_map;
    QPushButton *m_write;
    QTimer m_following; // what people type
};

// Runs the editor and writes what people changed, into all items and in one step that can be taken back.
void editGeoTagForItems(const ItemList &items);
