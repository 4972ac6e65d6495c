#pragma once

#include "metadata/client/helperprotocol.h"

// Reads the two property lists in the bundle of an EyeTV recording, which describe the TV program and the
// video.
cgSimpleResult recordingRecords(const QString &bundle);
