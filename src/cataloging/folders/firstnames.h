#pragma once

#include <QStringList>

// For an alert: a name on each line, but only the first few of many.
QString firstNames(const QStringList &names);
