#pragma once

#include "catalog/records/metadatafields.h"
#include "metadata/xmp/xmpmeta.h"

#include <vector>

// Where XMP keeps what people write about a file.
struct XmpField {
    const MetadataField *field;
    QByteArray schema;
    QByteArray path;

    // Nothing for a list of many values, such as keywords.
    std::optional<QString> text(const XmpMeta &meta) const;
};
const std::vector<XmpField> &fieldsInXmp(); // in the order of metadataFields()
const XmpField &fieldInXmp(const MetadataField &field); // one of metadataFields()
