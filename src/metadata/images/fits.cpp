#include "metadata/images/fits.h"

#include "catalog/records/exifvalues.h"
#include "core/text/strings.h"
#include "core/values/datescanner.h"
#include "metadata/images/photoreader.h"
#include "metadata/readers/plaintext.h"
#include "metadata/tags/photorecords.h"

#include <QRegularExpression>
#include <cmath>

namespace {
// `rest` is what comes after the "=".
QString valueOfCard(const QString &rest)
{
    if (!rest.startsWith('\''))
        return rest.section('/', 0, 0).trimmed();
    QString text;
    for (qsizetype i = 1; i < rest.size(); ++i) {
        if (rest[i] == '\'' && (++i == rest.size() || rest[i] != '\''))
            break;
        text += rest[i];
    }
    return text.trimmed();
}

quint32 wholePart(const QString &value, quint32 most)
{
    const double number = leadingDouble(value).value_or(0);
    return number > 0 ? quint32(std::min<double>(number, most)) : 0;
}

// Reads degrees, or degrees with minutes and seconds, as most telescopes write them: -33.5, -33 30 00,
// -33:30:00.
double siteAngle(const QString &value)
{
    constexpr double fullCircle = 360;
    static const QRegularExpression marks("[ :]+");
    double degrees = 0, unit = 1;
    for (const QString &part : value.split(marks)) {
        degrees += std::abs(leadingDouble(part).value_or(0)) * unit;
        unit /= 60;
    }
    return degrees > fullCircle ? 0 : value.startsWith('-') ? -degrees : degrees;
}

QDateTime dateOfObservation(const QString &value)
{
    const QDateTime date = scanDate(value, "yyyy-MM-ddTHH:mm:ss");
    return date.isValid() ? date : scanDate(value, "yyyy-MM-dd");
}

exifDataRecord exifOfObservation(const FitsHeader &header)
{
    exifDataRecord exif;
    exif.exifStrings[ExifText::CameraMake] = header.value(u"TELESCOP");
    exif.exifStrings[ExifText::CameraModel] = header.value(u"INSTRUME");
    exifSetPosition(exif, siteAngle(header.value(u"SITELAT")), siteAngle(header.value(u"SITELONG")));
    exif.exifFocalLength = wholePart(header.value(u"FOCALLEN"), INT_MAX);
    if (const quint32 seconds = wholePart(header.value(u"EXPTIME"), USHRT_MAX))
        exif.exifExposureTime = makeRational(quint16(seconds), 1);
    exifSetCaptureDate(exif, dateOfObservation(header.value(u"DATE-OBS")));
    if (!exif.encode().isEmpty() || exif.exifFocalLength || exif.exifExposureTime || exifHasCaptureDate(exif))
        exif.exifVersion = 1;
    return exif;
}

QString textOfObservation(const FitsHeader &header)
{
    static const QHash<QString, QString> labels = {{"OBJECT", "Object name"}, {"FRAME", "Frame"},
        {"IMAGETYP", "Image type"}, {"EQUINOX", "Equinox"}, {"OBSERVER", "Observer"},
        {"APTDIA", "Telescope diameter"}, {"OBJCTRA", "Object RA"}, {"OBJCTDEC", "Object DEC"}};
    QString text;
    for (const auto &[keyword, value] : header.cards) {
        if (!labels.contains(keyword))
            continue;
        const bool isDiameter = keyword == "APTDIA";
        text += labels[keyword] + ":\t"
            + (isDiameter ? QString::number(wholePart(value, INT_MAX)) + " mm" : value) + '\n';
    }
    return text;
}
}

std::optional<FitsHeader> FitsHeader::decode(QByteArrayView firstBytes)
{
    constexpr qsizetype cardSize = 80;
    FitsHeader header;
    for (qsizetype start = 0; start + cardSize <= firstBytes.size(); start += cardSize) {
        const char *bytes = firstBytes.data() + start;
        const QString card = QString::fromLatin1(bytes, qsizetype(qstrnlen(bytes, cardSize)));
        const qsizetype equals = card.indexOf('=');
        if (card.startsWith("END  ", Qt::CaseInsensitive) || (equals < 0 && start == 0))
            break;
        if (equals >= 0) {
            header.cards.append(
                {card.first(equals).trimmed().toUpper(), valueOfCard(card.sliced(equals + 1).trimmed())});
        }
    }
    return header.cards.isEmpty() ? std::nullopt : std::optional(header);
}

QString FitsHeader::value(QStringView keyword) const
{
    const auto card =
        std::find_if(cards.rbegin(), cards.rend(), [&](const Card &one) { return one.keyword == keyword; });
    return card == cards.rend() ? QString() : card->value;
}

cgSimpleResult fitsRecords(const QString &path, quint32 thumbSize)
{
    constexpr quint32 largestHeader = 1 << 20, usualSize = 256;
    cgSimpleResult result;
    if (const auto source = ImageSource::open(path))
        result.visualThumbnail = thumbnailData(*source, thumbSize ? thumbSize : usualSize);
    const std::optional<FitsHeader> header = FitsHeader::decode(firstBytesOf(path, largestHeader));
    if (!header)
        return result;
    packRecords({.exif = exifOfObservation(*header)}, &result);
    result.mediaInfo = {.tmmiType = MediaType::Fits,
        .tmmiValue1 = wholePart(header->value(u"NAXIS1"), INT_MAX),
        .tmmiValue2 = wholePart(header->value(u"NAXIS2"), INT_MAX)};
    result.textContentData = PMRStringGetUTF8Bytes(textOfObservation(*header));
    return result;
}
