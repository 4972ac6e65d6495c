#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<bool> importIgnoresInvisibles{"ImporterIgnoreInvisibleItemsCheckbox", false};
}
