#pragma once

#include <QFocusEvent>

// What the fields in this folder share.

// Paints the widget's background and frame like a QLineEdit's.
void drawFieldPanel(QWidget &field, bool hasFocus);
int fieldHeight(const QWidget &field); // the height of a QLineEdit

// Returns false if the focus only goes to a menu or another window for a moment.
bool endsEditing(const QFocusEvent &focusOut);
bool isReturnKey(const QKeyEvent &event);
bool isArrowKey(const QKeyEvent &event);

// Gives the focus to whatever takes it when people click this widget. Qt does that only for clicks that come
// directly from the mouse.
void focusAsIfClicked(QWidget *widget);
