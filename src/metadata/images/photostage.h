#pragma once

#include "metadata/images/photoreader.h"

// Tries several ways of reading a photo until one gives a picture. Only Glintwick calls this, because some of
// them crash or hang on damaged files.
int trThumbGetPhotoThumbAndMetaData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

// Makes only a thumbnail; `info` gets the photo's size, depth and resolution.
QByteArray pmrThumbMakePhotoThumbnail(const QString &path, quint32 size, tmMediaInfo *info);

// Camera formats that have their own reader.
bool miLibRAWCanReadFile(const QString &path);
bool miGoProCanReadFile(const QString &path);
int miGetLibRAWPhotoData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
int miGetGoProPhotoData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
