#pragma once

#include <QMap>
#include <QStringList>

struct EditedMetadata;

// People, albums and annotations are lists in which entries that differ only in case count as the same.
// Programs store them in different places in XMP. New entries are added to one of them, and removed entries
// are removed from all.
void editPeople(EditedMetadata &edited);
void editAlbums(EditedMetadata &edited);
void editAnnotations(EditedMetadata &edited);
// All lists that have people, by their tag, for MetadataWritten::listsInFile.
QMap<QString, QStringList> peopleLists(const EditedMetadata &edited);
