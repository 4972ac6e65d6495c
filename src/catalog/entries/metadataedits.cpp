/*
 * Applies one metadata change to three stored parts of an item inside a single editItem() call:
 * the IPTC record, the Exif record, then the details. Each record is decoded, given the requested
 * values, overlaid with what was found in the file for the edited fields, and encoded again. Undo
 * needs extra care: former lists come back, and a record that the change had created goes away
 * again. The steps return an error code, and the first failure skips the rest.
 */
#include "catalog/entries/metadataedits.h"

#include "catalog/contents/readagain.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/records/exifvalues.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/knowntexts.h"
#include "catalog/records/metadatafields.h"
#include "core/text/stringutils.h"

#include <cmath>

namespace {
constexpr int highestRating = 5;

// An altitude that is 0 or not finite leaves the old one alone. Otherwise the sign goes into the
// flag and the fraction is dropped: -12.7 becomes 12 with the flag set. The limit must come before
// the cast, because converting a larger double to quint16 is undefined; 70000 becomes 65535.
void setView(exifDataRecord &exif, const ExifPosition &position)
{
    if (position.altitude != 0 && std::isfinite(position.altitude)) {
        exif.exifGPSBelowTheSea = position.altitude < 0;
        exif.exifGPSAltitude = makeRational(quint16(qMin(std::abs(position.altitude), 65535.0)), 1);
    }
    // 0 keeps the old direction, but a value out of range resets it: 271.8 is stored as 271, 360.5
    // as 360, and -5 or 400 as 0.
    if (position.azimuth != 0)
        exif.exifGPSAzimuth =
            position.azimuth > 0 && position.azimuth < 361 ? std::trunc(position.azimuth) : 0;
}

// The letters must follow the coordinates, because each assignment replaces the whole value,
// letter included. Latitude -33.5 gets 'S'; exactly 0 counts as north or east.
void setPosition(exifDataRecord &exif, const ExifPosition &position)
{
    exif.exifGPSVersion = 1;
    exif.exifGPSLattitude = exifConvertDoubleToCoordinates(position.latitude);
    exif.exifGPSLattitude.reference = position.latitude < 0 ? 'S' : 'N';
    exif.exifGPSLongitude = exifConvertDoubleToCoordinates(position.longitude);
    exif.exifGPSLongitude.reference = position.longitude < 0 ? 'W' : 'E';
}

// True if this undoes a change, and the item had no such data before it.
bool wasMissing(const MetadataChange &change, bool FormerLists::*had)
{
    return change.takesBack && !(change.takesBack->lists.*had);
}

// Removing a position from an item without Exif data changes nothing, so changeExif() doesn't
// create a record for it.
bool concernsExif(const MetadataChange &change, const QByteArray &record)
{
    return change.captureDate || change.position || !change.exifTexts.isEmpty()
        || (change.removesPosition && !record.isEmpty());
}

void takeFound(exifDataRecord &exif, const exifDataRecord &found, const MetadataChange &change)
{
    // Only the keys matter here: the file's text replaces the requested one even if it's different
    // or empty, and slots that weren't edited keep the catalog's text.
    for (const ExifText::Code slot : change.exifTexts.keys())
        exif.exifStrings.at(size_t(slot)) = found.exifStrings.at(size_t(slot));
    if (change.captureDate)
        exif.exifDateTime = found.exifDateTime;
    if (!change.position && !change.removesPosition)
        return;
    // These values are taken as a group, also after a removal. If the file still has a position,
    // the catalog gets it back.
    exif.exifGPSVersion = found.exifGPSVersion;
    exif.exifGPSLattitude = found.exifGPSLattitude;
    exif.exifGPSLongitude = found.exifGPSLongitude;
    exif.exifGPSAltitude = found.exifGPSAltitude;
    exif.exifGPSBelowTheSea = found.exifGPSBelowTheSea;
    exif.exifGPSAzimuth = found.exifGPSAzimuth;
}

int changeExif(ItemEditor &editor, const MetadataChange &change, const MetadataWritten &written)
{
    const QByteArray old = editor.field(ItemField::Exif);
    if (!concernsExif(change, old))
        return Result::Ok;
    // A field that can't be decoded starts as a blank record. Version 0 is raised to 1, and higher
    // versions stay.
    exifDataRecord exif = exifDataRecord::decode(old).value_or(exifDataRecord());
    exif.exifVersion = qMax(exif.exifVersion, 1u);
    for (const auto &[slot, text] : change.exifTexts.asKeyValueRange())
        exif.exifStrings.at(size_t(slot)) = text;
    if (change.captureDate)
        exif.exifDateTime = convCFDateRefToTamblorTime(*change.captureDate);
    // This precedes the new position, so a change that removes one and sets another ends with the
    // new one.
    if (change.removesPosition) {
        exif.exifGPSVersion = 0; // without it, none of the position's values are stored
        exif.exifGPSLattitude = exif.exifGPSLongitude = {};
        exif.exifGPSAltitude = 0;
        exif.exifGPSBelowTheSea = false;
        exif.exifGPSAzimuth = 0;
    }
    // With keepsPlace, the stored coordinates stay, and only altitude and direction can change.
    if (change.position && !change.keepsPlace)
        setPosition(exif, *change.position);
    if (change.position)
        setView(exif, *change.position);
    // This follows the edits, so that the file's values win. If there is no record to decode, the
    // requested values stand.
    if (const auto found = exifDataRecord::decode(written.found.exif))
        takeFound(exif, *found, change);
    editor.setFlag(ItemFlag::HasMetadata, true);
    const QByteArray packed = exif.encode();
    // When undo leaves nothing but the version in a record that the change had created, the field
    // is emptied. If the record has gained other values since, the bytes differ and it stays.
    const bool isLeftover =
        wasMissing(change, &FormerLists::hadExif) && packed == exifDataRecord{.exifVersion = 1}.encode();
    return editor.setField(ItemField::Exif, isLeftover ? QByteArray() : packed);
}

void changeLists(iptcFullData &iptc, const MetadataChange &change, const MetadataWritten &written)
{
    QString &plain = iptc.texts[IptcText::Keywords], &paths = iptc.hierarchicalKeywords;
    // Undo restores the former lists, unless another program has changed the file.
    const FormerLists former = written.isRestored ? change.takesBack->lists : FormerLists();
    const FormerLists seen = written.hasOtherChanges ? change.seenLists : FormerLists();
    if (change.changesKeywords()) {
        KeywordsAndPaths keywords{seen.keywords.value_or(componentLines(plain)),
            seen.hierarchicalKeywords.value_or(componentLines(paths))};
        // Both lists are edited together but restored separately: if only former.keywords has a
        // value, the paths still get the edited result.
        keywords.change(change);
        plain = former.keywords.value_or(keywords.plain).join('\n');
        paths = former.hierarchicalKeywords.value_or(keywords.paths).join('\n');
    }
    if (!change.people.isEmpty()) {
        const QStringList people = seen.people.value_or(componentLines(iptc.persons));
        iptc.persons =
            former.people.value_or(changedList(people, change.people, Qt::CaseInsensitive)).join('\n');
    }
    if (!change.annotations.isEmpty()) {
        const QString lines = seen.annotations ? seen.annotations->join('\n') : iptc.customFields;
        iptc.customFields = former.annotations ? former.annotations->join('\n')
                                               : changedAnnotations(lines, change.annotations);
    }
}

void takeFound(iptcFullData &iptc, iptcFullData found, const MetadataChange &change)
{
    for (const int code : change.texts.keys()) {
        if (QString *text = iptc.text(code))
            *text = *found.text(code);
    }
    if (change.changesKeywords()) {
        iptc.texts[IptcText::Keywords] = found.texts[IptcText::Keywords];
        iptc.hierarchicalKeywords = found.hierarchicalKeywords;
    }
    if (!change.people.isEmpty())
        iptc.persons = found.persons;
    if (!change.annotations.isEmpty())
        iptc.customFields = found.customFields;
}

// Catalogs take the capture date for a missing date created, so a correction applies to both.
std::optional<QDateTime> newDateCreated(const MetadataChange &change, TMTime former, const ItemEditor &editor)
{
    // An explicit date created takes precedence. Without a new capture date or a former date
    // created, there is no copy to correct.
    if (change.dateCreated || !change.captureDate || former == 0)
        return change.dateCreated;
    const auto exif = exifDataRecord::decodeNumbers(editor.field(ItemField::Exif));
    if (!exif || exif->exifDateTime != former) // it isn't a copy
        return {};
    if (change.takesBack)
        return change.takesBack->lists.dateCreated;
    // An invalid capture date means that it was removed; the date created then stays as it is.
    return change.captureDate->isValid() ? change.captureDate : std::nullopt;
}

int changeIptc(ItemEditor &editor, const MetadataChange &change, const MetadataWritten &written)
{
    const QByteArray old = editor.field(ItemField::Iptc);
    iptcFullData iptc = iptcFullData::decode(old).value_or(iptcFullData());
    // Must be determined before changeExif() runs, because it compares the date created with the
    // capture date still in the Exif field.
    const auto dateCreated = newDateCreated(change, iptc.dateCreated, editor);
    bool concernsRecord = change.rating || dateCreated || change.changesKeywords() || !change.people.isEmpty()
        || !change.annotations.isEmpty();
    // Texts without a place in this record don't count as a change to it; changeDetails() stores
    // those that belong to the details.
    for (const auto &[code, text] : change.texts.asKeyValueRange()) {
        if (QString *stored = iptc.text(code)) {
            *stored = text;
            concernsRecord = true;
        }
    }
    if (!concernsRecord)
        return Result::Ok;
    changeLists(iptc, change, written);
    // Out-of-range ratings are clamped: 7 is stored as 5, and -1 as 0.
    if (change.rating)
        iptc.rating = qBound(0, *change.rating, highestRating);
    const std::optional<iptcFullData> found = iptcFullData::decode(written.found.iptc);
    if (dateCreated)
        iptc.dateCreated = found ? found->dateCreated : convCFDateRefToTamblorTime(*dateCreated);
    if (found)
        takeFound(iptc, *found, change);
    const QByteArray packed = iptc.encode();
    editor.setFlag(ItemFlag::HasMetadata, true);
    // If an existing record loses its last value, a record without values replaces it, so the
    // field doesn't look as if there had never been one. Undoing the change that created the
    // record does empty the field.
    const bool staysWithoutValues =
        packed.isNull() && !old.isEmpty() && !wasMissing(change, &FormerLists::hadIptc);
    return editor.setField(ItemField::Iptc, staysWithoutValues ? iptcGetEmptyData() : packed);
}

int changeDetails(ItemDetails &details, const MetadataChange &change, const MetadataWritten &written)
{
    // The size and date don't tell this if another program then restores the file.
    const bool isPartlyNew = written.hasOtherChanges && !written.found.iptc.isEmpty();
    // From here on, `error` keeps the first failure, and the later steps test it before they store
    // anything.
    int error = isPartlyNew ? details.setData(mustBeReadAgain, findingsAreOld) : int(Result::Ok);
    for (const auto &[code, text] : change.texts.asKeyValueRange()) {
        const MetadataField *field = metadataField(code);
        if (field && field->detail && !error)
            error = details.setText(*field->detail, text);
    }
    if (change.lens && !error)
        error = details.setText(ItemDetail::LensName, *change.lens);
    if (!change.captureDate || error)
        return error;
    // The file's own capture date takes precedence over the requested one if its Exif data was
    // read.
    if (!written.found.exif.isEmpty())
        return details.setData(ItemDetail::CaptureDate, written.found.details.view(ItemDetail::CaptureDate));
    // Removed first, so that no old value remains if the new date is invalid or if undo returns to
    // a state without this detail.
    details.remove(ItemDetail::CaptureDate);
    return change.captureDate->isValid() && !wasMissing(change, &FormerLists::hadSeconds)
        ? details.setNumber(ItemDetail::CaptureDate, convNSDateToTMLongDateTime(*change.captureDate))
        : Result::Ok;
}
}

Result dbChangeCatItemMetadata(
    quint32 catalog, quint32 item, const MetadataChange &change, const MetadataWritten &written)
{
    const Result error = editItem(catalog, item, [&](ItemEditor &editor) {
        if (const int failure = changeIptc(editor, change, written)) // needs the former capture date
            return failure;
        if (const int failure = changeExif(editor, change, written))
            return failure;
        // Must follow changeIptc(), because the file's texts are compared with the edited record,
        // not with the former one.
        if (written.textsInFile) {
            KnownTexts texts(editor.field(ItemField::Iptc), {});
            texts.inFile = *written.textsInFile;
            if (const int failure = editor.setField(textsInFileField, texts.differentInFile()))
                return failure;
        }
        return editor.editDetails([&](ItemDetails &details) {
            if (written.textsInFile)
                details.remove(fileHasLostTexts); // textsInFileField replaces it
            return changeDetails(details, change, written);
        });
    });
    // With other changes in the file, the old size and date stay, so the file still differs from
    // what the catalog knows. A failure is ignored because the metadata is already stored.
    if (!error && !written.hasOtherChanges)
        dbUpdateDatesAndSizesForItem(catalog, item).ignore("the file may not be available");
    return error;
}
