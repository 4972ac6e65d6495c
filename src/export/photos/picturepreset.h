#pragma once

#include "core/base/results.h"

#include <QByteArray>

// Puts the values of an XMP preset, which is given as its text, into an encoded picture. After an error the
// picture is as it was. Any thread.
Result addPresetToPicture(QByteArray &picture, const QString &extension, const QString &preset);
