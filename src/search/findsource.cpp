/*
 * Turns the chosen source into the IDs of the catalogs to search. The current selection is
 * resolved token by token, with folders expanded through all their subfolders, and repeated IDs
 * are dropped. Other sources filter the full catalog list by label.
 */
#include "search/findsource.h"

#include "catalog/storage/catalogfolders.h"
#include "search/found/founditems.h"

#include <QSet>

static void addFolder(quint32 folder, std::vector<quint32> *list)
{
    for (const CatalogRef &catalog : CatalogList::singleton().inFolder(folder))
        list->push_back(catalog->id());
    for (quint32 inside : CatalogFolders::singleton().inFolder(folder))
        addFolder(inside, list);
}

static std::vector<quint32> catalogsOf(const std::vector<pmrToken> &selection)
{
    std::vector<quint32> list;
    for (pmrToken token : selection) {
        // A result that stands for a catalog goes on as that catalog. One that stands for an item
        // matches neither class below and adds nothing.
        if (token.theClass == ItemClass::FoundItem)
            token = dbFoundItemsGetItemRealToken(token.catItemID);
        if (token.theClass == ItemClass::Catalog)
            list.push_back(token.catID);
        else if (token.theClass == ItemClass::CatalogFolder)
            addFolder(token.catID, &list);
    }
    QSet<quint32> seen;
    // Keeps the first mention of an ID: a folder with 4 and 7, followed by catalog 7, gives 4, 7.
    std::erase_if(list, [&](quint32 id) {
        const bool isKnown = seen.contains(id);
        seen.insert(id);
        return isKnown;
    });
    return list;
}

static bool findCatFolderHasLabel(quint32 folder, int label)
{
    while (const auto record = CatalogFolders::singleton().find(folder)) {
        if (record->label == label)
            return true;
        folder = record->parent;
    }
    return false;
}

std::vector<quint32> findBuildListOfCatalogs(qint16 source, const std::vector<pmrToken> &selection)
{
    if (source == FindSource::CurrentSelection)
        return catalogsOf(selection);
    const int label = source - FindSource::NoLabel;
    const auto isWanted = [&](const dbmemCatBlock &block) {
        if (source < FindSource::NoLabel || block.mTheLabel == label)
            return true;
        // A label on a folder reaches catalogs in its subfolders too. Label 0 skips this, so an
        // unlabelled catalog in a labelled folder still counts as having none.
        return label > 0 && findCatFolderHasLabel(block.mCatFolderID, label);
    };
    std::vector<quint32> list;
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        if (isWanted(catalog->block()))
            list.push_back(catalog->id());
    }
    return list;
}
