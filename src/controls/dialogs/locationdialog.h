#pragma once

#include "catalog/records/geotagtext.h"

#include <QDialog>

class QCheckBox;
class QLineEdit;

// Shows a place before it is written into items, and lets people correct it.
class LocationDialog : public QDialog {
public:
    LocationDialog(const GeotagText &place, const QString &question);

    GeotagText place() const; // its position only when people want that for items without one

private:
    struct Row {
        QString GeotagText::*name;
        QLineEdit *field;
    };

    const ExifPosition m_position;
    QList<Row> m_rows;
    QCheckBox *m_takesPosition;
};
