#pragma once

#include <QStringList>

// The first few names of a list for an alert, one on each line.
QString firstNames(const QStringList &names);
