#pragma once

#include <QImage>

// Photos of the public domain that Debian's python3-skimage has.
inline QString photoPath(const QString &name)
{
    return "/usr/lib/python3/dist-packages/skimage/data/" + name;
}

inline QImage photo(const QString &name)
{
    return QImage(photoPath(name));
}
