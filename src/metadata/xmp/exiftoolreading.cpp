/*
 * Asks exiftool about files and turns its answers into the catalog's records. The main path reads
 * the tags once and fills the exposure, text and media records from them. Only then does it add
 * XMP, and the date of the last edit comes last. The smaller queries log a failed run but still
 * evaluate whatever text it printed. Whether exiftool can write a file is decided from the name
 * alone, without running it.
 */
#include "metadata/xmp/exiftoolreading.h"

#include "catalog/media/filekinds.h"
#include "core/base/log.h"
#include "core/text/strings.h"
#include "metadata/tags/exiftool.h"
#include "metadata/tags/photorecords.h"
#include "metadata/tags/tooltags.h"
#include "metadata/xmp/xmpreading.h"

#include <QSet>

namespace {
void readIptc(const QVariantMap &tags, iptcFullData &iptc)
{
    iptc.texts[IptcText::ObjectName] = tags.value("Title").toString();
    iptc.texts[IptcText::Caption] = tags.value("Description").toString();
    // The record keeps all keywords in one text, separated by carriage returns.
    iptc.texts[IptcText::Keywords] = tags.value("Subject").toStringList().join('\r');
    // Clamped before the conversion, so -1 becomes 0 and 4.5 becomes 4.
    iptc.rating = int(qBound(0.0, tags.value("Rating").toDouble(), 5.0));
}

void readMediaInfo(const QVariantMap &tags, tmMediaInfo &mediaInfo, ItemDetails &details)
{
    constexpr int longestSide = 65535;
    const auto side = [&](const char *name) {
        return quint32(qBound(0.0, tags.value(name).toDouble(), double(longestSide)));
    };
    // Packs the width into the upper 16 bits and the height into the lower, so 1920 x 1080 becomes
    // 125830200. The limit of 65535 keeps a height from running into the width.
    mediaInfo.tmmiSortValue2 = side("ImageWidth") << 16 | side("ImageHeight");
    if (const double duration = tags.value("Duration").toDouble(); duration > 0)
        details.setNumber(ItemDetail::Duration, quint64(qMin(duration, 1e9)));
}
}

QString getEXIFToolMetaDataForFile(const QString &path)
{
    if (!ExifTool::isInstalled())
        return {};
    const ExifTool::Answer answer =
        ExifTool::singleton().ask({"-m", "-xmlFormat", "-b", "-exclude", "PhaseOne:RawData", "-exclude",
                                      "SigmaRaw:JpgFromRaw", "-exclude", "Track1:JpgFromRaw", "-exclude",
                                      "Nikon:PreviewImage", "-exclude", "SubIFD:JpgFromRaw"},
            path);
    const auto xml = QString::fromUtf8(answer.output);
    if (answer.status != 0)
        TavLog("getEXIFToolMetaDataForFile error for file " + path.section('/', -1) + ":  " + xml.left(1000));
    // Null is reserved for a missing exiftool, so an empty answer becomes a text that is empty but
    // not null.
    return xml.isNull() ? QString("") : xml;
}

QByteArray processEXIFToolMetadataForFile(const QString &path, exifDataRecord *exif, iptcFullData *iptc,
    tmMediaInfo *mediaInfo, ItemDetails *details)
{
    const ToolTags tags = readToolTags(path);
    PhotoRecords records;
    const PhotoTags photoTags = tags.photoTags();
    thumbCreateExifAndIPTCData(photoTags, records);
    *exif = records.exif;
    readIptc(tags.values, *iptc);
    readMediaInfo(tags.values, *mediaInfo, *details);
    catalogAddXMPDataFromPath(path, {.iptc = iptc, .exif = exif, .details = details}, EmbeddedXmp::Ignore);
    // Has to follow the XMP, which gets the same record and may fill in a date first.
    fallBackOnDateOfLastEdit(photoTags, *exif);
    return tags.largestPreview.isEmpty() ? QByteArray()
                                         : ExifTool::singleton().value(path, tags.largestPreview);
}

int exifToolGetCaptureDateMilliseconds(const QString &path)
{
    const ExifTool::Answer answer = ExifTool::singleton().ask({"-b", "-m", "-SubSecTimeOriginal"}, path);
    const auto text = QString::fromUtf8(answer.output);
    if (answer.status != 0) {
        TavLog("exifToolGetCaptureDateMilliseconds '" + text + "' from file " + path + " failed with error "
            + QString::number(answer.status));
    }
    return PMRStringGetIntValue(text);
}

bool exifToolCanWrite(const QString &name)
{
    const QString suffix = name.section('.', -1).toLower();
    static const QSet<QString> others = {"gpr", "jxl", "mov", "mp4", "m4v"};
    static const QSet<QString> neverWritten = {"afphoto", "afdesign", "afpub", "3fr"};
    // Without a dot, section() returns the whole name, so a file called just "mov" would pass as a
    // movie.
    return name.contains('.') && !neverWritten.contains(suffix)
        && (others.contains(suffix) || fteIsPhotoSuffix(name));
}
