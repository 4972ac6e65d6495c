#pragma once

#include <QString>

class QWidget;

// Where the upper left corner of a window's frame was, in the preferences "KEY.x" and "KEY.y".
void saveWindowPos(const QWidget *window, const QString &baseKey);
// The window stays where it is when nothing is stored, or when no screen is at that place any more.
void restoreWindowPos(QWidget *window, const QString &baseKey);

// The window that people work in, over which questions and progress belong. Null when none is open.
QWidget *windowToCover();
void moveOverWindowToCover(QWidget *window);
