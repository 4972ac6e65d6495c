#pragma once

#include "catalog/items/itemref.h"

#include <QDialog>

class QComboBox;
class QLabel;
class QPushButton;
class QSpinBox;

// Corrects the capture dates of photos taken while the camera's clock was wrong, by adding the same time to
// all of them. Skips photos without a date.
class VXEXIFAdjustDates : public QDialog {
public:
    static void showEXIFAdjustDateWindowForFiles(const ItemList &items);

private:
    explicit VXEXIFAdjustDates(const ItemList &items);
    QLayout *shiftLine();
    qint64 seconds() const;
    void showExample();

    ItemRef m_example; // the first item that has a date
    QComboBox *m_direction;
    QList<QSpinBox *> m_parts; // days, hours, minutes and seconds
    QLabel *m_before, *m_after;
    QPushButton *m_accept = nullptr;
};
