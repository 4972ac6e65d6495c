#include "metadata/exiftool.h"
#include "metadata/images/imagesource.h"

#include <QJsonArray>

namespace {
// The tool's name of a tag, and the one it has in PhotoTags.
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
    {"ModifyDate", "DateTime"},
};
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

// The tool tells every tag with its group; the first group that has one counts.
QHash<QString, QJsonValue> byName(const QJsonObject &found)
{
    QHash<QString, QJsonValue> values;
    for (auto tag = found.begin(); tag != found.end(); ++tag) {
        const QString name = tag.key().section(u':', -1);
        if (!values.contains(name))
            values.insert(name, tag.value());
    }
    return values;
}

template <size_t count>
QVariantMap taken(const QHash<QString, QJsonValue> &values, const TagName (&names)[count])
{
    QVariantMap tags;
    for (const TagName &name : names) {
        const QVariant value = values.value(QLatin1String(name.tool)).toVariant();
        if (value.isValid() && !tags.contains(name.ours))
            tags.insert(name.ours, value);
    }
    return tags;
}

void takeAngle(double value, const char *name, const char *letters, QVariantMap &gps)
{
    gps.insert(name, QVariantList{std::abs(value), 0, 0});
    gps.insert(QLatin1String(name) + "Ref", QString(QLatin1Char(letters[value < 0])));
}

PhotoTags tagsOf(const QHash<QString, QJsonValue> &values)
{
    PhotoTags tags;
    tags.tiff = taken(values, tiffNames);
    tags.exif = taken(values, exifNames);
    if (!tags.exif.isEmpty())
        tags.exif.insert("ExifVersion", values.value("ExifVersion").toVariant());
    if (values.contains("GPSLatitude") && values.contains("GPSLongitude")) {
        takeAngle(values["GPSLatitude"].toDouble(), "GPSLatitude", "NS", tags.gps);
        takeAngle(values["GPSLongitude"].toDouble(), "GPSLongitude", "EW", tags.gps);
        tags.gps.insert("GPSAltitude", values.value("GPSAltitude").toVariant());
    }
    const QStringList sides = values.value("ImageSize").toString().split(' ');
    if (sides.size() == 2)
        tags.size = QSize(sides[0].toInt(), sides[1].toInt());
    return tags;
}

// The picture that takes the most bytes; "(Binary data 9362 bytes, ...)" stands for one.
QString largestPreview(const QJsonObject &found)
{
    static const QStringList previews = {"JpgFromRaw", "JpgFromRaw2", "PreviewImage", "OtherImage",
        "ThumbnailImage", "PreviewJXL", "PreviewTIFF", "ThumbnailTIFF"};
    QString largest;
    qint64 most = 0;
    for (auto tag = found.begin(); tag != found.end(); ++tag) {
        const qint64 size = tag.value().toString().section(' ', 2, 2).toLongLong();
        if (size > most && previews.contains(tag.key().section(u':', -1))) {
            largest = tag.key();
            most = size;
        }
    }
    return largest;
}

// Stands for the picture itself, which nothing here can decode.
class PreviewDecoder : public ImageDecoder {
public:
    PreviewDecoder(const QString &path, const QString &preview)
        : m_path(path)
        , m_preview(preview)
    {
    }
    ImageFacts facts() const override { return {}; }
    QImage decode(int) override { return {}; }
    QImage embedded(int longestSide) override
    {
        if (m_preview.isEmpty())
            return {};
        const DecoderRef decoder = openWithQt({{}, ExifTool::singleton().value(m_path, m_preview)});
        return decoder ? decoder->decode(longestSide) : QImage();
    }

private:
    const QString m_path;
    const QString m_preview;
};
}

std::unique_ptr<ImageSource> ImageSource::openWithTool(const QString &path)
{
    const QJsonObject found = ExifTool::singleton().tags(path);
    const PhotoTags tags = tagsOf(byName(found));
    if (tags.size.isEmpty())
        return nullptr;
    return std::unique_ptr<ImageSource>(
        new ImageSource(std::make_unique<PreviewDecoder>(path, largestPreview(found)), tags));
}
