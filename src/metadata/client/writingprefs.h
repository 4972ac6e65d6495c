#pragma once

#include "core/preferences/pref.h"

// How people's files are written and copied.
namespace Prefs {
inline const Pref<bool> copySidecarFiles{"copySidecarFiles", true};
inline const Pref<bool> exifWriteAllDates{"exifWriteAllDates", false};
// Where photo libraries look for a film's caption.
inline const Pref<bool> writeMOVCaptionForApplePhotos{"writeMOVCaptionForApplePhotos", false};
inline const Pref<bool> writeXMPintoRAW{"writeXMPintoRAW", false};
}
