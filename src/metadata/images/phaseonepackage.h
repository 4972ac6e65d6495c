#pragma once

#include "metadata/client/helperprotocol.h"

// A ZIP archive that holds a camera file and its settings. 0, also when the camera file is missing; -2
// without a manifest.
int miSimpleReadPhaseOneEIPFileInfo(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
