/*
 * Turns the records gathered about a video into a cgSimpleResult, and provides conversions for
 * dates, film speeds and codec names. packMovieRecords() works on its own copy of the records. It
 * first moves facts into the media information and the details and marks the EXIF record, and only
 * then calls packRecords(), which would otherwise miss these additions. completeExif() fills the
 * gaps of one EXIF record from another, and the first one keeps priority.
 */
#include "metadata/movies/movierecords.h"

#include "catalog/records/exifvalues.h"
#include "core/text/strings.h"
#include "metadata/client/helperprotocol.h"

#include <QtEndian>
#include <cmath>

void MovieRecords::addUserComment(const QString &label, const QString &value)
{
    // Each call adds a line. An empty value adds nothing, so no label stands alone.
    if (!value.isEmpty())
        exif.exifStrings[ExifText::UserComment] += label + value + '\n';
}

void MovieRecords::setBitRate(double kilobits)
{
    // Rates below 1 are left out. The upper limit is needed because converting a larger double to
    // 32 bits is undefined.
    if (kilobits >= 1)
        details.setNumber(ItemDetail::VideoBitRate, quint32(std::min(kilobits, double(~quint32(0)))));
}

static tmMediaInfo mediaInfoOfMovie(MovieRecords &records, quint16 type)
{
    constexpr int largest = 65535;
    const MovieFacts &facts = records.facts;
    const auto seconds = quint64(qBound(0.0, facts.duration, 1e15));
    tmMediaInfo info;
    info.tmmiType = type;
    info.tmmiSortValue1 = quint16(std::min<quint64>(seconds, largest));
    // The sort value has only 16 bits: 70000 seconds are stored there as 65535, and the details
    // get the real number. 65535 itself is included, as it looks the same as a capped value.
    if (seconds >= largest)
        records.details.setNumber(ItemDetail::Duration, seconds);
    // The width is in the upper 16 bits and the height in the lower ones: 1920 x 1080 is
    // 0x07800438. The limits keep either from spilling over.
    info.tmmiSortValue2 = quint32(std::min(facts.size.width(), largest)) << 16
        | quint32(std::min(facts.size.height(), largest));
    info.tmmiValue1 = quint32(records.wholeFrameRate);
    // Only a rate such as 29.97 needs the decimal detail; for 25, the whole number says it all.
    if (const auto rate = float(facts.frameRate); rate != std::floor(rate))
        records.details.setDecimal(ItemDetail::FramesPerSecond, rate);
    info.tmmiValue2 = facts.videoCodec;
    return info;
}

void packMovieRecords(MovieRecords records, quint16 type, cgSimpleResult *result)
{
    // Without a size, the result has no media information.
    if (!records.facts.size.isEmpty())
        result->mediaInfo = mediaInfoOfMovie(records, type);
    if (!records.facts.timeCode.isEmpty())
        records.details.setText(ItemDetail::TimeCode, records.facts.timeCode);
    // A version other than 0 marks an EXIF record that isn't empty.
    exifDataRecord &exif = records.exif;
    const bool hasNumbers =
        exifHasCaptureDate(exif) || exif.exifISOSpeedRating || exif.exifExposureTime || exif.exifFNumber;
    if (exif.exifVersion == 0 && (hasNumbers || !exif.encode().isEmpty()))
        exif.exifVersion = 1;
    packRecords(records, result);
    // Compares with the encoding of empty tags, so that tags without content aren't sent.
    if (const QByteArray tags = records.tags.encode(); tags != mp3CompressedTags().encode())
        result->compressedID3Tags = tags;
    if (!records.content.isEmpty())
        result->extraDataDictionary.insert(QLatin1String("content"), records.content);
}

void completeExif(exifDataRecord &exif, const exifDataRecord &other)
{
    using Record = exifDataRecord;
    // Values that belong together are copied only if the first one is missing.
    const auto complete = [&](auto first, auto... others) {
        // A value counts as missing if it equals that of a new record. The others are then
        // overwritten even if they are set, so that a group always comes from one source.
        if (exif.*first != Record().*first)
            return;
        exif.*first = other.*first;
        ((exif.*others = other.*others), ...);
    };
    complete(&Record::exifVersion);
    if (!exifHasCaptureDate(exif))
        complete(&Record::exifDateTime, &Record::exifLongCaptureDateTime);
    complete(&Record::exifISOSpeedRating);
    complete(&Record::exifExposureTime);
    complete(&Record::exifFNumber);
    complete(&Record::exifFocalLength);
    complete(&Record::exifLensNameTemp);
    // The version stands for the whole location. Otherwise, the latitude of one source could meet
    // the longitude of another.
    complete(&Record::exifGPSVersion, &Record::exifGPSLattitude, &Record::exifGPSLongitude,
        &Record::exifGPSAltitude, &Record::exifGPSBelowTheSea);
    for (size_t i = 0; i < exif.exifStrings.size(); ++i) {
        if (exif.exifStrings[i].isEmpty())
            exif.exifStrings[i] = other.exifStrings[i];
    }
}

void setCaptureDate(exifDataRecord &exif, const QString &text)
{
    exifSetCaptureDate(exif, convTMLongDateTimeToNSDate(exifParseLongDateAndTime(text)));
}

QString inLocalTime(const QString &date)
{
    const QDateTime stated = convTMLongDateTimeToNSDate(exifParseLongDateAndTime(date));
    // Converts only valid dates that end with Z, the mark for UTC. The result has no Z, so a
    // second call leaves it alone.
    return date.endsWith(u'Z') && stated.isValid()
        ? civilFromUnixTime(stated.toSecsSinceEpoch()).toString("yyyy:MM:dd HH:mm:ss")
        : date;
}

quint16 isoSpeedOf(const QString &text)
{
    // EXIF keeps the speed in 16 bits, so 102400 becomes 65535 instead of wrapping around.
    return quint16(qBound(0, PMRStringGetIntValue(text), 65535));
}

quint32 codecCode(QByteArrayView name)
{
    // Four bytes are read, so shorter names need the padding: "vp9" becomes 0x76703920. Of longer
    // names, only the first four characters count.
    return qFromBigEndian<quint32>(name.toByteArray().leftJustified(4, ' ').constData());
}
