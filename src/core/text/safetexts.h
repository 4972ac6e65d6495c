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

// Arabic and Hebrew names swap places if only a slash, a quotation mark or a number is between them. An
// invisible mark after each of the separators keeps them in order. Remove the marks from text that people
// copy.
QString withOrderMarks(QString text, QStringView separators);
QString withoutOrderMarks(QString text, QStringView separators);
// shownName() and these marks for a whole sentence, or for a path in a line of its own.
QString shownSentence(const QString &sentence);
QString copiedSentence(const QString &shown); // without the marks

// Null unless the whole range is inside the text.
QString safeSubstringWithRange(const QString &s, qsizetype start, qsizetype length);
