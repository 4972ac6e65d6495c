#pragma once

#include <QString>

// Decodes the entities in a value such as "R&amp;D &#x2713;", for XML files that are read line by line.
// Anything that isn't an entity stays as it is.
QString withoutEntities(const QString &value);
