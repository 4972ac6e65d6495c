#pragma once

// The library's headers use deprecated features of C++.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
#include <exiv2/exiv2.hpp>

#include <QByteArray>

// Opens a photo and reads its metadata, or as much as possible if it is damaged. Null for formats that the
// library doesn't support, and for audio and video files that are named like photos. When opened by path,
// exiftool reads EXIF data that the library can't. `file` must outlive the returned object. Call one of these
// before you use the library in any other way.
Exiv2::Image::AutoPtr openWithExiv(const QString &path);
Exiv2::Image::AutoPtr openWithExiv(const QByteArray &file);
#pragma GCC diagnostic pop
