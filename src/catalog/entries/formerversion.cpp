/*
 * Keeps a catalog's snapshot and thumbnails from before an update and compares them with a later
 * snapshot. Callers of of() share one object for as long as one of them holds it, since only a
 * weak pointer remembers it. comparedWith() builds a new comparison only if the later snapshot has
 * changed.
 */
#include "catalog/entries/formerversion.h"

#include "catalog/contents/updatemark.h"

static Thumbnails thumbnailsOf(const CatalogSnapshot &catalog)
{
    return storedThumbnails(catalog.data(), catalog.catalog()->path());
}

FormerVersion::FormerVersion(const CatalogSnapshot &catalog)
    : catalog(catalog)
    , m_thumbnails(thumbnailsOf(catalog))
{
}

static bool isSame(const CatalogSnapshot &a, const CatalogSnapshot &b)
{
    return a.catalog() == b.catalog() && UpdateMark::of(a.contents()) == UpdateMark::of(b.contents())
        && a.data().isCopyOf(b.data());
}

std::shared_ptr<FormerVersion> FormerVersion::of(const CatalogSnapshot &catalog)
{
    static std::weak_ptr<FormerVersion> latest; // all ask for it when they hear of the same update
    std::shared_ptr<FormerVersion> former = latest.lock();
    if (!former || !isSame(former->catalog, catalog))
        latest = former = std::make_shared<FormerVersion>(catalog);
    return former;
}

MovedItems &FormerVersion::comparedWith(const CatalogSnapshot &now)
{
    if (!m_now || !isSame(*m_now, now)) {
        m_now = now;
        // With equal marks, the comparison gets the former catalog's next free ID. Otherwise it
        // gets 0.
        const bool keepIDs = UpdateMark::ofIDs(catalog.contents()) == UpdateMark::ofIDs(now.contents());
        m_moved.emplace(catalog.data(), m_thumbnails, now.data(), thumbnailsOf(now),
            catalog.block().mCatalogUpdated, keepIDs ? catalog.data().nextItemID() : 0);
    }
    return *m_moved;
}
