#include "cataloging/folders/emptiedfolders.h"

#include "catalog/entries/itemedits.h"
#include "catalog/entries/itempaths.h"
#include "catalog/items/asseen.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/folders/firstnames.h"
#include "cataloging/folders/folders.texts.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"
#include "core/text/textformats.h"

bool mayRemoveItemsIn(const CatalogSnapshot &catalog, const std::vector<quint32> &folders)
{
    size_t items = 0;
    QStringList names;
    for (const quint32 folder : folders) {
        items += catalog.descendants(folder).size();
        names << ItemReader(catalog, folder).name();
    }
    const Alert question{Text::RemoveItemsOfEmptyFoldersQuestion(PMRStringMakeGroupedNumberString(items)),
        Text::FoldersAreEmpty(firstNames(names)), {Text::Keep(), Text::RemoveItems()}, AlertStyle::Critical};
    return runAlert(question) == AlertAnswer::SecondButton;
}

void askToRemoveItemsIn(quint32 catalog, const std::vector<quint32> &folders)
{
    const CatalogSnapshot snapshot(catalog);
    std::vector<quint32> items;
    ItemList seen;
    for (const quint32 folder : folders) {
        for (const quint32 item : snapshot.children(folder)) {
            items.push_back(item);
            seen << VextalItem::itemWithCatItem(catalog, item);
        }
    }
    if (!askAbout(seen, [&] { return mayRemoveItemsIn(snapshot, folders); }))
        return;
    if (const Result error = dbCatItemFilesAreGone(catalog, items))
        ioErrorNameRef(Text::ToRemoveItems, error, snapshot.catalog()->name());
}
