#pragma once

#include "catalog/items/nametemplate.h"

class QLineEdit;
class VXPopupButton;

// The groups of variables up to this one, in the menu of a gear beside the field of a name template. What people
// choose goes to where they are writing.
void setupVariableMenu(VXPopupButton &popup, NameVariable::Group last, QLineEdit &field);
