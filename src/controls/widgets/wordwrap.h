#pragma once

#include <QTextOption>

// Whether a text has a word so long that it must break anywhere. In such a word Qt looks for the next blank
// again for each line, which would hold the window.
bool hasEndlessWord(const QString &text);
// Where the lines of a field that shows this text may break.
QTextOption::WrapMode wrapModeFor(const QString &text);
