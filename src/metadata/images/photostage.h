#pragma once

#include "metadata/images/photoreader.h"

// Each photo goes through several ways of reading it until one gives a picture. Only Glintwick does this:
// some ways crash or hang on damaged files.
int trThumbGetPhotoThumbAndMetaData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

// Just a picture, with its size, depth and resolution.
QByteArray pmrThumbMakePhotoThumbnail(const QString &path, quint32 size, tmMediaInfo *info);

// Formats that cameras write and that have a reader of their own.
bool miLibRAWCanReadFile(const QString &path);
bool miGoProCanReadFile(const QString &path);
int miGetLibRAWPhotoData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
int miGetGoProPhotoData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
