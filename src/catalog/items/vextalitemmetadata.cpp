// Metadata from tags, cameras and people.
#include "catalog/items/realitem.h"

#include "catalog/database/database.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/records/geotagtext.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"

namespace {

// The stored text holds one tag per line, which finderTags() splits and tags() joins with spaces.
QString tagLines(const VextalItem &item)
{
    return PMRStringFromUTF8(item.storedField(ItemField::FinderTags));
}

// Includes seconds, and dates that don't fit into the EXIF record. Ignores dates of older catalogs that have
// no month or day.
TMLongDateTime exactCaptureDate(const VextalItem &item)
{
    const TMLongDateTime date = item.details().number(ItemDetail::CaptureDate);
    // The month is read from bits 16 to 23 and the day from bits 24 to 31. 0x1F0C07E8 has month 12
    // and day 31 and is returned as it is, while 0x000007E8 gives 0, which the callers take as "no
    // exact date".
    const auto month = quint8(date >> 16), day = quint8(date >> 24);
    return month && day ? date : 0;
}

QString partOfDate(const QDateTime &date, ExifTag::Code field)
{
    // The field's distance from ExifTag::Day is the index, so the order here must follow the codes
    // from Day to Minute. Any other field would read outside the array, which is why exifTag()
    // rejects those first.
    constexpr const char *formats[] = {"dd", "MM", "yyyy", "HH", "mm"};
    return QLocale::c().toString(date, QLatin1String(formats[field - ExifTag::Day]));
}

}

QByteArray VextalItem::getID3DataPtr() const
{
    return storedField(ItemField::Id3);
}

// Despite the name, these are the bytes of the Iptc field, from which the texts, date, keywords
// and rating below are read.
QByteArray VextalItem::getXMPDataPtr() const
{
    return storedField(ItemField::Iptc);
}

QByteArray VextalItem::getEXIFDataPtr() const
{
    return storedField(ItemField::Exif);
}

QString VextalItem::ID3Tag(Id3Text::Code tag) const
{
    return mp3GetStringRef(getID3DataPtr(), tag);
}

QString VextalItem::ID3DiskNumber() const
{
    const quint32 packed = quint32(details().number(ItemDetail::DiskNumber));
    // The low 16 bits hold the disc and the high 16 bits the number of discs. 0x00030002 gives "2
    // of 3", 0x00000002 gives "2", and 0 gives a null string.
    const quint32 disc = packed & 0xFFFF, discs = packed >> 16;
    if (discs)
        return formatText("%i of %i", {disc, discs});
    return disc ? QString::number(disc) : QString();
}

QString VextalItem::iptcStringForType(IptcText::Code type) const
{
    QString text;
    // A result other than Ok gives a null string, so callers can't tell a failed read from a text
    // that isn't there.
    return iptcGetText(getXMPDataPtr(), type, &text) == Result::Ok ? text : QString();
}

QDateTime VextalItem::iptcDate() const
{
    return iptcGetNSDate(getXMPDataPtr());
}

QStringList VextalItem::iptcKeywords() const
{
    return componentLines(iptcStringForType(IptcText::Keywords));
}

QStringList VextalItem::xmpHierarchicalKeywordList() const
{
    return componentLines(iptcStringForType(IptcText::HierarchicalKeywords));
}

QStringList VextalItem::xmpPersonsArray() const
{
    return componentLines(iptcStringForType(IptcText::Persons));
}

QStringList VextalItem::xmpMixedKeywordsForDisplay() const
{
    return iptcGetMixedKeywordsArrayForDisplay(getXMPDataPtr());
}

// Uses the Finder tags only if the item has no keywords of its own. The two lists are never
// merged.
QStringList VextalItem::keywords() const
{
    const QStringList own = iptcKeywords();
    return own.isEmpty() ? finderTags() : own;
}

QStringList VextalItem::finderTags() const
{
    return componentLines(tagLines(*this));
}

QString VextalItem::tags() const
{
    // The order is the reverse of keywords(): Finder tags win here, and the item's own keywords
    // are the fallback.
    QString lines = tagLines(*this);
    if (lines.isEmpty())
        lines = iptcStringForType(IptcText::Keywords);
    // Each line break character becomes one space, so a "\r\n" pair leaves two.
    return lines.replace('\r', ' ').replace('\n', ' ');
}

int VextalItem::rating() const
{
    return iptcGetRating(getXMPDataPtr());
}

bool VextalItem::hasNoRating() const
{
    // A rating of 0 isn't enough. The item must have IPTC data, be a photo that isn't a folder, or
    // be a movie; anything else returns false although it has no rating either.
    return rating() == 0 && (hasIPTC() || (isPhoto() && !isFolder()) || isMovie());
}

QString VextalItem::starRatingString() const
{
    return m_isFolder ? QString() : ratingString(rating());
}

QString VextalItem::exifTag(ExifTag::Code field) const
{
    if (field == ExifTag::LensName)
        return detailString(ItemDetail::LensName);
    // Besides the lens name, only the parts of a date are answered here. The range check also
    // protects the array index in partOfDate().
    if (field < ExifTag::Day || field > ExifTag::Minute || !RealItem(*this).isItem())
        return {};
    const QDateTime captured = EXIFCrDate();
    // Without a capture date the creation date of the file stands in, so these fields can have a
    // value for items without any EXIF data.
    return partOfDate(captured.isValid() ? captured : creationDate(), field);
}

QString VextalItem::exifTag(ExifText::Code field) const
{
    QString text;
    return exifGetText(getEXIFDataPtr(), field, &text) == Result::Ok ? text : QString();
}

QString VextalItem::EXIFSummary() const
{
    return exifAllInfoString(getEXIFDataPtr());
}

QDateTime VextalItem::EXIFCrDate() const
{
    // The stored detail wins because it is more exact. The EXIF record is decoded only if that
    // detail lacks a month or day.
    if (const TMLongDateTime exact = exactCaptureDate(*this))
        return convTMLongDateTimeToNSDate(exact);
    const std::optional<exifDataRecord> exif = exifDataRecord::decodeNumbers(getEXIFDataPtr());
    // A time of 0 in the record counts as no date and gives an invalid QDateTime, not the first
    // moment of the epoch.
    return exif && exif->exifDateTime ? convTMTimeToNSDate(exif->exifDateTime) : QDateTime();
}

QString VextalItem::EXIFDateString() const
{
    const TMLongDateTime exact = exactCaptureDate(*this);
    if (!exact)
        return exifTag(ExifText::CaptureDateLong);
    const QDateTime date = convTMLongDateTimeToNSDate(exact);
    // Midnight is taken as a sign that only the day is known, so a date at 00:00:00 is shown
    // without a time.
    return date.time() == QTime(0, 0) ? EXIFDateNoTimeString() : PMRStringMakeLongCFDateTimeString(date);
}

QString VextalItem::EXIFDateNoTimeString() const
{
    const QDateTime date = EXIFCrDate();
    return date.isValid() ? PMRStringMakeCFDateTimeString(date, false, true) : QString();
}

QString VextalItem::EXIFCaptureDateISO() const
{
    const TMLongDateTime exact = exactCaptureDate(*this);
    return exact ? convGetISODateStringFromLongDateTime(exact) : exifTag(ExifText::CaptureDateIso);
}

QString VextalItem::EXIFCaptureDateSecondsString() const
{
    return QLocale::c().toString(convTMLongDateTimeToNSDate(exactCaptureDate(*this)), u"ss");
}

QString VextalItem::EXIFCaptureDateMillisecondsString() const
{
    // The milliseconds are asked for with the path of the file, so an item that is offline gives a
    // null string, just like one with 0 milliseconds.
    const QString path = POSIXPathIfOnline();
    const int milliseconds = path.isNull() ? 0 : ask<MetadataTool>()->captureMilliseconds(path);
    return milliseconds ? formatText("%02i", {milliseconds}) : QString();
}

std::optional<ExifPosition> VextalItem::geotag() const
{
    return exifGetGPSValues(getEXIFDataPtr());
}

QString VextalItem::GPSValueString() const
{
    return GeotagText{.position = geotag().value_or(ExifPosition())}.inDegrees();
}

// Returns the names and, on request, the values at the same indexes, which customFieldValue()
// relies on. An entry without "=" is logged and added to neither list, so both stay in step.
QStringList VextalItem::xmpCustomFields(QStringList *values) const
{
    const QString text = iptcStringForType(IptcText::CustomFields);
    // If the item has no custom fields, the caller's list keeps what was in it, so callers should
    // pass an empty one.
    if (values && !text.isEmpty())
        values->clear();
    QStringList names;
    // Lines are split at "\n" if the text has one anywhere, otherwise at "\r".
    for (const QString &line : text.split(text.contains('\n') ? '\n' : '\r', Qt::SkipEmptyParts)) {
        if (!line.contains('=')) {
            TavLog(formatText("xmpCustomFields illegal entry %@", {line}));
            continue;
        }
        names << annotationFieldName(line);
        if (values)
            *values << annotationFieldValue(line);
    }
    return names;
}

QString VextalItem::customFieldValue(const QString &name) const
{
    QStringList values;
    const qsizetype index = xmpCustomFields(&values).indexOf(name);
    // For an unknown name the index is -1, for which value() returns a null string. If several
    // fields share a name, the first one counts.
    return values.value(index);
}

QStringList VextalItem::Annotations() const
{
    QStringList names = xmpCustomFields();
    if (VXCoreDatabase *database = VXCoreDatabase::instance())
        names += database->annoationsFieldNames();
    // Keeps the first of equal names, so the item's own fields come first in their order, followed
    // by those that only the database knows.
    names.removeDuplicates();
    return names;
}
