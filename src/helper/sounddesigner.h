#pragma once

#include "catalog/media/mediainfo.h"

// Sound Designer II files are bare samples; rate, width and channels lie in the resource fork.
QByteArray pmrThumbGetSoundDesignerData(const QString &path, quint32 parameter, tmMediaInfo *info);
