#pragma once

#include "catalog/contents/itemvalues.h"
#include "catalog/hooks/metadatatool.h"

// What every command asks before it changes, renames, moves or trashes a cataloged item or its file. Updates
// don't ask.

// Result::ChangesForbidden while the setting "Never change cataloged items or their files" is on.
Result refusalOfChanges();

PhotoFacts photoFactsOf(const ItemValues &values);

// The file of an item as its catalog knows it. A different photo may have been put in its place under the
// same name, and must not get what was meant for the old one.
class CatalogedFile {
public:
    CatalogedFile() = default; // of no item: any file will do
    CatalogedFile(quint32 catalog, quint32 item);

    // Result::AnotherFile for a different photo. It reads the file only if its size or date has changed, for
    // other programs edit photos too. Any thread.
    Result check(const QString &path) const;

private:
    bool hasSameSizeAndDate(const QString &path) const;

    quint64 m_size = 0;
    TMTime m_modified = 0;
    PhotoFacts m_photo;
};
