#pragma once

// Some versions of the library use deprecated features of C++ in their headers.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
#include <exiv2/exiv2.hpp>
#pragma GCC diagnostic pop

#include <QByteArray>
#include <memory>

using ExivImage = std::unique_ptr<Exiv2::Image>;

// Opens a photo and reads its metadata, or as much as possible if it is damaged. Null for formats that the
// library doesn't support, and for audio and video files that are named like photos. When opened by path,
// exiftool reads EXIF data that the library can't. `file` must outlive the returned object. Call one of these
// before you use the library in any other way.
ExivImage openWithExiv(const QString &path);
ExivImage openWithExiv(const QByteArray &file);

// Version 0.28 of the library renamed what these use.
#if EXIV2_TEST_VERSION(0, 28, 0)
inline qint64 integerIn(const Exiv2::Value &value, size_t index = 0)
{
    return value.toInt64(index);
}
inline QByteArray bytesIn(const Exiv2::DataBuf &data)
{
    return QByteArray(reinterpret_cast<const char *>(data.c_data()), qsizetype(data.size()));
}
#else
inline qint64 integerIn(const Exiv2::Value &value, long index = 0)
{
    return value.toLong(index);
}
inline QByteArray bytesIn(const Exiv2::DataBuf &data)
{
    return QByteArray(reinterpret_cast<const char *>(data.pData_), data.size_);
}
inline QByteArray bytesIn(const Exiv2::DataBuf *data)
{
    return bytesIn(*data);
}
#endif
