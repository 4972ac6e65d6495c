#pragma once

#include <QList>
#include <QString>

// Drives for discs. In the table of volumes (volumetable.h) an empty one is a row such as
// {"emptyDrive": "/dev/sr0", "model": "DVD Writer"}, which opening its tray takes out.
namespace platform {

struct OpticalDrive {
    QString device;
    QString model;
};

QList<OpticalDrive> emptyOpticalDrives(); // closed, without a disc, and able to open
[[nodiscard]] int openTray(const QString &device); // 0 or errno; takes some seconds
}
