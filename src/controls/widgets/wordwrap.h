#pragma once

#include <QTextOption>

// Whether a text contains a word so long that lines must break anywhere. Otherwise Qt searches such a word
// for the next space again for every line, which would freeze the window.
bool hasEndlessWord(const QString &text);
// Where lines may break in a field that shows this text.
QTextOption::WrapMode wrapModeFor(const QString &text);
