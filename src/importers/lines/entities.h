#pragma once

#include <QString>

// The text that a value of an XML file stands for, where the file is read line by line: "R&amp;D &#x2713;".
// What is no entity stays as it is.
QString withoutEntities(const QString &value);
