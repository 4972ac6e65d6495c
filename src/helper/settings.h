#pragma once

#include <QtGlobal>

// What people chose for the helper, as it was when it started. Only stored values: the main program's own
// defaults are not known here.
struct HelperSettings {
    double thumbnailQuality = 0.2; // of 1
    quint32 textLength = 256; // characters of a PDF's text
};
const HelperSettings &helperSettings();
