#pragma once

#include "catalog/records/geotagtext.h"

#include <QDialog>

class QCheckBox;
class QLineEdit;

// Shows a place before it is written to items, so that people can correct it.
class LocationDialog : public QDialog {
public:
    LocationDialog(const GeotagText &place, const QString &question);

    GeotagText place() const; // includes the position only if people want it for items that have none

private:
    struct Row {
        QString GeotagText::*name;
        QLineEdit *field;
    };

    const ExifPosition m_position;
    QList<Row> m_rows;
    QCheckBox *m_takesPosition;
};
