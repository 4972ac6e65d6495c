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

// Asks what the place is called where a photo was taken. What people have typed by then stays.
class QSRPlaceFinder : public QDialog {
public:
    explicit QSRPlaceFinder(const ItemRef &item);

    void accept() override; // writes the names into the item, and stays open when that fails
    void namePhotosNearby() const; // afterwards, if people want that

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

void showPlaceFinderForItem(const ItemRef &item); // nothing for one without a position
