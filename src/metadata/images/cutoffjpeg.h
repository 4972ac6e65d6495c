#pragma once

#include <QByteArray>

// True if the JPEG was cut off, so that decoders fill the rest of its picture with gray. Photos that only
// lack the end marker don't count, nor do those followed by other data.
bool isCutOffJpeg(const QByteArray &file);
