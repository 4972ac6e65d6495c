#pragma once

// The library's headers use what the language has left behind.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
#include <exiv2/exiv2.hpp>

#include <QByteArray>

// A photo with its metadata, or what could be read when it is damaged; null for formats that the library
// doesn't know, and for songs and films that are called photos. By a path, exiftool reads the EXIF that the
// library can't. Bytes must outlive their photo. One of these calls comes before any other use of the
// library.
Exiv2::Image::AutoPtr openWithExiv(const QString &path);
Exiv2::Image::AutoPtr openWithExiv(const QByteArray &file);
#pragma GCC diagnostic pop
