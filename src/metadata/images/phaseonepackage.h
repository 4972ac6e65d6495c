#pragma once

#include "metadata/client/helperprotocol.h"

// Reads a ZIP archive with a camera's raw file and its settings. Returns 0 even if the raw file is missing,
// and -2 if the manifest is missing.
int miSimpleReadPhaseOneEIPFileInfo(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
