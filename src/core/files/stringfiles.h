#pragma once

#include "core/base/results.h"

#include <QString>

// These read and write a whole text. In new code that must know why reading failed, use feLoadFile()
// (core/files/fileengine.h).
QString PMRStringReadFromFile(const QString &path);
Result PMRStringWriteToFile(const QString &s, const QString &path);
