#pragma once

#include <QString>

// For texts and positions that come from outside.

// One word for a shell, in a command line that people get to see. The program itself never runs one.
QString filenameForShell(const QString &path);
// Null unless all of the range lies inside the text.
QString safeSubstringWithRange(const QString &s, qsizetype start, qsizetype length);
