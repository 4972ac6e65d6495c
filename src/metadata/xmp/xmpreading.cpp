#include "metadata/xmp/xmpreading.h"

#include "catalog/media/filekinds.h"
#include "catalog/records/exifvalues.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/text/strings.h"
#include "metadata/client/metadataprefs.h"
#include "metadata/xmp/xmpfile.h"
#include "metadata/xmp/xmppacket.h"
#include "metadata/xmp/xmpsidecar.h"
#include "metadata/xmp/xmpvalues.h"

using namespace XmpSchema;

namespace {
int logged(int error, const QString &place)
{
    TavLog("Caught XMP_Error in " + place + QString(" %1 : ").arg(error) + xmpErrorText(error));
    return Result::Failed;
}

int logged(int error, const char *function, const QString &path)
{
    return logged(error, function + (" for file " + path + "  "));
}

bool isPdf(const QString &path)
{
    return path.endsWith(".pdf") || path.endsWith(".PDF");
}

enum class Packet { First, Last };

int xmpReadWithScanner(const QString &path, Packet wanted, XmpMeta &meta)
{
    int result = Result::Missing;
    scanForXmpPackets(path, [&](QByteArrayView packet) {
        XmpMeta next;
        if (const int error = next.parse(packet)) {
            logged(error, "xmpReadWithScanner", path);
            result = result == 0 ? 0 : int(Result::Failed);
        } else {
            meta = std::move(next);
            result = Result::Ok;
        }
        return result != 0 || wanted == Packet::Last;
    });
    return result;
}

int readEmbedded(const QString &path, XmpMeta &meta, QByteArray *packet)
{
    if (isPdf(path) && Prefs::scanEntirePDFForXMP.get() == 1) {
        // Those before it are of its pictures, and of earlier versions.
        const int result = xmpReadWithScanner(path, Packet::Last, meta);
        if (result != Result::Missing)
            return result;
    }
    // The toolkit finds none in these, whose first one is the document's.
    if (path.endsWith(".inx", Qt::CaseInsensitive))
        return xmpReadWithScanner(path, Packet::First, meta);
    const int error = XmpFile(path).read(&meta, packet);
    return error > 0 ? logged(error, "xmpProcessFile", path) : error;
}

// Finds the one source of XMP that counts for this file, with the packet if that is the file itself.
int findXmp(const QString &path, EmbeddedXmp embedded, XmpMeta &meta, XmpSource *source, QString *approval,
    QByteArray *packet)
{
    const FoundSidecar sidecar = findSidecar(path);
    int withoutOwn = Result::Missing;
    if (!sidecar.packet.isEmpty()) {
        if (const int error = meta.parse(sidecar.packet)) {
            withoutOwn = logged(error, "xmpProcessFile", sidecar.path); // then the file's own XMP counts
        } else if (xmpSidecarBelongs(path, meta)) {
            *source = XmpSource::Sidecar;
            *approval = sidecar.approval;
            return Result::Ok;
        } else {
            meta = XmpMeta();
            embedded = EmbeddedXmp::Read;
        }
    }
    const int result =
        embedded == EmbeddedXmp::Read ? readEmbedded(path, meta, packet) : int(Result::Missing);
    return result == Result::Missing ? withoutOwn : result;
}

// The toolkit leaves out what a camera says in XMP alone, as some exports have it.
void completeFromPacket(const QByteArray &packet, exifDataRecord &exif)
{
    const bool isComplete = !exif.exifStrings[ExifText::CameraMake].isEmpty() && exif.exifExposureTime
        && exif.exifFNumber && exif.exifFocalLength && exif.exifISOSpeedRating && exifHasCaptureDate(exif);
    const bool hasValues = packet.contains(XmpSchema::exif) || packet.contains(XmpSchema::tiff);
    if (XmpMeta own; !isComplete && hasValues && own.parse(packet) == 0)
        xmpReadExif(own, exif);
}

void readPages(const XmpMeta &meta, xmpExtrasRecord &pages)
{
    const auto pixels = [&](const char *side) {
        const QString unit = meta.property(xmpTPg, "MaxPageSize/stDim:unit").value_or(QString());
        const QString length = meta.property(xmpTPg, side).value_or(QString());
        return xmpConvertUnitToPixel(PMRStringGetDoubleValue(length), unit);
    };
    pages.width = pixels("MaxPageSize/stDim:w");
    pages.height = pixels("MaxPageSize/stDim:h");
    const QString count = meta.property(xmpTPg, "NPages").value_or(QString());
    pages.pages = quint32(qMax(1, PMRStringGetIntValue(count)));
}

QByteArray readThumbnail(const XmpMeta &meta)
{
    for (const QByteArray place : {"Thumbnails[1]", "PageInfo[1]"}) {
        const std::optional<QString> image = meta.property(xmp, place + "/xmpGImg:image");
        if (image && meta.has(xmp, place + "/xmpGImg:format"))
            return QByteArray::fromBase64(image->toLatin1());
    }
    return {};
}

// A document's packet may stand in its first bytes, where the toolkit does not look.
int readPdfBeginning(const QString &path, const XmpTargets &targets)
{
    QByteArray packet;
    const int result = findPdfPacket(path, &packet);
    XmpMeta meta;
    if (result == 0 && !packet.isEmpty() && meta.parse(packet) == 0)
        xmpProcessRecord(meta, targets);
    return result;
}
}

void xmpProcessRecord(const XmpMeta &meta, const XmpTargets &targets, XmpSource source)
{
    if (targets.iptc)
        xmpReadIptc(meta, source, *targets.iptc);
    if (targets.details)
        xmpReadDetails(meta, *targets.details);
    if (targets.exif)
        xmpReadExif(meta, *targets.exif);
    if (targets.pages)
        readPages(meta, *targets.pages);
    if (targets.content) {
        const QString content = xmpContentText(meta);
        if (!content.isEmpty())
            *targets.content = content;
    }
    if (targets.thumbnail) {
        const QByteArray thumbnail = readThumbnail(meta);
        if (!thumbnail.isEmpty())
            *targets.thumbnail = thumbnail;
    }
}

int catalogAddXMPDataFromPath(const QString &path, const XmpTargets &targets, EmbeddedXmp embedded)
{
    if (path.isEmpty())
        return Result::Missing;
    if (!XmpMeta::initialize())
        return Result::Failed;
    XmpMeta meta;
    XmpSource source = fteIsPhotoSuffix(path) ? XmpSource::Photo : XmpSource::Packet;
    QString approval;
    QByteArray packet;
    int result = findXmp(path, embedded, meta, &source, &approval, &packet);
    if (result != 0)
        return result;
    xmpProcessRecord(meta, targets, source);
    if (targets.exif)
        completeFromPacket(packet, *targets.exif);
    if (isPdf(path) && targets.iptc && targets.iptc->encode().isEmpty())
        result = readPdfBeginning(path, targets);
    if (targets.iptc && !approval.isEmpty())
        targets.iptc->label = approval;
    return result;
}

int getProcessXMPDataFromMemory(QByteArrayView packet, const XmpTargets &targets)
{
    XmpMeta meta;
    if (const int error = meta.parse(packet))
        return logged(error, "getProcessXMPDataFromMemory");
    xmpProcessRecord(meta, targets);
    return Result::Ok;
}
