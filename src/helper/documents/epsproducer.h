#pragma once

#include "metadata/client/helperprotocol.h"

// Always 0: a file that cannot be converted has no thumbnail.
int pmrThumbMakeEPSThumbnail(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

// Empty when Ghostscript is missing, fails or takes too long.
QByteArray epsToPdf(const QString &path);
