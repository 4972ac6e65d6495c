/*
 * Finds and loads photos for the vision tests, but throws first if the engine can't detect faces
 * or labels.
 */
#pragma once

#include "vision/vision.h"

#include <QImage>
#include <stdexcept>

// Public domain photos from Debian's package python3-skimage.
inline QString photoPath(const QString &name)
{
    return "/usr/lib/python3/dist-packages/skimage/data/" + name;
}

inline QImage photo(const QString &name)
{
    if (!vision().can(VisionEngine::Faces) || !vision().can(VisionEngine::Labels))
        throw std::runtime_error("The models are missing. ./setup fetches them; then run cmake again.");
    // An unreadable file gives a null image.
    return QImage(photoPath(name));
}
