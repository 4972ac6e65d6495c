#include "metadata/tags/exivlibrary.h"

#include "core/files/fileengine.h"

#include <mutex>

// The library keeps the schemas of XMP in one place for all threads, and asks for this around them.
static void lockSchemas(void *mutex, bool lock)
{
    auto *schemas = static_cast<std::recursive_mutex *>(mutex);
    lock ? schemas->lock() : schemas->unlock();
}

void prepareExivLibrary()
{
    static std::recursive_mutex schemas;
    static std::once_flag once;
    std::call_once(once, [] {
        Exiv2::LogMsg::setLevel(Exiv2::LogMsg::mute);
        Exiv2::enableBMFF(true);
        Exiv2::XmpParser::initialize(lockSchemas, &schemas);
    });
}

// All of RIFF but WebP.
static Exiv2::Image::AutoPtr unlessRiffVideo(Exiv2::Image::AutoPtr photo)
{
    if (photo->mimeType() == "video/riff")
        throw Exiv2::Error(Exiv2::kerNotAnImage, "RIFF");
    return photo;
}

Exiv2::Image::AutoPtr openWithExiv(const QString &path)
{
    prepareExivLibrary();
    return unlessRiffVideo(Exiv2::ImageFactory::open(fileSystemPath(path).toStdString(), false));
}

Exiv2::Image::AutoPtr openWithExiv(const QByteArray &file)
{
    prepareExivLibrary();
    const auto *bytes = reinterpret_cast<const Exiv2::byte *>(file.constData());
    return unlessRiffVideo(Exiv2::ImageFactory::open(bytes, long(file.size())));
}
