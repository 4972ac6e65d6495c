#pragma once

#include "catalog/records/exifrecord.h"

#include <QWidget>

class QLineEdit;
class QSlider;
class TavMapView;

// A place on a map, a distance in metres, and the circle that it makes around the place. The field, the
// slider and the circle follow each other.
class DistanceMap : public QWidget {
public:
    explicit DistanceMap(const ExifPosition &place);

    int metres() const;
    void setMetres(int metres);
    void setTakesDistance(bool takesIt); // else the map has no circle, and can still be moved
    TavMapView &map() { return *m_map; }

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void showDistance();

    const ExifPosition m_place;
    TavMapView *m_map;
    QLineEdit *m_field;
    QSlider *m_slider;
};
