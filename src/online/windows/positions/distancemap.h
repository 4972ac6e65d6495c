#pragma once

#include "catalog/records/exifrecord.h"

#include <QWidget>

class QLineEdit;
class QSlider;
class TavMapView;

// A map with a distance in meters, shown as a circle around a place. The field, the slider and the circle
// stay in sync.
class DistanceMap : public QWidget {
public:
    explicit DistanceMap(const ExifPosition &place);

    int metres() const;
    void setMetres(int metres);
    void setTakesDistance(bool takesIt); // if false, the map has no circle, but can still be moved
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
