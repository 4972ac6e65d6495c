#pragma once

#include "core/preferences/pref.h"

class QComboBox;

// A menu of "none" and all values that an AnnotationSelector can name. It shows the value in the preference,
// stores what people choose, and updates when the names of the database's annotation fields change.
QComboBox *annotationMenu(const Pref<QString> &preference);
