#pragma once

// The library's headers use what the language has left behind.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
#include <exiv2/exiv2.hpp>
#pragma GCC diagnostic pop

#include <QByteArray>

void prepareExivLibrary(); // before anything else of it, on any thread

// A photo as the library opens it. Throws its errors, also for a song or film that is called a photo: damage
// in these crashes it.
Exiv2::Image::AutoPtr openWithExiv(const QString &path);
Exiv2::Image::AutoPtr openWithExiv(const QByteArray &file); // which must outlive it
