#pragma once

#include "core/base/results.h"

#include <QByteArray>

// Adds the values of an XMP preset to an encoded picture. `preset` is the XML of the preset. If this fails,
// the picture stays unchanged. Can be used on any thread.
Result addPresetToPicture(QByteArray &picture, const QString &extension, const QString &preset);
