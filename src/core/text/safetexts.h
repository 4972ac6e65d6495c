#pragma once

#include <QString>

// For texts and positions that come from outside.

// One word for a shell, in a command line that people get to see. The program itself never runs one.
QString filenameForShell(const QString &path);
// How a name, a path, or a sentence with one is shown. Characters that turn the direction of text stand as
// "[U+202E]": with them, a launcher can pass for a photo ("Holiday" + U+202E + "gpj.desktop").
QString shownName(const QString &name);
QString nameAsTyped(const QString &shown); // the name that people were shown, and may have changed
// Null unless all of the range lies inside the text.
QString safeSubstringWithRange(const QString &s, qsizetype start, qsizetype length);
