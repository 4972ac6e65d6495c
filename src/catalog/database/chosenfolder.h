#pragma once

#include <QObject>

// Tells people, a moment later, what they can't do in a database folder that they have just chosen.
void checkChosenFolder(QObject *context, const QString &folder);
