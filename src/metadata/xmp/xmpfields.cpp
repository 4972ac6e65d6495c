/*
 * Maps each metadata field to its schema and path in XMP. The table is built once, on first use,
 * in the order of metadataFields(), and fieldInXmp() relies on that order to find an entry by
 * position.
 */
#include "metadata/xmp/xmpfields.h"

using Form = MetadataField::Form;

std::optional<QString> XmpField::text(const XmpMeta &meta) const
{
    switch (field->form) {
    case Form::Text:
    case Form::Date:
    case Form::Rating:
    case Form::Label:
        return meta.property(schema, path);
    case Form::LocalizedText:
        return meta.localizedText(schema, path);
    case Form::FirstOfList:
        return meta.itemCount(schema, path) > 0 ? meta.property(schema, path + "[1]") : std::nullopt;
    default:
        return {};
    }
}

const std::vector<XmpField> &fieldsInXmp()
{
    static const std::vector<XmpField> fields = [] {
        std::vector<XmpField> places;
        for (const MetadataField &field : metadataFields()) {
            const QByteArray property = field.property;
            const qsizetype colon = property.indexOf(':');
            places.push_back({&field, xmpSchemaForPrefix(property.first(colon)), property.sliced(colon + 1)});
        }
        return places;
    }();
    return fields;
}

QStringList removeEmptyTexts(XmpMeta &meta)
{
    QStringList removed;
    for (const XmpField &field : fieldsInXmp()) {
        // True only if the property exists but is empty. A missing one is std::nullopt, which
        // differs from any text, so it gives no argument.
        if (field.text(meta) == QString()) {
            meta.remove(field.schema, field.path);
            removed << '-' + QString(field.field->exifToolTag) + '=';
        }
    }
    return removed;
}

const XmpField &fieldInXmp(const MetadataField &field)
{
    // The index comes from the field's address, so a copy of a field doesn't work, even with equal
    // contents.
    return fieldsInXmp()[size_t(&field - metadataFields().data())];
}
