#pragma once

#include "core/preferences/pref.h"

class QComboBox;

// All values that an AnnotationSelector can name, and first none. It shows the one in the preference, stores
// what people choose, and follows the names of the database's annotation fields.
QComboBox *annotationMenu(const Pref<QString> &preference);
