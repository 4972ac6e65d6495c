#pragma once

#include <QList>
#include <QString>

// Drives for discs. In the table of volumes (volumetable.h), a row such as {"emptyDrive": "/dev/sr0",
// "model": "DVD Writer"} is an empty drive. Opening its tray removes the row.
namespace platform {

struct OpticalDrive {
    QString device;
    QString model;
};

QList<OpticalDrive> emptyOpticalDrives(); // closed drives without a disc that can be opened
[[nodiscard]] int openTray(const QString &device); // returns 0 or errno; takes some seconds
}
