#pragma once

#include "core/base/results.h"

#include <QByteArray>
#include <QString>

// What people chose in the options window for a new catalog.
struct ChosenOptions {
    QByteArray options; // in the format that catalogs store; empty: no choice yet
    bool ejectAfterwards = false;
};

// doCatalog() for one of several volumes or folders that are cataloged together. Pass the same `chosen` for
// all of them, so that each options window starts with the choices from the previous one.
Result catalogTogether(const QString &path, quint32 targetFolder, ChosenOptions &chosen);
