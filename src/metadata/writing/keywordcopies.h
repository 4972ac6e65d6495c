#pragma once

#include "catalog/records/metadatachange.h"

class XmpEdit;
class XmpMeta;

// Programs keep copies of the keywords in lists of their own, and digiKam reads only the first one that it
// finds. So an edit goes into each of them. `shown` and `edited` are the keywords before and after it.
void editKeywordCopies(
    const XmpMeta &meta, const KeywordsAndPaths &shown, const KeywordsAndPaths &edited, XmpEdit &edit);
// The same for the keywords that Windows keeps in one EXIF text. Answers its new value, if there is one.
QStringList editedKeywordText(
    const QString &text, const KeywordsAndPaths &shown, const KeywordsAndPaths &edited);
