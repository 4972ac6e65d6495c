#pragma once

#include <QString>
#include <functional>

class QWidget;
class QWindow;

// Stores the position of the upper left corner of the window's frame in the preferences "KEY.x" and "KEY.y".
void saveWindowPos(const QWidget *window, const QString &baseKey);
// Leaves the window where it is if nothing is stored, or if there is no longer a screen at that position.
void restoreWindowPos(QWidget *window, const QString &baseKey);

QWidget *widgetOf(const QWindow *window); // null if it is null or has none

// The window with the focus, over which questions and progress should appear. Null if none is open.
QWidget *windowToCover();
void moveOverWindowToCover(QWidget *window);

// Call this just before a window that isn't modal closes. If it has the focus, the one that people used
// before gets it. Without this, the desktop may choose another program that they have visited meanwhile.
void returnToWindowBefore(const QWidget *closing);

// Call this before a dialog opens by itself. If people have gone to another program, the dialog leaves them
// the keys that they type there, and gets the focus when they return. Returns true in that case.
bool leaveKeysToOtherProgram(QWidget *dialog);

// Opens any other window after long work. If people have gone to another program meanwhile, it opens when
// they return.
void openWhenPeopleAreHere(QWidget *window, const std::function<void()> &open);
