/*
 * Asks people before items that are no longer on the disk leave the catalog, and lists a few names
 * in the alert. The two public questions share one alert and differ in what they count: everything
 * inside the empty folders, or just the unclear files. askToRemove() wraps both questions around a
 * removal of its own, first for what was in the empty folders, then for the unclear files.
 */
#include "cataloging/folders/emptiedfolders.h"

#include "catalog/entries/itemedits.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/lostandfound.h"
#include "catalog/items/asseen.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/folders/firstnames.h"
#include "cataloging/folders/folders.texts.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"
#include "core/text/textformats.h"

// Only the second button, the one that removes, gives true; with another answer the items stay.
static bool mayRemove(const QString &question, const QString &reason)
{
    const Alert alert{question, reason, {Text::Keep(), Text::RemoveItems()}, AlertStyle::Critical};
    return runAlert(alert) == AlertAnswer::SecondButton;
}

static QString shownNames(const CatalogSnapshot &catalog, const std::vector<quint32> &items)
{
    QStringList names;
    for (const quint32 item : items)
        names << ItemReader(catalog, item).name();
    return firstNames(names);
}

bool mayRemoveItemsIn(const CatalogSnapshot &catalog, const std::vector<quint32> &emptyFolders)
{
    size_t items = 0;
    // The number covers everything inside, while the names shown are those of the folders: a
    // folder with 2 subfolders of 10 files each counts as 22 items under one name.
    for (const quint32 folder : emptyFolders)
        items += catalog.descendants(folder).size();
    return mayRemove(Text::RemoveItemsOfEmptyFoldersQuestion(PMRStringMakeGroupedNumberString(items)),
        Text::FoldersAreEmpty(shownNames(catalog, emptyFolders)));
}

bool mayRemoveUnclear(const CatalogSnapshot &catalog, const std::vector<quint32> &files)
{
    return mayRemove(Text::RemoveUnclearItemsQuestion(PMRStringMakeGroupedNumberString(files.size())),
        Text::FilesMayHaveNewNames(shownNames(catalog, files)));
}

void askToRemove(quint32 catalog, const MissedItems &missed)
{
    if (missed.emptyFolders.empty() && missed.unclearFiles.empty())
        return;
    const CatalogSnapshot snapshot(catalog);
    // Takes only what is directly in the folders, so the emptied folders themselves aren't passed
    // on for removal.
    std::vector<quint32> inFolders;
    for (const quint32 folder : missed.emptyFolders)
        std::ranges::copy(snapshot.children(folder), std::back_inserter(inFolders));
    const auto remove = [&](const std::vector<quint32> &items, const std::function<bool()> &mayRemove) {
        ItemList seen;
        for (const quint32 item : items)
            seen << VextalItem::itemWithCatItem(catalog, item);
        if (items.empty() || !askAbout(seen, mayRemove))
            return;
        // An error ends only this removal. The next call still asks its own question.
        if (const Result error = dbCatItemFilesAreMissing(catalog, items)) {
            LostAndFound::singleton().giveBack(catalog);
            ioErrorNameRef(Text::ToRemoveItems, error, snapshot.catalog()->name());
        }
    };
    remove(inFolders, [&] { return mayRemoveItemsIn(snapshot, missed.emptyFolders); });
    remove(missed.unclearFiles, [&] { return mayRemoveUnclear(snapshot, missed.unclearFiles); });
}
