#pragma once

#include <QString>

// For texts and positions from outside.

// Quotes a path for a shell. Only for commands that people can see and copy: the program itself never uses a
// shell.
QString filenameForShell(const QString &path);
// Makes names and paths safe to show, also within a sentence. Characters that change the direction of text
// become "[U+202E]". Otherwise, a launcher could look like a photo ("Holiday" + U+202E + "gpj.desktop").
QString shownName(const QString &name);
QString nameAsTyped(const QString &shown); // reverses shownName() after people have edited the name
// Null unless the whole range is inside the text.
QString safeSubstringWithRange(const QString &s, qsizetype start, qsizetype length);
