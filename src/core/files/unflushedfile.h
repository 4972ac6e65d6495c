#pragma once

#include "core/base/results.h"

class QByteArray;
class QString;

// Saves one of many files that can be made again, such as thumbnails, and replaces an existing one. Unlike
// feSaveFile(), it doesn't wait until the file is on the disk, because that can take longer than making it.
Result saveUnflushed(const QString &path, const QByteArray &content);
