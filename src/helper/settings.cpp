/*
 * Reads the stored preferences on the first call and keeps them until the process ends, so later
 * changes have no effect on it.
 */
#include "helper/settings.h"

#include "core/preferences.h"

static HelperSettings storedSettings()
{
    constexpr qint32 usualQuality = 20, usualLength = 256;
    const VXPrefsManager &preferences = VXPrefsManager::singleton();
    HelperSettings settings;
    // Stored as a percentage: 20 becomes 0.2.
    settings.thumbnailQuality = preferences.prefGetNumber("ThumbnailQuality", usualQuality, 1, 100) / 100.0;
    const auto length = quint32(preferences.prefGetNumber("numBytesForTextFiles", usualLength));
    // A stored 0 counts as not set.
    settings.textLength = length ? length : usualLength;
    return settings;
}

const HelperSettings &helperSettings()
{
    static const HelperSettings settings = storedSettings();
    return settings;
}
