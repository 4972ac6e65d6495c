/*
 * Builds the result for an InDesign document from a single pass over its XMP, which fills the
 * records, the thumbnail and the text through pointers to local variables. Those are packed into
 * the result only after the reading has succeeded.
 */
#include "helper/documents/indesign.h"

#include "core/formats/imagedata.h"
#include "core/text/strings.h"
#include "metadata/images/photoreader.h"
#include "metadata/tags/photorecords.h"
#include "metadata/xmp/xmpreading.h"

std::optional<cgSimpleResult> inDesignRecords(const QString &path)
{
    constexpr int largestThumbnail = 4096;
    PhotoRecords records;
    QByteArray thumbnail;
    QString content;
    const XmpTargets targets{
        .iptc = &records.iptc, .details = &records.details, .thumbnail = &thumbnail, .content = &content};
    // Any error code means no result at all, rather than one with empty fields.
    if (catalogAddXMPDataFromPath(path, targets, EmbeddedXmp::Read) != 0)
        return {};
    cgSimpleResult result;
    packRecords(records, &result);
    result.mediaInfo.tmmiType = MediaType::InDesign;
    result.textContentData = PMRStringGetUTF8Bytes(content);
    result.visualThumbnail = pmrThumbMakeJPGData(imageFromData(thumbnail, largestThumbnail));
    return result;
}
