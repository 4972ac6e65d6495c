/*
 * Collects the metadata of a file from its sidecars and from the XMP inside it, and writes it to
 * the records that the caller names in XmpTargets. findXmp() gathers the sources as layers in
 * order of priority. catalogAddXMPDataFromPath() applies them in two directions: camera values
 * forward, because they only fill gaps, and the other values backward, so that the most important
 * source is written last. xmpProcessRecord() handles one parsed packet, and also serves packets
 * from memory and from the beginning of a PDF.
 */
#include "metadata/xmp/xmpreading.h"

#include "catalog/media/filekinds.h"
#include "catalog/records/exifvalues.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/text/strings.h"
#include "metadata/client/metadataprefs.h"
#include "metadata/xmp/xmpfile.h"
#include "metadata/xmp/xmppacket.h"
#include "metadata/xmp/xmpsidecar.h"
#include "metadata/xmp/xmpvalues.h"

#include <ranges>

using namespace XmpSchema;

namespace {
// Returns the result for the caller, so that an error can be logged and returned in one
// expression.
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
    return path.endsWith(".pdf", Qt::CaseInsensitive);
}

enum class Packet { First, Last };

int xmpReadWithScanner(const QString &path, Packet wanted, XmpMeta &meta)
{
    int result = Result::Missing;
    // With First, the scan goes on until a packet can be parsed. With Last, it goes through the
    // whole file, and each readable packet replaces the previous one.
    scanForXmpPackets(path, [&](QByteArrayView packet) {
        XmpMeta next;
        if (const int error = next.parse(packet)) {
            logged(error, "xmpReadWithScanner", path);
            // A damaged packet doesn't undo an earlier success.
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
        // Earlier packets belong to embedded pictures and older versions.
        const int result = xmpReadWithScanner(path, Packet::Last, meta);
        // If there were only damaged packets, their error is final. The toolkit gets its turn only
        // if the scan has found no packet.
        if (result != Result::Missing)
            return result;
    }
    // The toolkit finds no XMP in .inx files. The first packet is the document's.
    if (path.endsWith(".inx", Qt::CaseInsensitive))
        return xmpReadWithScanner(path, Packet::First, meta);
    const int error = XmpFile(path).read(&meta, packet);
    // Numbers above 0 are errors of the toolkit and are logged. Other results are passed on
    // unchanged.
    return error > 0 ? logged(error, "xmpProcessFile", path) : error;
}

struct XmpLayer {
    XmpMeta meta;
    XmpSource source = XmpSource::Sidecar;
};

// Sources of XMP. Earlier ones have priority over later ones.
struct XmpLayers {
    std::vector<XmpLayer> layers;
    QString approval;
    QByteArray packet = {}; // from the file itself
    int error = Result::Missing; // the error if no XMP was found
};

XmpLayers findXmp(const QString &path, EmbeddedXmp embedded)
{
    XmpLayers found;
    for (const FoundSidecar &sidecar : findSidecars(path)) {
        XmpMeta meta;
        if (const int error = meta.parse(sidecar.packet)) {
            // This matters only if no source can be used in the end. The remaining sidecars are
            // still tried.
            found.error = logged(error, "xmpProcessFile", sidecar.path);
        } else if (xmpSidecarBelongs(path, sidecar.path, meta)) {
            // Only the first usable sidecar counts, because it has the highest priority.
            if (found.layers.empty())
                found.approval = sidecar.approval;
            found.layers.push_back({std::move(meta)});
        } else if (found.layers.empty()) {
            // This sidecar belongs to another file and cannot replace the XMP in this one, so read
            // that even if the caller didn't ask for it.
            embedded = EmbeddedXmp::Read;
        }
    }
    XmpMeta own;
    const int error =
        embedded == EmbeddedXmp::Read ? readEmbedded(path, own, &found.packet) : int(Result::Missing);
    // Result::Missing isn't stored, so that the error of a damaged sidecar remains.
    if (error == 0)
        found.layers.push_back(
            {std::move(own), fteIsPhotoSuffix(path) ? XmpSource::Photo : XmpSource::Packet});
    else if (error != Result::Missing)
        found.error = error;
    return found;
}

// The toolkit ignores camera values that exist only in XMP, which is the case in some exported photos.
void completeFromPacket(const QByteArray &packet, exifDataRecord &exif)
{
    // Parsing the packet again takes time, so it comes last: only if a camera value is missing and
    // the bytes contain the address of at least one of the two schemas.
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
    // At least one page, even if the number is 0 or negative.
    pages.pages = quint32(qMax(1, PMRStringGetIntValue(count)));
}

QByteArray readThumbnail(const XmpMeta &meta)
{
    for (const QByteArray place : {"Thumbnails[1]", "PageInfo[1]"}) {
        // An image counts only if its format is given, too, but the format itself isn't examined.
        // The first place that has both is used, and the text is Base64.
        const std::optional<QString> image = meta.property(xmp, place + "/xmpGImg:image");
        if (image && meta.has(xmp, place + "/xmpGImg:format"))
            return QByteArray::fromBase64(image->toLatin1());
    }
    return {};
}

// The packet may be at the beginning of the document, where the toolkit doesn't look.
int readPdfBeginning(const QString &path, const XmpTargets &targets)
{
    QByteArray packet;
    const int result = findPdfPacket(path, &packet);
    XmpMeta meta;
    // The result tells only whether the packet was found. One that cannot be parsed is ignored
    // without an error.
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
        // An empty text doesn't replace what another layer has already stored here. The same goes
        // for the thumbnail below.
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
    XmpLayers found = findXmp(path, embedded);
    if (found.layers.empty())
        return found.error;
    for (const XmpLayer &layer : found.layers) {
        if (targets.exif) // fills in only missing values
            xmpReadExif(layer.meta, *targets.exif);
    }
    // This comes after the layers, so it adds only what they have left empty.
    if (targets.exif)
        completeFromPacket(found.packet, *targets.exif);
    XmpTargets others = targets;
    // Camera values are finished, so the backward loop doesn't read them a second time.
    others.exif = nullptr;
    for (const XmpLayer &layer : found.layers | std::views::reverse) {
        xmpProcessRecord(layer.meta, others, layer.source);
        // The loop begins with the last layer, which is the file's own XMP if there is one. Only
        // that layer gets this target.
        others.pages = nullptr; // sidecars don't describe the pages of a document
    }
    int result = Result::Ok;
    // Look at the beginning of a PDF only if the layers have given no IPTC values at all.
    if (isPdf(path) && targets.iptc && targets.iptc->encode().isEmpty())
        result = readPdfBeginning(path, targets);
    // This has to follow the layers, because they may have set a label that the approval replaces.
    if (targets.iptc && !found.approval.isEmpty())
        targets.iptc->label = found.approval;
    // This must be the last use of the layers, because their contents move to the caller. The
    // sidecars keep their order of priority.
    for (XmpLayer &layer : found.layers) {
        if (targets.sidecars && layer.source == XmpSource::Sidecar)
            targets.sidecars->push_back(std::move(layer.meta));
    }
    return result;
}

int getProcessXMPDataFromMemory(QByteArrayView packet, const XmpTargets &targets)
{
    XmpMeta meta;
    // If the packet cannot be parsed, the targets stay unchanged.
    if (const int error = meta.parse(packet))
        return logged(error, "getProcessXMPDataFromMemory");
    xmpProcessRecord(meta, targets);
    return Result::Ok;
}
