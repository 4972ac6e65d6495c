/*
 * Fills the records from ready-made tags instead of opening the video as a Movie: for RED videos
 * by picking single tags and adding XMP, otherwise by unpacking what the ExifTool reader returns.
 */
#include "metadata/movies/moviereading.h"

#include "metadata/tags/tooltags.h"
#include "metadata/xmp/exiftoolreading.h"

void miSimpleReadREDVideoFileInfo(const QString &path, MovieRecords &records)
{
    constexpr double highestRate = 1e6;
    const ToolTags tags = readToolTags(path);
    const PhotoTags photo = tags.photoTags();
    thumbCreateExifAndIPTCData(photo, records);
    records.exif.exifStrings[ExifText::Software] = tags.values.value("FirmwareVersion").toString();
    records.facts.size = photo.size;
    // The limits keep the conversion to int below in range; a missing tag gives 0.
    records.facts.frameRate = qBound(0.0, tags.values.value("FrameRate").toDouble(), highestRate);
    records.wholeFrameRate = int(records.facts.frameRate);
    // The edge code is used only if there is no time code tag at all.
    records.facts.timeCode =
        tags.values.value("StartTimecode", tags.values.value("StartEdgeCode")).toString();
    catalogAddXMPDataFromPath(path, records.xmpTargets(), EmbeddedXmp::Ignore);
}

QByteArray miReadEXIFToolVideoFiles(const QString &path, MovieRecords &records)
{
    tmMediaInfo info;
    const QByteArray preview =
        processEXIFToolMetadataForFile(path, &records.exif, &records.iptc, &info, &records.details);
    // Width and height share one number: 0x07800438 is 1920 x 1080.
    records.facts.size = QSize(int(info.tmmiSortValue2 >> 16), int(info.tmmiSortValue2 & 0xFFFF));
    records.facts.duration = double(records.details.number(ItemDetail::Duration));
    return preview;
}
