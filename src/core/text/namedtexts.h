#pragma once

#include <QString>

// A text of a table that has a name, such as "a1" of "GPS"; the key itself when there is none.
QString StringFromTable(const QString &key, const QString &tableName);
