#pragma once

#include "metadata/client/helperprotocol.h"

// Always returns 0. A file that cannot be converted just has no thumbnail.
int pmrThumbMakeEPSThumbnail(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

// Empty if Ghostscript is missing, fails or takes too long.
QByteArray epsToPdf(const QString &path);
