/*
 * Turns exiftool's answer about a file into PhotoTags. readToolTags() gets the answer from the
 * shared ExifTool, of() reduces its "group:name" keys to plain names, and photoTags() later maps
 * these to the standard names through the two tables. Since the groups are gone after of(), that
 * is where one of several tags with the same name must be chosen.
 */
#include "metadata/tags/tooltags.h"

#include "metadata/tags/exiftool.h"

#include <QSet>
#include <cmath>

namespace {
// A tag's name in exiftool and in PhotoTags.
struct TagName {
    const char *tool;
    const char *ours;
};
constexpr TagName tiffNames[] = {
    {"ImageDescription", "ImageDescription"},
    {"Make", "Make"},
    {"Model", "Model"},
    {"Software", "Software"},
    {"Artist", "Artist"},
    {"Copyright", "Copyright"},
    {"Orientation", "Orientation"},
    {"XResolution", "XResolution"},
    {"YResolution", "YResolution"},
    {"ResolutionUnit", "ResolutionUnit"},
    {"BitsPerSample", "BitsPerSample"},
    {"PhotometricInterpretation", "PhotometricInterpretation"},
    {"ModifyDate", "DateTime"},
};
// Order matters where two rows lead to the same name: taken() keeps the first one with a value, so
// CreateDate and Lens only count if DateTimeOriginal and LensModel are missing.
constexpr TagName exifNames[] = {
    {"ISO", "ISOSpeedRatings"},
    {"ExposureTime", "ExposureTime"},
    {"FNumber", "FNumber"},
    {"DateTimeOriginal", "DateTimeOriginal"},
    {"CreateDate", "DateTimeOriginal"},
    {"FocalLength", "FocalLength"},
    {"Flash", "Flash"},
    {"ExposureCompensation", "ExposureBiasValue"},
    {"LensModel", "LensModel"},
    {"Lens", "LensModel"},
    {"UserComment", "UserComment"},
    {"ImageUniqueID", "ImageUniqueID"},
};

template <size_t count>
QVariantMap taken(const QVariantMap &values, const TagName (&names)[count])
{
    QVariantMap tags;
    for (const TagName &name : names) {
        const QVariant value = values.value(name.tool);
        if (value.isValid() && !tags.contains(name.ours))
            tags.insert(name.ours, value);
    }
    return tags;
}

void takeAngle(double value, const char *name, const char *letters, QVariantMap &gps)
{
    // The whole angle goes into the degrees, with minutes and seconds 0. For example, -33.5 with
    // "NS" becomes 33.5, 0, 0 and the reference "S".
    gps.insert(name, QVariantList{std::abs(value), 0, 0});
    gps.insert(QLatin1String(name) + "Ref", QString(QLatin1Char(letters[value < 0])));
}
}

ToolTags readToolTags(const QString &path)
{
    return ToolTags::of(ExifTool::singleton().tags(path));
}

ToolTags ToolTags::of(const QJsonObject &answer)
{
    static const QSet<QString> previews = {
        "JpgFromRaw", "JpgFromRaw2", "PreviewImage", "OtherImage", "ThumbnailImage"};
    ToolTags tags;
    qint64 mostBytes = 0;
    for (auto tag = answer.begin(); tag != answer.end(); ++tag) {
        const QString name = tag.key().section(':', -1);
        // EXIF values have priority, because values in maker's notes are rounded differently.
        if (!tags.values.contains(name) || tag.key().startsWith("ExifIFD:"))
            tags.values.insert(name, tag.value().toVariant());
        // For binary values, exiftool returns "(Binary data 9362 bytes, use -b option to extract)".
        const qint64 bytes = tag.value().toString().section(' ', 2, 2).toLongLong();
        // Text without a number as its third word gives 0 bytes and can't win. Of two equally
        // large previews, the first one stays.
        if (previews.contains(name) && bytes > mostBytes) {
            mostBytes = bytes;
            tags.largestPreview = tag.key();
        }
    }
    return tags;
}

PhotoTags ToolTags::photoTags() const
{
    PhotoTags tags;
    tags.tiff = taken(values, tiffNames);
    tags.exif = taken(values, exifNames);
    if (tags.exif.value("LensModel").typeId() != QMetaType::QString) // a number is just a focal length
        tags.exif.remove("LensModel");
    // Half a position is useless, so both angles are needed. A missing altitude is entered as 0.
    if (values.contains("GPSLatitude") && values.contains("GPSLongitude")) {
        const double altitude = values.value("GPSAltitude").toDouble();
        takeAngle(values.value("GPSLatitude").toDouble(), "GPSLatitude", "NS", tags.gps);
        takeAngle(values.value("GPSLongitude").toDouble(), "GPSLongitude", "EW", tags.gps);
        tags.gps.insert("GPSAltitude", std::abs(altitude));
        tags.gps.insert("GPSAltitudeRef", altitude < 0 ? 1 : 0);
    }
    // "6000 4000" becomes 6000 x 4000. With any other number of parts, the size stays invalid.
    const QStringList sides = values.value("ImageSize").toString().split(' ');
    if (sides.size() == 2)
        tags.size = QSize(sides[0].toInt(), sides[1].toInt());
    return tags;
}
