#pragma once

#include <QFont>
#include <QSizeF>

// The largest font size, in whole pixels, at which the text fits into the box. 0 if it doesn't fit at any
// size. Needs a QGuiApplication.
int bestFontSizeForRect(const QString &s, const QSizeF &box, QFont font);
