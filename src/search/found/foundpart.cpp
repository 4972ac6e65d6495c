/*
 * Collects the hits of a search catalog by catalog, then serves them read-only under list-wide
 * IDs. Each add() appends a hit and its name to one shared block of bytes. A ListedPart then takes
 * over the finished part, and a hit's ID minus the first ID is its index. Nothing in the hits
 * changes after that; only a flag can switch names from the block to the catalog.
 */
#include "search/found/foundpart.h"

#include "catalog/entries/itemreads.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "core/text/macroman.h"
#include "core/text/strings.h"
#include "search/found/livehit.h"
#include "search/matchers/rowmatcher.h"

#include <algorithm>

static void addHit(FoundPart &part, FoundHit hit, QByteArrayView name, const CatalogContents &catalog)
{
    // Must come before the name is appended, as the old size of the block is where this name
    // starts.
    hit.nameStart = quint32(part.names.size());
    // The first hit sets the catalog for the whole part, so later hits must come from the same
    // one.
    if (part.hits.empty()) {
        part.catalog = catalog.block.mCatID;
        part.ofIDs = UpdateMark::ofIDs(catalog);
    }
    part.hits.push_back(hit);
    if (textEncoding(catalog) == TextEncoding::MacRoman && !isAscii(name))
        part.names += fromMacRoman(name).toUtf8();
    else
        part.names += name;
}

void FoundPart::add(const FindItem &item, float similarity)
{
    const FoundHit hit = {item.record().id, 0, similarity, item.record().isFolder()};
    addHit(*this, hit, item.field(ItemField::Name), item.catalog());
}

void FoundPart::add(const CatalogContents &contents)
{
    addHit(*this, {}, contents.fields.value(CatalogField::Name), contents);
}

void FoundPart::add(DiskFile file)
{
    catalog = noID;
    hits.push_back({.isFolder = file.record.isFolder()});
    files.push_back(std::make_shared<LiveFile>(std::move(file)));
}

ListedPart::ListedPart(FoundPart &&found, quint32 firstID)
    : m_found(std::move(found))
    , m_firstID(firstID)
{
}

quint32 ListedPart::hitOf(quint32 item) const
{
    // Leaves out items beyond both ends, so the search below can't run past the last hit.
    if (item < m_found.hits.front().item || item > m_found.hits.back().item)
        return 0;
    // With first ID 100 and items 3, 7 and 9, item 7 gives 101. Item 8 stops at 9, which differs,
    // and gives 0.
    const auto found = std::ranges::lower_bound(m_found.hits, item, {}, &FoundHit::item);
    return found->item == item ? m_firstID + quint32(found - m_found.hits.begin()) : 0;
}

pmrToken ListedPart::realToken(quint32 id) const
{
    if (isLive())
        return {};
    const quint32 item = hit(id).item;
    return {item == 0 ? ItemClass::Catalog : ItemClass::Item, catalog(), item};
}

QString ListedPart::name(quint32 id) const
{
    const FoundHit &found = hit(id);
    if (m_namesAreOld) {
        return found.item == 0 ? dbGetCatalogString(catalog(), CatalogString::Name)
                               : dbGetCatItemString(catalog(), found.item, ItemString::Name);
    }
    // A name has no length of its own: it ends where the next one starts, or at the end of the
    // block.
    const qsizetype end = id + 1 < endID() ? hit(id + 1).nameStart : m_found.names.size();
    QString name =
        PMRStringFromUTF8(QByteArrayView(m_found.names).sliced(found.nameStart, end - found.nameStart));
    // Does the same as CatalogSnapshot::shownName(), but without loading the catalog.
    const bool hasColon = found.item != 0 && name.contains('/') && !dbCatalogIsAudioCD(catalog());
    return hasColon ? name.replace('/', ':') : name;
}
