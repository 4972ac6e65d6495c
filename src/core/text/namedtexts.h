#pragma once

#include <QString>

// A text whose table has a name, such as "a1" in "GPS". Returns the key itself if there is no such text.
QString StringFromTable(const QString &key, const QString &tableName);
