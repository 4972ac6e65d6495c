#pragma once

#include "catalog/items/itemref.h"

#include <QDialog>

class QComboBox;
class QLabel;
class QPushButton;
class QSpinBox;

// Mends the capture dates of photos whose camera had a wrong clock: all move by the same time. Photos without
// a date are passed over.
class VXEXIFAdjustDates : public QDialog {
public:
    static void showEXIFAdjustDateWindowForFiles(const ItemList &items);

private:
    explicit VXEXIFAdjustDates(const ItemList &items);
    QLayout *shiftLine();
    qint64 seconds() const;
    void showExample();

    ItemRef m_example; // the first that has a date
    QComboBox *m_direction;
    QList<QSpinBox *> m_parts; // days, hours, minutes, seconds
    QLabel *m_before, *m_after;
    QPushButton *m_accept = nullptr;
};
