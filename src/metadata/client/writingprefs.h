#pragma once

#include "core/preferences/pref.h"

// How the program writes and copies people's files.
namespace Prefs {
inline const Pref<bool> copySidecarFiles{"copySidecarFiles", true};
inline const Pref<bool> exifWriteAllDates{"exifWriteAllDates", false};
// Also write the caption where Apple's photo libraries look for it.
inline const Pref<bool> writeMOVCaptionForApplePhotos{"writeMOVCaptionForApplePhotos", false};
inline const Pref<bool> writeXMPintoRAW{"writeXMPintoRAW", false};
}
