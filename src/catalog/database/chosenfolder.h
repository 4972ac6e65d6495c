#pragma once

#include <QObject>

// Warns people about the limits of a database folder they have just chosen. The message appears a moment
// later.
void checkChosenFolder(QObject *context, const QString &folder);
