#pragma once

#include <QMap>
#include <QStringList>

struct EditedMetadata;

// Changes the keywords in XMP, IPTC, the field that Windows shows, and the lists of other programs.
void editKeywords(EditedMetadata &edited);
// All lists that have keywords, by their tag, for MetadataWritten::listsInFile.
QMap<QString, QStringList> keywordLists(const EditedMetadata &edited);
