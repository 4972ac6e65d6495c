/*
 * Translates simple requests, such as a rating, a date or a list of people, into a MetadataChange
 * and hands it to writeMetadata(), which does the writing. Values that a call doesn't mention stay
 * out of the change. The functions return the error of writeMetadata() or the values that it
 * reports back. An unknown field or an invalid date is turned down before that call, so the file
 * isn't touched.
 */
#include "metadata/writing/xmpwriter.h"

#include "catalog/database/database.h"
#include "catalog/items/itemchange.h"
#include "catalog/records/metadatafields.h"
#include "core/text/stringutils.h"
#include "metadata/writing/metadatawriter.h"

namespace {
ListChange listChange(const QStringList &entries, ListEdit edit)
{
    if (edit == ListEdit::Remove)
        return {.remove = entries};
    return {.replaces = edit == ListEdit::Replace, .add = entries};
}

// Returns a value for every form, so the caller may dereference the result without a test. For
// keywords and people, `true` means that the entries replace the old list. Forms without a case of
// their own become a text under the field's code.
std::optional<MetadataChange> changeOfField(const MetadataField &field, const QString &text)
{
    switch (field.form) {
    case MetadataField::Form::Keywords:
        return MetadataChange{.keywords = {true, listOfPreset(text)}};
    case MetadataField::Form::People:
        return MetadataChange{.people = {true, listOfPreset(text)}};
    case MetadataField::Form::Label:
        return MetadataChange{.label = text};
    default:
        return MetadataChange{.texts = {{field.code, text}}};
    }
}

QString writeAnnotations(const QString &path, const QMap<QString, QString> &annotations, Result *error)
{
    const MetadataWritten written = writeMetadata(path, {.annotations = annotations});
    *error = written.error;
    return written.annotations.value_or(QString());
}
}

Result addXMPFieldToFile(const QString &path, const QString &text, int field)
{
    const MetadataField *known = metadataFieldOfWriter(field);
    return known ? Result(writeMetadata(path, *changeOfField(*known, text)).error) : Result::Failed;
}

Result writeXMPPlaceInfoToFile(const QString &path, const std::optional<QString> &location,
    const std::optional<QString> &city, const std::optional<QString> &state,
    const std::optional<QString> &country)
{
    MetadataChange change;
    const auto add = [&](int code, const std::optional<QString> &text) {
        // No value leaves the field out of the change, whereas an empty string is passed on as its
        // new text.
        if (text)
            change.texts.insert(code, *text);
    };
    add(IptcText::SubLocation, location);
    add(IptcText::City, city);
    add(IptcText::State, state);
    add(IptcText::Country, country);
    return writeMetadata(path, change).error;
}

Result setXMPRating(const QString &path, int rating)
{
    return writeMetadata(path, {.rating = rating}).error;
}

Result setXMPCreationDate(const QString &path, const KVDateTimeRec &date)
{
    const QDateTime civil =
        civilDateTime(date.year, date.month, date.day, date.hour, date.minute, date.second);
    // Zeros for year, month and day ask for removal, whatever the time is, and are passed on as a
    // null QDateTime. Any other date that isn't valid is refused.
    const bool isRemoval = date.year == 0 && date.month == 0 && date.day == 0;
    if (!civil.isValid() && !isRemoval)
        return Result::BadParameter;
    return writeMetadata(path, {.dateCreated = isRemoval ? QDateTime() : civil}).error;
}

Result xmpWriteMultiple(const QString &path, const QString &preset)
{
    constexpr qsizetype shortestPreset = 10;
    // Anything shorter succeeds without touching the file: nine characters write nothing.
    if (preset.size() < shortestPreset)
        return Result::Ok;
    MetadataChange change = changeOfPreset(preset);
    // These aren't in XMP. The code that copies items writes them separately.
    change.captureDate.reset();
    change.position.reset();
    change.albums = {};
    return writeMetadata(path, change).error;
}

// `hierarchical` must not be null. It is overwritten on each call, with an empty list if no
// hierarchical keywords were reported.
std::optional<QStringList> editXMPKeywords(
    const QString &path, const QStringList &keywords, QStringList *hierarchical, ListEdit edit)
{
    const MetadataWritten written = writeMetadata(path, {.keywords = listChange(keywords, edit)});
    *hierarchical = written.hierarchicalKeywords.value_or(QStringList());
    return written.keywords;
}

std::optional<QStringList> editXMPPersons(const QString &path, const QStringList &people, ListEdit edit)
{
    return writeMetadata(path, {.people = listChange(people, edit)}).people;
}

Result xmpSetPersonList(const QString &path, const QStringList &people)
{
    return writeMetadata(path, {.people = {true, people}}).error;
}

QString xmpWriterSetCustomField(const QString &path, const QString &name, const QString &value, Result *error)
{
    return writeAnnotations(path, {{name, value}}, error);
}

QString xmpWriterMergeAnnotations(const QString &path, const QString &lines, Result *error)
{
    VXCoreDatabase *database = VXCoreDatabase::instance();
    const QStringList names = database ? database->annoationsFieldNames() : QStringList();
    QMap<QString, QString> annotations;
    for (const QString &line : componentLines(lines)) {
        // Names that the database doesn't list are dropped, which means all of them if there is no
        // database. If several lines have the same name, the last one wins.
        if (const QString name = annotationFieldName(line); names.contains(name))
            annotations.insert(name, annotationFieldValue(line));
    }
    return writeAnnotations(path, annotations, error);
}
