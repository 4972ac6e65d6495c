#pragma once

#include <QFocusEvent>

// What the fields of this room share.

// Paints the widget's background and frame as those of a QLineEdit.
void drawFieldPanel(QWidget &field, bool hasFocus);
int fieldHeight(const QWidget &field); // of such a line

// False when a menu, a list of suggestions or another window only borrows the focus.
bool endsEditing(const QFocusEvent &focusOut);
bool isReturnKey(const QKeyEvent &event);
