#include "metadata/writing/xmpplace.h"

#include "catalog/media/filekinds.h"
#include "catalog/records/catalogprefs.h"
#include "core/files/fileengine.h"
#include "metadata/client/metadataprefs.h"
#include "metadata/client/movieprefs.h"
#include "metadata/client/writingprefs.h"
#include "metadata/tags/contentname.h"
#include "metadata/tags/exiftool.h"
#include "metadata/writing/toolfile.h"
#include "metadata/xmp/xmpsidecar.h"

#include <QFile>
#include <QFileInfo>

namespace {
bool hasOneOf(const QString &path, std::initializer_list<const char *> suffixes)
{
    return std::ranges::any_of(suffixes,
        [&](const char *suffix) { return path.endsWith(QLatin1String(suffix), Qt::CaseInsensitive); });
}

bool isWav(const QString &path)
{
    return hasOneOf(path, {".wav", ".wave", ".bwf"});
}

// Readers always use XMP in a video's user data, but XMP elsewhere in the file only if the settings allow it.
bool hasXmpAmongValues(const QString &path)
{
    return ExifTool::singleton().ask({"-j", "-G5", "-XMP"}, path).output.contains("UserData");
}

// AVI files over one gigabyte consist of several parts. Their index, which a list in the header mentions, has
// positions from the start of the file, so nothing can be inserted in between.
bool isOpenDml(const QString &path)
{
    constexpr qint64 longestHead = 1 << 20;
    constexpr qsizetype toName = 8; // distance from "LIST" to the list's name
    QFile film(path);
    const QByteArray head = film.open(QFile::ReadOnly) ? film.read(longestHead) : QByteArray();
    const qsizetype name = head.indexOf("odml");
    return name >= toName && head.mid(name - toName, 4) == "LIST";
}

// Whether readers look for XMP inside such a file, and people allow us to write there.
bool mayWriteInside(const QString &path)
{
    if (hasOneOf(path, {".avi"}) && isOpenDml(path))
        return false;
    if (isQuickTimeFile(path) || hasOneOf(path, {".avi"}))
        return Prefs::internalMovieXMP.get() == 1;
    if (hasOneOf(path,
            {".jpg", ".jpeg", ".jpe", ".jfif", ".jps", ".mpo", ".tif", ".tiff", ".png", ".psd", ".webp",
                ".heic", ".heif", ".hif", ".avif"}))
        return true;
    return miIsRAWSuffix(path) && !hasOneOf(path, {".hdr", ".exr"}) && Prefs::writeXMPintoRAW.get();
}

// IMG_1.CR2 and IMG_1.JPG would both use IMG_1.xmp, unless the sidecar says which file it belongs to.
QString newSidecarPath(const QString &path)
{
    const QString plain = sidecarFilePath(path);
    const bool isFree = !plain.isNull() && !feFileExists(plain) && !feFileExists(sidecarFilePathUPPER(path));
    return isFree && Prefs::sidecarOwnersCount.get() == 1 ? plain : sidecarFilePathAppend(path);
}
}

bool isQuickTimeFile(const QString &path)
{
    return hasOneOf(path, {".mov", ".mp4", ".m4v"});
}

XmpPlace findXmpPlace(const QString &path, const ToolFile &file, XmpInside inside)
{
    if (isWav(path))
        return {XmpPlace::InsideRiff};
    for (const FoundSidecar &sidecar : findSidecars(path)) {
        if (!xmpSidecarBelongs(path, sidecar))
            continue;
        // Other files keep the values that they share with this one.
        if (Prefs::sidecarOwnersCount.get() == 1 && isUsedByAnother(sidecar.path, path))
            return {XmpPlace::NewSidecar, sidecarFilePathAppend(path), sidecar.packet};
        return {sidecar.isPhocus ? XmpPlace::PhocusSidecar : XmpPlace::Sidecar, sidecar.path, sidecar.packet};
    }
    if (hasSidecarElsewhere(path))
        return {XmpPlace::SidecarElsewhere};
    if (isQuickTimeFile(path) && file.hasXmp && !Prefs::alwaysWriteSidecarXMP.get()
        && hasXmpAmongValues(path))
        return {XmpPlace::InsideByExifTool};
    if (inside != XmpInside::Never && !Prefs::alwaysWriteSidecarXMP.get() && mayWriteInside(file.name))
        return {hasOneOf(path, {".avi"}) ? XmpPlace::InsideRiff : XmpPlace::InsideByExifTool};
    return {XmpPlace::NewSidecar, newSidecarPath(path)};
}

QList<XmpPlace> placesBehindSidecar(const QString &path)
{
    QList<XmpPlace> places;
    for (const FoundSidecar &sidecar : findSidecars(path)) {
        if (xmpSidecarBelongs(path, sidecar))
            places << XmpPlace{
                sidecar.isPhocus ? XmpPlace::PhocusSidecar : XmpPlace::Sidecar, sidecar.path, sidecar.packet};
    }
    if (places.isEmpty())
        return places;
    places.removeFirst();
    if (Prefs::sidecarOwnersCount.get() == 1)
        places.removeIf([&](const XmpPlace &place) { return isUsedByAnother(place.sidecar, path); });
    const QString name = nameByContent(path);
    if (fteIsPhotoSuffix(name) && !miIsRAWSuffix(path) && !Prefs::alwaysWriteSidecarXMP.get()
        && mayWriteInside(name))
        places << XmpPlace{XmpPlace::InsideByExifTool};
    return places;
}

bool canWriteXmpBeside(const QString &path)
{
    if (!feFileExists(path) || !XmpMeta::initialize())
        return false;
    const XmpPlace place = findXmpPlace(path, {.name = path}, XmpInside::WherePeopleWant);
    const QString written = place.kind == XmpPlace::NewSidecar ? QFileInfo(path).path() : place.sidecar;
    return !written.isNull() && feCanWrite(written);
}
