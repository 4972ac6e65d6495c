/*
 * Finds the places that repeat a field's old text and puts the new text into the caller's edit
 * object. One table serves both functions: rows with a schema go to XmpEdit, the others are tags
 * for ToolEdit. A stored value counts as a copy only if it matches the old text in that row's
 * form, so meta and file must still hold the old values.
 */
#include "metadata/writing/textcopies.h"

#include "metadata/writing/tooledit.h"
#include "metadata/writing/toolfile.h"
#include "metadata/writing/xmpedit.h"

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
    // The index is the number of stars, so "3" gives "50". Empty text counts as 0, and above 5 the
    // result is empty.
    static const QStringList percentOfStars = {"0", "1", "25", "50", "75", "99"};
    return form == CopyForm::Percent ? percentOfStars.value(text.toInt()) : text;
}

bool isCopy(QString found, const QString &text)
{
    // simplified() keeps zeros, so they would prevent a match.
    found.remove(QChar()); // gThumb ends texts with a zero
    return !found.isEmpty() && found.simplified() == text.simplified();
}
}

void editXmpCopiesOfText(
    const MetadataField &field, const QString &old, const QString &text, const XmpMeta &meta, XmpEdit &edit)
{
    for (const auto &[code, schema, name, form] : copies) {
        if (code != field.code || !schema)
            continue;
        const bool isLocalized = form == CopyForm::Localized;
        const auto found = isLocalized ? meta.localizedText(schema, name) : meta.property(schema, name);
        // A missing property becomes empty text, which is never a copy, so no new property is
        // added.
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
        // This tests the text before its conversion, because inForm() would turn an empty rating
        // into "0" instead of removing the tag.
        if (isCopy(file.value(tag), inForm(form, old)))
            edit.set(tag, text.isEmpty() ? QStringList() : QStringList{inForm(form, text)});
    };
    if (field.exifTwin)
        editCopy(field.exifTwin, CopyForm::Text);
    // From 4 to 5 stars, a RatingPercent of "75" becomes "99", but "80" stays.
    for (const TextCopy &copy : copies) {
        if (copy.field == field.code && !copy.schema)
            editCopy(copy.name, copy.form);
    }
}
