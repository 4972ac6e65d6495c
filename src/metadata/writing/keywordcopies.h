#pragma once

#include "catalog/records/metadatachange.h"

class XmpEdit;
class XmpMeta;

// Programs store copies of the keywords in their own lists, and digiKam reads only the first list that it
// finds. So every list has to be edited. `shown` and `edited` are the keywords before and after the edit. For
// `back`, see MetadataChange::listsInFile.
void editKeywordCopies(const XmpMeta &meta, const KeywordsAndPaths &shown, const KeywordsAndPaths &edited,
    const QMap<QString, ListChange> &back, XmpEdit &edit);
QMap<QString, QStringList> keywordCopies(const XmpMeta &meta); // by tag
