#include "metadata/writing/textedits.h"

#include "catalog/records/metadatafields.h"
#include "catalog/records/stringtypes.h"
#include "core/text/stringutils.h"
#include "metadata/client/writingprefs.h"
#include "metadata/writing/editedmetadata.h"
#include "metadata/xmp/xmplabels.h"
#include "metadata/xmp/xmpreading.h"

using namespace XmpSchema;

namespace {
enum class CopyForm { Text, Localized, Percent };

constexpr struct TextCopy {
    int field; // a MetadataField::code
    const char *schema; // null if the copy isn't in XMP
    const char *name; // in XMP, or exiftool's name
    CopyForm form = CopyForm::Text;
} copies[] = {
    {IptcText::Caption, exif, "UserComment", CopyForm::Localized},
    {IptcText::Caption, acdsee, "notes"},
    {IptcText::Caption, nullptr, "ExifIFD:UserComment"},
    {IptcText::Caption, nullptr, "IFD0:XPComment"},
    {IptcText::Caption, nullptr, "File:Comment"},
    {IptcText::ObjectName, acdsee, "caption"},
    {IptcText::ObjectName, nullptr, "IFD0:XPTitle"},
    {IptcText::Rating, acdsee, "rating"},
    {IptcText::Rating, microsoftPhoto, "Rating", CopyForm::Percent},
    {IptcText::Rating, nullptr, "IFD0:Rating"},
    {IptcText::Rating, nullptr, "IFD0:RatingPercent", CopyForm::Percent},
};

QString inForm(CopyForm form, const QString &text)
{
    static const QStringList percentOfStars = {"0", "1", "25", "50", "75", "99"};
    return form == CopyForm::Percent ? percentOfStars.value(text.toInt()) : text;
}

bool isCopy(QString found, const QString &text)
{
    found.remove(QChar()); // gThumb ends texts with a zero
    return !found.isEmpty() && found.simplified() == text.simplified();
}

void editXmpCopiesOfText(
    const MetadataField &field, const QString &old, const QString &text, const XmpMeta &meta, XmpEdit &edit)
{
    for (const auto &[code, schema, name, form] : copies) {
        if (code != field.code || !schema)
            continue;
        const bool isLocalized = form == CopyForm::Localized;
        const auto found = isLocalized ? meta.localizedText(schema, name) : meta.property(schema, name);
        if (!isCopy(found.value_or(QString()), inForm(form, old)))
            continue;
        if (isLocalized)
            edit.setLocalizedValue(schema, name, text);
        else
            edit.setValue(schema, name, inForm(form, text));
    }
}

void editExifCopiesOfText(
    const MetadataField &field, const QString &old, const QString &text, const ToolFile &file, ToolEdit &edit)
{
    const auto editCopy = [&](const char *tag, CopyForm form) {
        if (isCopy(file.value(tag), inForm(form, old)))
            edit.set(tag, text.isEmpty() ? QStringList() : QStringList{inForm(form, text)});
    };
    if (field.exifTwin)
        editCopy(field.exifTwin, CopyForm::Text);
    for (const TextCopy &copy : copies) {
        if (copy.field == field.code && !copy.schema)
            editCopy(copy.name, copy.form);
    }
}

// Each line is one creator. The new ones take the place of those that people saw, and the others stay.
void setCreators(
    const MetadataField &field, const QStringList &seen, const QString &text, EditedMetadata &edited)
{
    const QStringList creators = componentLines(text);
    const auto withNewOnes = [&](const QStringList &former) {
        return changedList(creators + changedList(former, {.remove = seen}), {});
    };
    const QStringList inXmp = edited.meta.items(XmpSchema::dc, "creator"),
                      inIptc = edited.iptc->values(field.iptcTwin);
    const QStringList now = withNewOnes(inXmp.isEmpty() ? inIptc : inXmp);
    edited.written.formerTexts.insert(field.code, seen.join('\n'));
    edited.xmp->setList(XmpSchema::dc, "creator", now);
    // If IPTC has none of the creators that people saw, it's an outdated copy.
    const bool isOutdated = !inXmp.isEmpty() && changedList(inIptc, {.remove = seen}).size() == inIptc.size();
    if (edited.place.isInside()
        && !edited.iptc->replaceTexts(
            field.iptcTwin, isOutdated ? inIptc : seen, isOutdated ? now : creators))
        edited.isOnlyInXmp = true;
    constexpr char separator[] = "; "; // in EXIF, all creators are in one text
    const QStringList inExif = edited.file.value(field.exifTwin).split(separator, Qt::SkipEmptyParts);
    const bool isCopy = !seen.isEmpty() && changedList(seen, {.remove = inExif}).isEmpty();
    const QString artist = withNewOnes(inExif).join(separator);
    if (edited.place.isInside() && isCopy)
        edited.tags.set(field.exifTwin, artist.isEmpty() ? QStringList() : QStringList{artist});
}

void setText(const MetadataField &field, const QString &text, EditedMetadata &edited)
{
    // If XMP has no value, the toolkit and the readers use the one in IPTC.
    QString old = edited.xmp->text(field);
    if (old.isEmpty() && field.iptcTwin)
        old = edited.iptc->values(field.iptcTwin).value(0);
    // The toolkit uses a text in EXIF only if the file has XMP. So unless people saw that text in this field,
    // it isn't what they replace.
    const QString inExif = field.exifTwin ? edited.file.value(field.exifTwin) : QString();
    if (old.isEmpty()
        && (text.isEmpty() || edited.change.seenTexts.value(field.code).simplified() == inExif.simplified()))
        old = inExif;
    if (field.form == MetadataField::Form::FirstOfList)
        return setCreators(
            field, componentLines(edited.change.seenTexts.value(field.code, old)), text, edited);
    // Another program may have changed only the copy in IPTC, which can be cut off.
    const QString inIptc = field.iptcTwin ? edited.iptc->values(field.iptcTwin).value(0) : QString();
    const bool isIptcNewer = edited.isIptcPreferred() && !old.startsWith(inIptc);
    const QString shown = isIptcNewer ? inIptc : old;
    const QString seen = edited.change.seenTexts.value(field.code);
    if (edited.change.renamesTexts && !shown.isEmpty() && shown.simplified() != seen.simplified()) {
        edited.written.keptTexts.append(field.code);
        return;
    }
    edited.written.formerTexts.insert(field.code, shown);
    if (field.code == IptcText::Caption && isQuickTimeFile(edited.path)
        && Prefs::writeMOVCaptionForApplePhotos.get()) {
        edited.tags.set("ItemList:Description", text.isEmpty() ? QStringList() : QStringList{text});
        if (old.isEmpty()) // an old caption in XMP would hide the new one
            return;
    }
    edited.xmp->setText(field, text);
    if (field.iptcTwin)
        edited.setIptc(field.iptcTwin, text);
    if (old.trimmed().isEmpty() || text == old)
        return;
    editXmpCopiesOfText(field, old, text, edited.meta, *edited.xmp);
    if (edited.place.isInside()) // a sidecar hides the copies in the file, so that stays unchanged
        editExifCopiesOfText(field, old, text, edited.file, edited.tags);
}
}

Result editTexts(EditedMetadata &edited)
{
    const MetadataChange &change = edited.change;
    for (const auto &[code, text] : change.texts.asKeyValueRange()) {
        const MetadataField *field = metadataField(code);
        if (!field)
            return Result::Failed;
        setText(*field, text, edited);
    }
    if (change.rating)
        setText(*metadataField(IptcText::Rating), QString::number(qBound(0, *change.rating, 5)), edited);
    if (change.label) {
        edited.written.formerLabel = xmpGetLabel(edited.meta).value_or(QString());
        setText(*metadataField(StringType::Label), *change.label, edited);
        // digiKam reads this before the name, so it is written only if digiKam needs it.
        if (edited.meta.has(digiKam, "ColorLabel") || digiKamNeedsNumberOf(*change.label))
            edited.xmp->setValue(digiKam, "ColorLabel", QString::number(digiKamLabel(*change.label)));
    }
    return Result::Ok;
}
