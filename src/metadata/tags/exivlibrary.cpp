#include "metadata/tags/exivlibrary.h"

#include "core/files/fileengine.h"
#include "metadata/tags/exiftool.h"

#include <QFile>
#include <mutex>

// All threads share the library's list of XMP schemas. The library calls this to lock it.
static void lockSchemas(void *mutex, bool lock)
{
    auto *schemas = static_cast<std::recursive_mutex *>(mutex);
    lock ? schemas->lock() : schemas->unlock();
}

// Must be called before any thread uses the library.
static void prepareExivLibrary()
{
    static std::recursive_mutex schemas;
    static std::once_flag once;
    std::call_once(once, [] {
        Exiv2::LogMsg::setLevel(Exiv2::LogMsg::mute);
#if !EXIV2_TEST_VERSION(0, 28, 0)
        Exiv2::enableBMFF(true); // newer versions always read HEIC files
#endif
        Exiv2::XmpParser::initialize(lockSchemas, &schemas);
    });
}

// In HEIC files, the library doesn't find EXIF data that exiftool has added.
static bool isHeifWithExif(const QString &path)
{
    constexpr qint64 longestItemList = 64 << 10;
    QFile photo(path);
    const QByteArray head = photo.open(QFile::ReadOnly) ? photo.read(longestItemList) : QByteArray();
    return head.mid(4, 4) == "ftyp" && head.contains("Exif");
}

// The library also opens videos and WAV files (as videos), but damaged ones crash it.
static ExivImage unlessFilm(Exiv2::Image *opened)
{
    ExivImage photo(opened);
    if (photo->mimeType().starts_with("video/"))
        photo.reset();
    return photo;
}

// In raw files of Panasonic and Leica, the library doesn't recognize the tag with the XMP.
static void readAll(Exiv2::Image &photo)
{
    photo.readMetadata();
    const auto tag = photo.exifData().findKey(Exiv2::ExifKey("Exif.PanasonicRaw.0x02bc"));
    if (tag == photo.exifData().end() || !photo.xmpPacket().empty())
        return;
    std::string packet(size_t(tag->size()), '\0');
    tag->copy(reinterpret_cast<Exiv2::byte *>(packet.data()), Exiv2::littleEndian);
    photo.setXmpPacket(packet);
}

// Canon's first raw photos (.crw) have the time on the camera's clock as the number of seconds since 1970.
// The library takes it for a Unix time and converts it to the time zone of this computer.
static void takeCameraClock(Exiv2::Image &photo, const QString &path)
{
    if (photo.imageType() != Exiv2::ImageType::crw)
        return;
    const QByteArray date = ExifTool::singleton().value(path, "DateTimeOriginal");
    if (!date.isEmpty())
        photo.exifData()["Exif.Photo.DateTimeOriginal"] = date.toStdString();
}

ExivImage openWithExiv(const QString &path)
{
    prepareExivLibrary();
    ExivImage photo;
    bool isRejected = true; // the library rejects a HEIC file if its color profile has an odd length
    try {
        photo = unlessFilm(Exiv2::ImageFactory::open(fileSystemPath(path).toStdString(), false).release());
        if (photo) {
            readAll(*photo);
            takeCameraClock(*photo, path);
        }
        isRejected = false;
    } catch (...) {
    }
    if (!photo || !photo->exifData().empty() || !(isRejected || isHeifWithExif(path)))
        return photo;
    const QByteArray exif = ExifTool::singleton().value(path, "EXIF");
    try {
        Exiv2::ExifParser::decode(
            photo->exifData(), reinterpret_cast<const Exiv2::byte *>(exif.constData()), quint32(exif.size()));
    } catch (...) {
    }
    return photo;
}

ExivImage openWithExiv(const QByteArray &file)
{
    prepareExivLibrary();
    ExivImage photo;
    try {
        const auto *bytes = reinterpret_cast<const Exiv2::byte *>(file.constData());
        photo = unlessFilm(Exiv2::ImageFactory::open(bytes, size_t(file.size())).release());
        if (photo)
            readAll(*photo);
    } catch (...) {
    }
    return photo;
}
