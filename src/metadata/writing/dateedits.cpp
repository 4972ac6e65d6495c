#include "metadata/writing/dateedits.h"

#include "catalog/records/exifvalues.h"
#include "catalog/records/metadatafields.h"
#include "metadata/writing/editedmetadata.h"
#include "metadata/writing/exifedits.h"
#include "metadata/xmp/xmpreading.h"

static constexpr char iptcTimeTag[] = "IPTC:TimeCreated";

// As catalogs store it: without seconds, and 0 if XMP and IPTC have none.
static TMTime shownDateCreated(const EditedMetadata &edited)
{
    const auto hasDate = [](const XmpMeta &meta) { return meta.has(XmpSchema::photoshop, "DateCreated"); };
    iptcFullData shown;
    xmpReadIptc(edited.metaWith(hasDate), XmpSource::Packet, shown);
    const bool hidesIptc = !edited.place.isInside() && hasDate(edited.meta); // even if it is empty
    if (shown.dateCreated != 0 || hidesIptc)
        return shown.dateCreated;
    const QString day = edited.iptc->values(metadataField(IptcText::DateIso)->iptcTwin).value(0);
    return convMakeTMTimeFromStrings(day, edited.iptc->values(iptcTimeTag).value(0, "000000"));
}

// What Undo brings back if it wasn't a copy of the capture date. The two dates can have become equal since.
static std::optional<QDateTime> dateCreatedBefore(const MetadataChange &change)
{
    const QDateTime before = change.takesBack ? change.takesBack->lists.dateCreated : QDateTime();
    const bool wasCopy =
        convCFDateRefToTamblorTime(before) == convCFDateRefToTamblorTime(*change.captureDate);
    return before.isValid() && !wasCopy ? std::optional(before) : std::nullopt;
}

static void setDateCreated(const QDateTime &date, EditedMetadata &edited)
{
    const MetadataField &field = *metadataField(IptcText::DateIso);
    const auto withEnd = [&](const char *format, const QString &end) {
        return date.isValid() ? date.toString(format) + end : QString();
    };
    constexpr qsizetype upToSeconds = 6;
    const QString formerTime = edited.iptc->values(iptcTimeTag).value(0);
    const QString formerEnd = edited.change.dateCreated ? QString() : afterSeconds(edited.xmp->text(field));
    edited.xmp->setText(field, withEnd("yyyy-MM-ddTHH:mm:ss", formerEnd));
    edited.setIptc(field.iptcTwin, date.toString("yyyyMMdd"));
    edited.setIptc(iptcTimeTag, withEnd("HHmmss", formerTime.mid(upToSeconds)));
}

void editDateCreated(EditedMetadata &edited)
{
    const MetadataChange &change = edited.change;
    if (!change.dateCreated && !change.captureDate)
        return;
    const TMTime shown = shownDateCreated(edited);
    const QDateTime own = captureDateIn(edited.file);
    const QString inXmp = edited.meta.property(XmpSchema::exif, "DateTimeOriginal").value_or(QString());
    const QDateTime former = own.isValid() ? own : exifDateOfText(inXmp);
    const QDateTime taken = change.captureDate ? captureDateFor(change, edited.file) : former;
    if (!change.dateCreated) {
        const bool isCopy = shown != 0 && shown == convCFDateRefToTamblorTime(former);
        if (isCopy && taken.isValid() && taken != former)
            setDateCreated(dateCreatedBefore(change).value_or(taken), edited);
        return;
    }
    const QDateTime &date = *change.dateCreated;
    if (shown != 0 && shown == convCFDateRefToTamblorTime(date))
        return; // XMP may have the same date with a time zone, or only the year
    // Catalogs store this date without seconds. If it is the capture date, the file has them.
    const bool isCaptureDate = date.addSecs(taken.time().second()) == taken;
    setDateCreated(isCaptureDate ? taken : date, edited);
}
