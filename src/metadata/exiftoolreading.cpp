#include "metadata/exiftoolreading.h"

#include "catalog/exifvalues.h"
#include "catalog/filekinds.h"
#include "core/log.h"
#include "core/strings.h"
#include "metadata/exiftool.h"
#include "metadata/xmpreading.h"

#include <QSet>

namespace {
// Tags by their names; of those in several groups the first one counts.
class ToolTags {
public:
    explicit ToolTags(const QString &path)
    {
        const QJsonObject found = ExifTool::singleton().tags(path);
        for (auto tag = found.begin(); tag != found.end(); ++tag) {
            const QString name = tag.key().section(':', -1);
            if (!m_values.contains(name))
                m_values.insert(name, tag.value().toVariant());
            takePreview(tag.key(), name, tag.value().toString());
        }
    }

    bool has(const char *name) const { return m_values.contains(name); }
    QString text(const char *name) const { return m_values.value(name).toString(); }
    QStringList list(const char *name) const { return m_values.value(name).toStringList(); }
    double number(const char *name) const { return m_values.value(name).toDouble(); }
    QString largestPreview() const { return m_largestPreview; }

private:
    // "(Binary data 9362 bytes, use -b option to extract)" stands for one.
    void takePreview(const QString &tag, const QString &name, const QString &value)
    {
        static const QSet<QString> previews = {
            "JpgFromRaw", "JpgFromRaw2", "PreviewImage", "OtherImage", "ThumbnailImage"};
        const qint64 bytes = value.section(' ', 2, 2).toLongLong();
        if (previews.contains(name) && bytes > m_previewBytes) {
            m_previewBytes = bytes;
            m_largestPreview = tag;
        }
    }

    QVariantMap m_values;
    QString m_largestPreview;
    qint64 m_previewBytes = 0;
};

void readExif(const ToolTags &tags, exifDataRecord &exif)
{
    constexpr double largest = 65535;
    static constexpr struct {
        int index;
        const char *tag;
    } texts[] = {
        {ExifText::CameraMake, "Make"},
        {ExifText::CameraModel, "Model"},
        {ExifText::Software, "Software"},
        {ExifText::Copyright, "Copyright"},
    };
    for (const auto &row : texts)
        exif.exifStrings[row.index] = tags.text(row.tag);
    exif.exifLensNameTemp = tags.text(tags.has("LensModel") ? "LensModel" : "Lens");
    exif.exifISOSpeedRating = quint16(qBound(0.0, tags.number("ISO"), largest));
    exif.exifExposureTime = exifConvGetExposureTimeFromFloat(tags.number("ExposureTime"));
    exif.exifFNumber = convDoubletoRational(tags.number("FNumber"));
    exif.exifFocalLength = quint32(qBound(0.0, tags.number("FocalLength"), largest));
    exif.exifExposureBias = float(tags.number("ExposureCompensation"));
    const QString date = tags.text(tags.has("DateTimeOriginal") ? "DateTimeOriginal" : "CreateDate");
    exif.exifDateTime = exifParseDate(date);
    if (exif.exifDateTime)
        exif.exifLongCaptureDateTime = exifParseLongDateAndTime(date);
    if (tags.has("GPSLatitude") && tags.has("GPSLongitude")) {
        exifSetPosition(exif, tags.number("GPSLatitude"), tags.number("GPSLongitude"));
        exif.exifGPSAltitude = convDoubletoRational(std::abs(tags.number("GPSAltitude")));
        exif.exifGPSBelowTheSea = tags.number("GPSAltitude") < 0;
    }
    if (exif.exifDateTime || exif.exifISOSpeedRating || exif.exifExposureTime)
        exif.exifVersion = 1;
}

void readIptc(const ToolTags &tags, iptcFullData &iptc)
{
    iptc.texts[IptcText::ObjectName] = tags.text("Title");
    iptc.texts[IptcText::Caption] = tags.text("Description");
    iptc.texts[IptcText::Keywords] = tags.list("Subject").join('\r');
    iptc.rating = int(qBound(0.0, tags.number("Rating"), 5.0));
}

void readMediaInfo(const ToolTags &tags, tmMediaInfo &mediaInfo, ItemDetails &details)
{
    constexpr int longestSide = 65535;
    const auto side = [&](const char *name) {
        return quint32(qBound(0.0, tags.number(name), double(longestSide)));
    };
    mediaInfo.tmmiSortValue2 = side("ImageWidth") << 16 | side("ImageHeight");
    if (const double duration = tags.number("Duration"); duration > 0)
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
    return xml.isNull() ? QString("") : xml;
}

QByteArray processEXIFToolMetadataForFile(const QString &path, exifDataRecord *exif, iptcFullData *iptc,
    tmMediaInfo *mediaInfo, ItemDetails *details)
{
    const ToolTags tags(path);
    readExif(tags, *exif);
    readIptc(tags, *iptc);
    readMediaInfo(tags, *mediaInfo, *details);
    catalogAddXMPDataFromPath(path, {.iptc = iptc, .exif = exif, .details = details}, EmbeddedXmp::Ignore);
    const QString preview = tags.largestPreview();
    return preview.isEmpty() ? QByteArray() : ExifTool::singleton().value(path, preview);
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
    return name.contains('.') && !neverWritten.contains(suffix)
        && (others.contains(suffix) || fteIsPhotoSuffix(name));
}
