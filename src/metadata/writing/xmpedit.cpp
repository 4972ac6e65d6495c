/*
 * Applies edits to an XmpMeta at once and records, for each change, the exiftool options that do
 * the same in a file. The setters for texts and lists compare with the old value first, so an
 * unchanged value leaves no entry in m_changes. Tag names come from the field or from toolTagOf().
 * Once the edits are made, toolArguments() returns the options in the order of the edits, and
 * isIn() compares the recorded values with XMP read from elsewhere.
 */
#include "metadata/writing/xmpedit.h"

#include "metadata/tags/exiftool.h"
#include "metadata/xmp/xmpfields.h"

namespace {
constexpr char defaultItem[] = "[?xml:lang=\"x-default\"]";

// Turns the ISO form used in XMP into exiftool's: "2024-05-01T10:20:30-03:00" becomes "2024:05:01
// 10:20:30-03:00". Only the first ten characters get colons.
QString dateForTool(const QString &date)
{
    constexpr qsizetype endOfDay = 10; // a time zone may contain a minus sign
    return date.left(endOfDay).replace('-', ':') + date.mid(endOfDay).replace('T', ' ');
}

// XML allows no other control characters, and would convert other line breaks to "\n".
QString textForXmp(QString text)
{
    // Pairs go first, otherwise "\r\n" would become two line breaks.
    text.replace("\r\n", "\n").replace('\r', '\n');
    text.removeIf([](QChar sign) { return sign < u' ' && sign != '\n' && sign != '\t'; });
    return text;
}

// Returns exiftool's names for XMP values that aren't fields of the program.
QString toolTagOf(const char *schema, const QByteArray &name)
{
    static constexpr struct {
        const char *schema;
        const char *group;
    } table[] = {
        {XmpSchema::dc, "XMP-dc:"},
        {XmpSchema::pdf, "XMP-pdf:"},
        {XmpSchema::exif, "XMP-exif:"},
        {XmpSchema::lightroom, "XMP-lr:"},
        {XmpSchema::iptcExtension, "XMP-iptcExt:"},
        {XmpSchema::expressionMedia, "XMP-expressionmedia:"},
        {XmpSchema::mediaPro, "XMP-mediapro:"},
        {XmpSchema::digiKam, "XMP-digiKam:"},
        {XmpSchema::microsoftPhoto, "XMP-microsoft:"},
        {XmpSchema::acdsee, "XMP-acdsee:"},
    };
    if (!strcmp(schema, XmpSchema::microsoftPhoto) && name == "Rating")
        return "XMP-microsoft:RatingPercent";
    // The schema must have a row in the table. A new one for setList(), setValue(),
    // setLocalizedValue() or remove() has to be added there first.
    const auto row =
        std::ranges::find_if(table, [&](const auto &row) { return !strcmp(row.schema, schema); });
    return row->group + name.first(1).toUpper() + name.sliced(1);
}

// The standard has two names for these texts, and the toolkit hides the second one. If a program has written
// both, the second one must not keep the old text.
QStringList removalOfSecondName(const QString &tag, const QString &old)
{
    static const QHash<QString, QString> secondNames = {
        {"XMP-dc:Description", "XMP-tiff:ImageDescription"}, {"XMP-dc:Rights", "XMP-tiff:Copyright"}};
    const QString second = secondNames.value(tag);
    if (second.isEmpty() || old.isEmpty())
        return {};
    return {'-' + second + "-x-default-=" + exifToolEntities(old)};
}

// The lists in which programs name the faces in a photo.
constexpr struct FaceList {
    const char *schema;
    const char *path;
    const char *name; // of a face
    const char *toolTag;

    // XMP counts items from 1: face 2 of the first list has the path
    // "mwg-rs:Regions/mwg-rs:RegionList[2]/mwg-rs:Name".
    QByteArray pathOfName(int face) const { return path + ('[' + QByteArray::number(face) + "]/") + name; }
} faceLists[] = {
    {XmpSchema::regions, "mwg-rs:Regions/mwg-rs:RegionList", "mwg-rs:Name", "XMP-mwg-rs:RegionName"},
    {XmpSchema::microsoftRegions, "MP:RegionInfo/MPRI:Regions", "MPReg:PersonDisplayName",
        "XMP-MP:RegionPersonDisplayName"},
};

// Keeps an empty string for a face without a name, so that the position in the result gives the
// face's index. renameFaces() relies on that when it counts.
QStringList faceNames(const XmpMeta &meta, const FaceList &list)
{
    QStringList names;
    for (int face = 1; face <= meta.itemCount(list.schema, list.path); ++face)
        names.append(meta.property(list.schema, list.pathOfName(face)).value_or(QString()));
    return names;
}
}

XmpEdit::XmpEdit(XmpMeta &meta, Emptied emptied)
    : m_meta(meta)
    , m_emptied(emptied)
{
}

// "-TAG=" removes a value, "-TAG^=" writes an empty one.
QString XmpEdit::toolAssignment(const QString &tag, const QString &value) const
{
    const bool staysEmpty = value.isEmpty() && m_emptied == Emptied::Kept;
    return '-' + tag + (staysEmpty ? "^=" : "=") + exifToolEntities(value);
}

QString XmpEdit::text(const MetadataField &field) const
{
    return fieldInXmp(field).text(m_meta).value_or(QString());
}

void XmpEdit::setText(const MetadataField &field, const QString &value)
{
    const QString text = textForXmp(value);
    const auto &[_, schema, path] = fieldInXmp(field);
    if (field.form == MetadataField::Form::LocalizedText) {
        setLocalized(schema, path, field.exifToolTag, text);
    } else {
        setPlainText(schema, path, field.exifToolTag, text);
        // The XMP keeps the ISO date; only the option is rewritten. setPlainText() adds nothing
        // for an unchanged date, so the last entry may belong to another field, whose options the
        // comparison of paths protects.
        if (field.form == MetadataField::Form::Date && !m_changes.empty() && m_changes.back().path == path)
            m_changes.back().toolArguments = {toolAssignment(field.exifToolTag, dateForTool(text))};
    }
}

void XmpEdit::setPlainText(
    const QByteArray &schema, const QByteArray &path, const QString &tag, const QString &text)
{
    const std::optional<QString> old = m_meta.property(schema, path);
    const bool staysEmpty = text.isEmpty() && m_emptied == Emptied::Kept;
    // An equal text means no change, except that an existing empty value must go with
    // Emptied::Removed. A missing value and an empty text mean no change either, except that
    // Emptied::Kept has to create an empty value.
    if (old ? *old == text && (!text.isEmpty() || staysEmpty) : text.isEmpty() && !staysEmpty)
        return;
    m_meta.remove(schema, path); // it could be of another kind
    if (!text.isEmpty() || staysEmpty)
        m_meta.setProperty(schema, path, text);
    m_changes.push_back({Form::Text, schema, path, {toolAssignment(tag, text)}});
}

void XmpEdit::setLocalized(
    const QByteArray &schema, const QByteArray &name, const QString &tag, const QString &text)
{
    const std::optional<QString> old = m_meta.localizedText(schema, name);
    // With texts for x-default and "de", emptying the field leaves an empty x-default and the
    // German text, even with Emptied::Removed.
    const bool hasTranslations =
        m_meta.itemCount(schema, name) > 1 || !m_meta.has(schema, name + defaultItem);
    // Otherwise, readers would show the text in the next language.
    const bool staysEmpty = text.isEmpty() && (m_emptied == Emptied::Kept || (old && hasTranslations));
    if (old ? *old == text && (!text.isEmpty() || staysEmpty) : text.isEmpty() && !staysEmpty)
        return;
    const bool goes = text.isEmpty() && !staysEmpty;
    if (!old || goes)
        m_meta.remove(schema, name); // it could be of another kind
    if (!goes)
        m_meta.setLocalizedText(schema, name, text);
    // Without a language, the option removes the text in all languages; with "-x-default", it
    // leaves translations alone. For "Sea" it is "-XMP-dc:Description-x-default^=Sea".
    const QString assignment = '-' + tag + (goes ? "=" : "-x-default^=") + exifToolEntities(text);
    m_changes.push_back({Form::Localized, schema, name,
        QStringList{assignment} + removalOfSecondName(tag, old.value_or(QString()))});
}

void XmpEdit::setList(const char *schema, const char *name, const QStringList &wanted)
{
    QStringList items;
    for (const QString &item : wanted)
        items.append(textForXmp(item));
    items.removeAll(QString());
    const bool staysEmpty = items.isEmpty() && m_emptied == Emptied::Kept;
    // The order counts, so a mere rearrangement is written too. With Emptied::Kept, an empty list
    // must already exist to count as unchanged.
    if (m_meta.items(schema, name) == items && (!staysEmpty || m_meta.has(schema, name)))
        return;
    const bool isOrdered = !strcmp(name, "creator") || !strcmp(name, "TagsList");
    const auto order = isOrdered ? XmpMeta::ItemOrder::Kept : XmpMeta::ItemOrder::Any;
    // The "-" only brings the list into being if it has to stay empty.
    m_meta.setItems(schema, name, staysEmpty ? QStringList{"-"} : items, order);
    if (staysEmpty)
        m_meta.remove(schema, name + QByteArray("[1]")); // leaves an empty list
    const QString tag = toolTagOf(schema, name);
    QStringList arguments;
    // exiftool gathers assignments to the same list tag and replaces the old items with them. The
    // items "a" and "b" of dc's subject give "-XMP-dc:Subject=a" and "-XMP-dc:Subject=b".
    for (const QString &item : std::as_const(items))
        arguments.append(toolAssignment(tag, item));
    if (items.isEmpty())
        arguments.append(toolAssignment(tag, {}));
    m_changes.push_back({Form::List, schema, name, arguments});
}

void XmpEdit::setValue(const char *schema, const char *name, const QString &text)
{
    setPlainText(schema, name, toolTagOf(schema, name), text);
}

void XmpEdit::setLocalizedValue(const char *schema, const char *name, const QString &text)
{
    setLocalized(schema, name, toolTagOf(schema, name), text);
}

void XmpEdit::renameFaces(const QStringList &names, const QString &newName)
{
    const QString wanted = textForXmp(newName);
    for (const FaceList &list : faceLists) {
        QStringList arguments;
        int face = 0;
        for (const QString &name : faceNames(m_meta, list)) {
            ++face;
            // The search ignores case, but only a face with exactly the new name is skipped, so
            // "anna" can become "Anna".
            if (name == wanted || !names.contains(name, Qt::CaseInsensitive))
                continue;
            m_meta.remove(list.schema, list.pathOfName(face));
            // Uses the spelling found in the XMP, not the one in `names`, because exiftool deletes
            // only a matching value.
            arguments.append('-' + QString(list.toolTag) + "-=" + exifToolEntities(name));
            if (wanted.isEmpty())
                continue;
            m_meta.setProperty(list.schema, list.pathOfName(face), wanted);
            // exiftool puts the new name in the place of the old one.
            arguments.append('-' + QString(list.toolTag) + "+=" + exifToolEntities(wanted));
        }
        if (!arguments.isEmpty())
            m_changes.push_back({Form::Faces, list.schema, list.path, arguments});
    }
}

QStringList XmpEdit::namesOfFaces() const
{
    QStringList names;
    for (const FaceList &list : faceLists)
        names += faceNames(m_meta, list);
    names.removeAll(QString());
    return names;
}

void XmpEdit::removeEvents()
{
    // With Emptied::Kept, setValue() would create an empty Event where there was none, hence the
    // tests for an existing one.
    for (const char *schema : {XmpSchema::expressionMedia, XmpSchema::mediaPro}) {
        if (m_meta.has(schema, "Event"))
            setValue(schema, "Event", {});
    }
    if (m_meta.has(XmpSchema::iptcExtension, "Event"))
        setLocalizedValue(XmpSchema::iptcExtension, "Event", {});
}

void XmpEdit::remove(const char *schema, const char *name)
{
    if (!m_meta.has(schema, name))
        return;
    m_meta.remove(schema, name);
    // Written out here because toolAssignment() would use "^=" with Emptied::Kept.
    m_changes.push_back({Form::Text, schema, name, {'-' + toolTagOf(schema, name) + '='}});
}

QStringList XmpEdit::toolArguments() const
{
    QStringList arguments;
    for (const Change &change : m_changes)
        arguments += change.toolArguments;
    return arguments;
}

// Values outside m_changes may differ, and without changes the answer is true. The comparison uses
// the present state of m_meta, not the values at the time of each edit.
bool XmpEdit::isIn(const XmpMeta &other) const
{
    return std::ranges::all_of(
        m_changes, [&](const Change &change) { return isSame(change, m_meta, other); });
}

bool XmpEdit::isSame(const Change &change, const XmpMeta &a, const XmpMeta &b)
{
    const auto text = [&](const XmpMeta &meta) {
        // A missing value counts as an empty one, so either satisfies an edit that emptied the
        // text.
        return meta.property(change.schema, change.path).value_or(QString());
    };
    switch (change.form) {
    case Form::Text:
        return text(a) == text(b);
    case Form::Localized:
        return a.localizedText(change.schema, change.path).value_or(QString())
            == b.localizedText(change.schema, change.path).value_or(QString());
    case Form::List:
        return a.items(change.schema, change.path) == b.items(change.schema, change.path);
    case Form::Faces:
        return std::ranges::all_of(faceLists, [&](const FaceList &list) {
            QStringList wanted = faceNames(a, list), written = faceNames(b, list);
            wanted.removeAll(QString()); // exiftool removes a face of which only the name was known
            written.removeAll(QString());
            return wanted == written;
        });
    }
    return false;
}
