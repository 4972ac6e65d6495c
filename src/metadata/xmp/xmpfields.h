#pragma once

#include "catalog/records/metadatafields.h"
#include "metadata/xmp/xmpmeta.h"

#include <vector>

// Where XMP stores what people write about a file.
struct XmpField {
    const MetadataField *field;
    QByteArray schema;
    QByteArray path;

    // Empty for lists, such as keywords.
    std::optional<QString> text(const XmpMeta &meta) const;
};
const std::vector<XmpField> &fieldsInXmp(); // in the same order as metadataFields()
// Returns exiftool's arguments that remove them from a file.
QStringList removeEmptyTexts(XmpMeta &meta);
const XmpField &fieldInXmp(const MetadataField &field); // `field` must be one of metadataFields()
