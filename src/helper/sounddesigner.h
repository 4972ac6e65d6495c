#pragma once

#include "catalog/media/mediainfo.h"

// Sound Designer II files have only raw samples. Sample rate, sample size and channels are in the resource
// fork.
QByteArray pmrThumbGetSoundDesignerData(const QString &path, quint32 parameter, tmMediaInfo *info);
