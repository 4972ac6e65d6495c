/*
 * Describes videos, either in one line or one property at a time. Both ways read the same media
 * information and share the helpers for the container and the duration. The one-line text also
 * gets the item's details, which can hold a longer duration and an exact frame rate. A property
 * that isn't known gives a null string, and the one-line text leaves it out.
 */
#include "catalog/media/codecnames.h"
#include "catalog/media/mediaformats.h"
#include "core/base/format.h"
#include "core/text/textformats.h"

namespace {

QString containerName(quint16 type)
{
    switch (type) {
    case MediaType::QuickTime:
        return QStringLiteral("MOV");
    case MediaType::Avi:
        return QStringLiteral("AVI");
    case MediaType::Flv:
        return QStringLiteral("FLV");
    case MediaType::Mpeg:
        return QStringLiteral("MPG");
    case MediaType::Wmv:
        return QStringLiteral("WMV");
    case MediaType::Matroska:
        return QStringLiteral("Matroska");
    case MediaType::Dv:
        return QStringLiteral("DV");
    case MediaType::EyeTv:
        return QStringLiteral("EyeTV");
    case MediaType::Mobile3gp:
        return QStringLiteral("3GP");
    case MediaType::Red:
        return QStringLiteral("RED");
    case MediaType::WebM:
        return QStringLiteral("WEBM");
    case MediaType::CanonCrm:
        return QStringLiteral("Canon CRM");
    // Some video types, such as BlackmagicRaw and Nev, have no name here, so their texts lack the
    // container.
    default:
        return {};
    }
}

QString durationText(quint64 seconds)
{
    return seconds == 0 ? QString() : PMRStringMakeDurationString(quint32(seconds));
}

// If the frame rate has a fraction, the exact value is stored as a detail.
QString frameRateText(const tmMediaInfo &info, const ItemDetails &details)
{
    // The whole number decides whether there is a frame rate at all; the detail only makes it more
    // exact. With 29 here and 29.97 in the detail, the text is "29.97 fps".
    if (info.tmmiValue1 == 0)
        return {};
    const float exact = details.decimal(ItemDetail::FramesPerSecond);
    return exact > 0 ? formatText("%.2f fps", {exact}) : formatText("%u fps", {info.tmmiValue1});
}

// The longer side divided by the shorter one. `from` and `to` are part of the range.
struct AspectRatio {
    double from;
    double to;
    const char *text;
};
// The ranges don't overlap, and a ratio in a gap is shown as a number. Each text is a format that
// gets the ratio, so it can hold one placeholder for it at most.
constexpr AspectRatio aspectRatios[] = {
    {1.24, 1.26, "5:4"},
    {1.33, 1.34, "4:3"},
    {1.59, 1.7, "16:10"},
    {1.76, 1.809, "16:9"},
    {1.81, 1.91, "%1.2f:1 (Cinema)"},
    {2.31, 2.66, "%1.2f:1 (Cinemascope)"},
    {2.755, 2.765, "%1.2f:1 (70 mm)"},
};
}

QString miGetVideoMediaInfoString(const tmMediaInfo &info, const ItemDetails &details)
{
    const quint32 width = miGetWidth(info);
    const quint32 height = miGetHeight(info);
    QStringList parts;
    parts += durationText(miGetDuration(info, details));
    parts += width && height ? formatText("%u x %u", {width, height}) : QString();
    parts += containerName(info.tmmiType);
    parts += info.tmmiValue2 ? formatText("(%@)", {miGetVideoCodecString(info.tmmiValue2)}) : QString();
    parts += frameRateText(info, details);
    // Unknown parts were added as null strings and must go before the join, or there would be
    // stray commas. What remains is, for instance, "1920 x 1080, MOV, 25 fps".
    parts.removeAll(QString());
    return parts.join(QStringLiteral(", "));
}

QString miGetVideoString(VideoText::Code selector, const tmMediaInfo &info)
{
    const quint32 width = miGetWidth(info);
    const quint32 height = miGetHeight(info);
    switch (selector) {
    case VideoText::Duration:
        return durationText(info.tmmiSortValue1);
    case VideoText::FrameSize:
        return groupedSizeText(width, height);
    case VideoText::Codec:
        return info.tmmiValue2 == 0 ? QString() : miGetVideoCodecString(info.tmmiValue2);
    case VideoText::FrameRate:
        return info.tmmiValue1 == 0 ? QString() : QString::number(info.tmmiValue1);
    case VideoText::Container:
        return containerName(info.tmmiType);
    case VideoText::AspectRatio:
        return miVideoAspectRatioString(width, height);
    default:
        return {};
    }
}

QString miVideoAspectRatioString(quint32 width, quint32 height)
{
    if (width == 0 || height == 0)
        return {};
    if (width == height)
        return QStringLiteral("1:1");
    // The conversion to double comes before the division, which would otherwise cut 1920 / 1080 to
    // 1. It gives 1.778, in the range of "16:9", and so does 1080 x 1920. Neither side can be 0
    // here.
    const double ratio = double(qMax(width, height)) / qMin(width, height);
    for (const AspectRatio &range : aspectRatios) {
        if (ratio >= range.from && ratio <= range.to)
            return formatText(range.text, {ratio});
    }
    return formatText("%1.2f:1", {ratio});
}
