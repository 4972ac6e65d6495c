#pragma once

#include "catalog/records/metadatachange.h"

class XmpEdit;
class XmpMeta;

// Programs store copies of the keywords in their own lists, and digiKam reads only the first list that it
// finds. So every list has to be edited. `shown` and `edited` are the keywords before and after the edit.
void editKeywordCopies(
    const XmpMeta &meta, const KeywordsAndPaths &shown, const KeywordsAndPaths &edited, XmpEdit &edit);
// The same for the keywords that Windows stores in a single EXIF text. Returns the new text, if any.
QStringList editedKeywordText(
    const QString &text, const KeywordsAndPaths &shown, const KeywordsAndPaths &edited);
