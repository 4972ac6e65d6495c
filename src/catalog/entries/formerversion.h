#pragma once

#include "catalog/storage/snapshot.h"
#include "catalog/versions/moveditems.h"

// A catalog just before an update, for finding out afterward which file is which. Comparing large catalogs
// takes long, so all who follow an update share one former version and one comparison. Main thread.
class FormerVersion {
public:
    explicit FormerVersion(const CatalogSnapshot &catalog);
    static std::shared_ptr<FormerVersion> of(const CatalogSnapshot &catalog);
    MovedItems &comparedWith(const CatalogSnapshot &now); // valid until the next call

    const CatalogSnapshot catalog;

private:
    const Thumbnails m_thumbnails;
    std::optional<CatalogSnapshot> m_now; // the one in `m_moved`
    std::optional<MovedItems> m_moved;
};
