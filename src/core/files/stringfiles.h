#pragma once

#include "core/base/results.h"

#include <QString>

// For whole texts. New code that must know why reading failed uses feLoadFile() (core/files/fileengine.h).
QString PMRStringReadFromFile(const QString &path);
Result PMRStringWriteToFile(const QString &s, const QString &path);
