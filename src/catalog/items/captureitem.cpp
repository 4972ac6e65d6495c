/*
 * Lets a camera's file answer the same questions as an item of a catalog, from the values in its
 * CameraFile. The constructor fills in missing dates and the model first, so the other methods can
 * use them without checks.
 */
#include "catalog/items/captureitem.h"

#include "catalog/hooks/metadatatool.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/itemdetails.h"
#include "core/base/format.h"
#include "core/values/dates.h"

VextalItemCapture::VextalItemCapture(CameraFile file)
    : VextalItem(pmrToken(), {}, false)
    , m_file(std::move(file))
{
    // The order matters: the capture date falls back to the creation date, which must be valid by
    // then. A file with neither gets the current time for both.
    if (!m_file.created.isValid())
        m_file.created = QDateTime::currentDateTime();
    if (!m_file.captured.isValid())
        m_file.captured = m_file.created;
    if (m_file.model.isEmpty())
        m_file.model = m_file.camera;
}

QString VextalItemCapture::currentPath(bool, int *error) const
{
    // Reports success even while the path is still null.
    if (error)
        *error = Result::Ok;
    return m_file.path;
}

// Encodes the values like a catalog, so that all functions for metadata find them.
QByteArray VextalItemCapture::storedField(ItemField::Code code) const
{
    const TMLongDateTime captured = convNSDateToTMLongDateTime(m_file.captured);
    if (code == ItemField::Exif) {
        exifDataRecord exif;
        exif.exifVersion = 1;
        exif.exifDateTime = convLongDateTimeToTMTime(captured);
        exif.exifStrings[ExifText::CameraMake] = m_file.maker;
        exif.exifStrings[ExifText::CameraModel] = m_file.model;
        return exif.encode();
    }
    // Only the Exif and details fields are made up here; all others are empty.
    if (code != ItemField::Details)
        return {};
    ItemDetails details;
    details.setNumber(ItemDetail::CaptureDate, captured);
    return details.encode();
}

QString VextalItemCapture::exifTag(ExifTag::Code field) const
{
    constexpr std::pair<ExifTag::Code, const char *> parts[] = {{ExifTag::Day, "dd"}, {ExifTag::Month, "MM"},
        {ExifTag::Year, "yyyy"}, {ExifTag::Hour, "HH"}, {ExifTag::Minute, "mm"}};
    // The C locale gives plain digits whatever language people use, so March is "03". Tags other
    // than these five parts give a null string.
    for (const auto &[part, format] : parts) {
        if (part == field)
            return QLocale::c().toString(m_file.captured, QLatin1StringView(format));
    }
    return {};
}

QString VextalItemCapture::EXIFCaptureDateMillisecondsString() const
{
    // The file can be asked only once it has a path. If it answers 0, the camera's value is used.
    // The text has at least two digits: 7 becomes "07", and 123 stays "123".
    const int inFile = m_file.path.isNull() ? 0 : ask<MetadataTool>()->captureMilliseconds(m_file.path);
    return formatText("%02i", {inFile ? inFile : m_file.milliseconds});
}
