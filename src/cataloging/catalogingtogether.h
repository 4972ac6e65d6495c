#pragma once

#include "core/base/results.h"

#include <QByteArray>
#include <QString>

// What people chose in the options window of a new catalog.
struct ChosenOptions {
    QByteArray options; // as catalogs keep them; empty: nobody has chosen yet
    bool ejectAfterwards = false;
};

// doCatalog() for several volumes or folders that are cataloged together. All share the same `chosen`, so
// each options window begins with the choices made in the one before.
Result catalogTogether(const QString &path, quint32 targetFolder, ChosenOptions &chosen);
