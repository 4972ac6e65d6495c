#pragma once

#include "catalog/contents/itemvalues.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/storage/snapshot.h"

// Every command must ask this before it changes, renames, moves or trashes a cataloged item or its file.
// Updates don't need to.

// Returns Result::ChangesForbidden if the setting "Never change cataloged items or their files" is on.
Result refusalOfChanges();

PhotoFacts photoFactsOf(const ItemValues &values);

// The file of an item as its catalog knows it. A different photo may have taken its place under the same
// name, and must not get changes that were meant for the old one.
class CatalogedFile {
public:
    CatalogedFile() = default; // for no item: accepts any file
    CatalogedFile(quint32 catalog, quint32 item);

    // Returns Result::AnotherFile if other programs have given the item's name to a different file (see
    // isExchanged()), or if this is a different photo. They may also have edited the photo, so if the file's
    // size or date has changed, this reads it to compare capture dates or pictures. Any thread.
    Result check(const QString &path) const;
    // Only the first of these two, for commands that read the file. Any thread.
    bool isExchanged(const QString &path) const;

private:
    bool hasSameSizeAndDate(const QString &path) const;

    std::optional<CatalogSnapshot> m_catalog; // null if the item has no file or folder of its own
    quint32 m_item = 0;
    quint64 m_size = 0;
    TMTime m_modified = 0;
    PhotoFacts m_photo;
};
