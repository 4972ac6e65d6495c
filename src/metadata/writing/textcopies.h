#pragma once

#include "catalog/records/metadatafields.h"

class ToolEdit;
class XmpEdit;
class XmpMeta;
struct ToolFile;

// Programs store the same caption, title or rating in several places, and each program looks for it somewhere
// else. So copies of the old text change with it. If a place has a different text, that isn't a copy, and it
// stays.
void editXmpCopiesOfText(
    const MetadataField &field, const QString &old, const QString &text, const XmpMeta &meta, XmpEdit &edit);
void editExifCopiesOfText(const MetadataField &field, const QString &old, const QString &text,
    const ToolFile &file, ToolEdit &edit);
