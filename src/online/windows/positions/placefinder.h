#pragma once

#include "catalog/entries/itemsasseen.h"
#include "catalog/items/itemref.h"
#include "online/services/placeservices.h"

#include <QDialog>

class DistanceMap;
class QCheckBox;
class QComboBox;
class QFormLayout;
class QLabel;
class QLineEdit;
class QPushButton;

// Looks up the names of the place where a photo was taken. Never replaces names that people have typed
// meanwhile.
class QSRPlaceFinder : public QDialog {
public:
    explicit QSRPlaceFinder(const ItemRef &item);

    void accept() override; // writes the names to the item; stays open if that fails
    void namePhotosNearby() const; // call this after accept(); does nothing unless people have turned it on

private:
    struct Name {
        QString GeotagText::*name;
        QLineEdit *field;
    };

    void addNames(QFormLayout *form);
    void addNearby(QVBoxLayout *column);
    void showAddress(const PlaceAnswer<PlaceAddress> &answer);
    void showCatalogs();
    void chooseCatalogs();
    GeotagText place() const;

    const ItemRef m_item;
    const ExifPosition m_position;
    const ItemsAsSeen m_seen;
    PlaceQuestion m_question;
    QList<Name> m_names;
    QLabel *m_pointOfInterest;
    QLabel *m_status;
    QCheckBox *m_joinsPlaces;
    QCheckBox *m_includesNearby;
    DistanceMap *m_distance;
    QComboBox *m_where;
    QPushButton *m_choose;
    QPushButton *m_write;
};

void showPlaceFinderForItem(const ItemRef &item); // does nothing if the item has no position
