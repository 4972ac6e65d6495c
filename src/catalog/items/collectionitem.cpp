/*
 * Gathers the files of one class from several sources into a single list that serves as a window's
 * root item. The usual way in is VextalCollectionItemFromItems(), which reduces the chosen items
 * to sources and collects their files behind a panel. loadSubNodes() later turns these files into
 * child items, and collects them itself if there are none ready.
 */
#include "catalog/items/collectionitem.h"

#include "catalog/items/items.texts.h"
#include "catalog/storage/snapshot.h"
#include "core/base/format.h"
#include "core/feedback/panelprogress.h"
#include "core/text/common.texts.h"

#include <QSet>

ItemRef VextalCollectionItem::VextalCollectionItemFromItems(const ItemList &items, FileClass type)
{
    ItemList sources;
    for (const ItemRef &item : items) {
        const ItemRef real = itemWithPMRToken(item->realToken());
        // Anything else is taken as a catalog folder and replaced by its catalogs, so a folder of
        // three catalogs adds three sources.
        if (real->isCatalog() || real->isCatalogItem())
            sources << real;
        else
            sources += allCatalogsOfCatalogFolder(real);
    }
    const auto collection = std::make_shared<VextalCollectionItem>(sources, type);
    PanelProgress panel(
        {.title = Text::Collection(), .caption = Text::CollectingFiles, .total = quint64(sources.size())});
    collection->m_collected = collection->collect(panel);
    return collection;
}

VextalCollectionItem::VextalCollectionItem(const ItemList &sources, FileClass type)
    : VextalItem(pmrToken(), {}, false)
    , m_type(type)
{
    // Only items inside a catalog need a bookmark. For a catalog, it stays empty, which tells
    // now() to use the item itself.
    for (const ItemRef &source : sources)
        m_sources << Source{source, source->isCatalogItem() ? source->tavrolindBookmarkString() : QString()};
    setCanExpand(true);
}

ItemRef VextalCollectionItem::Source::now() const
{
    return bookmark.isEmpty() ? item : VextalItemForTavrolindBookmark(bookmark);
}

// Files that are still waiting are copied too, which spares the copy a search. Once loadSubNodes()
// has used them up, a copy collects anew and so shows the present state.
ItemRef VextalCollectionItem::copyWithParent(const ItemRef &parent) const
{
    const auto copy = std::make_shared<VextalCollectionItem>(ItemList(), m_type);
    copy->m_sources = m_sources;
    copy->m_collected = m_collected;
    copy->setParent(parent);
    return copy;
}

QString VextalCollectionItem::name() const
{
    const auto isOf = [&](auto test) {
        return std::ranges::all_of(m_sources, [&](const Source &source) { return test(*source.item); });
    };
    const QString prefix = Text::Collection(), kind = Text::FileClasses[int(m_type)];
    const auto count = qint64(m_sources.size());
    // Has to be handled before first() is called, which needs a list that isn't empty.
    if (count == 0)
        return formatText("%@ – %@", {prefix, kind});
    const VextalItem &first = *m_sources.first().item;
    QString sources;
    // One source gives its name, several catalogs give their number, and everything else gives the
    // first source's catalog with the number of sources: three folders in Trips become "Trips
    // (3)". The kind of files follows in each case.
    if (count == 1)
        sources = formatText("%@ – %@", {prefix, first.name()});
    else if (isOf([](const VextalItem &item) { return item.isCatalog(); }))
        sources = formatText("%@ – %ld %@", {prefix, count, Text::Catalogs()});
    else
        sources = formatText(
            "%@ – %@ (%ld)", {prefix, first.isCatalog() ? first.name() : first.catalogName(), count});
    return formatText("%@ – %@", {sources, kind});
}

std::vector<pmrToken> VextalCollectionItem::collect(Progress &progress) const
{
    std::vector<pmrToken> files;
    QSet<pmrToken> listed; // a folder and its catalog can both be sources
    quint64 done = 0;
    for (const Source &source : m_sources) {
        // Checked between sources, so a source that has been started is listed to its end.
        if (progress.isCancelled())
            break;
        const ItemRef item = source.now();
        // A bookmark may no longer lead to an item. The other sources are still collected.
        if (!item)
            continue;
        progress.setItemName(item->name());
        for (const quint32 file : AllItemsToList(item->itemID(), item->itemSubID(), m_type)) {
            const pmrToken token = dbGetCatItemToken(item->itemID(), file);
            // A file stays at the place where it was first found.
            if (!listed.contains(token))
                files.push_back(token);
            listed.insert(token);
        }
        progress.setDone(++done);
    }
    return files;
}

std::optional<ItemList> VextalCollectionItem::loadSubNodes()
{
    UnseenProgress unseen;
    // Moving the list out leaves the optional set, so without the reset below, the next load would
    // take the emptied list for the result instead of collecting again.
    const std::vector<pmrToken> files = m_collected ? std::move(*m_collected) : collect(unseen);
    m_collected.reset();
    const ItemRef self = shared_from_this();
    ItemList items;
    for (const pmrToken &file : files)
        items << std::make_shared<VextalItem>(file, self, false);
    return items;
}
