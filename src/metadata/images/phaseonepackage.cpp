/*
 * Reads an EIP package, a zip archive whose manifest names the raw photo inside. The photo is
 * unpacked into memory, and ImageSource opens it with that name as a hint, to fill the result with
 * its thumbnail and metadata.
 */
#include "metadata/images/phaseonepackage.h"

#include "core/base/log.h"
#include "core/base/results.h"
#include "core/formats/xmlscanning.h"
#include "core/formats/zipfile.h"
#include "metadata/images/photoreader.h"

int miSimpleReadPhaseOneEIPFileInfo(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    constexpr quint64 largestPhoto = quint64(1) << 30, largestManifest = 1 << 20;
    const std::unique_ptr<zipFile> package = zipFile::open(path);
    const auto manifest = package ? package->read("manifest.xml", largestManifest) : std::nullopt;
    if (!manifest) {
        TavDebugLog("EIP Reader: No 'manifest.xml' in " + path);
        return Result::NoManifest;
    }
    const QString name = PMRStringSimpleXMLParserFindData(QString::fromUtf8(*manifest), "RawPath");
    const std::optional<QByteArray> photo = package->read(name, largestPhoto);
    const std::unique_ptr<ImageSource> source = photo ? ImageSource::open(*photo, name) : nullptr;
    // A photo that cannot be read isn't an error here: the result still gets its media type, and 0
    // is returned.
    if (source)
        miCGImageReadThumbnailAndMetadata(*source, path, param, result);
    result->mediaInfo.tmmiType = MediaType::CameraRaw;
    return 0;
}
