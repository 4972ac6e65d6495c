#pragma once

#include <QFont>
#include <QSizeF>

// The largest whole size in pixels at which the text fits the box; 0 when it never does. Needs a
// QGuiApplication.
int bestFontSizeForRect(const QString &s, const QSizeF &box, QFont font);
