#pragma once

#include "catalog/items/nametemplate.h"

class QLineEdit;
class VXPopupButton;

// Fills the menu of the gear next to a field for name templates, with all groups of variables up to `last`.
// The chosen variable is inserted at the cursor.
void setupVariableMenu(VXPopupButton &popup, NameVariable::Group last, QLineEdit &field);
