// The main window with a million files: measures the time from a search for duplicates to its painted list,
// and what people do next, compared with the same number of search hits.
#include "../screenless.h"
#include "../search/manytwins.h"
#include "browser/mainwindowcontroller.h"
#include "catalog/entries/itemedits.h"
#include "controls/commands/commands.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "core/base/bulkchange.h"
#include "platform/system/memory.h"
#include "search/duplicates/duplicateitems.h"
#include "search/findduplicates.h"
#include "search/findengine.h"
#include "search/found/founditems.h"

#include <QElapsedTimer>
#include <cstdio>

// Runs searches in a real main window and prints the time and the growth in memory of each step.
// Main first sets up the test files and the two search engines, then the window, and hands each
// step to measure, which also lets the window handle the events that follow. The searches come
// first, in two rounds, because the deletions at the end change the database they look at.
static double memoryInMB()
{
    return double(platform::residentMemory()) / 1e6;
}

static void measure(const char *what, const std::function<void()> &work)
{
    const double before = memoryInMB();
    QElapsedTimer clock;
    clock.start();
    work();
    // One turn can post events that the next one handles, so a single turn could stop the clock
    // before the list is painted.
    for (int turn = 0; turn < 4; ++turn) // reports, inspector, paint
        QApplication::processEvents();
    std::printf(
        "  %-40s %7.3f s  %+7.0f MB\n", what, double(clock.nsecsElapsed()) / 1e9, memoryInMB() - before);
}

// Deletes items but not their files, as the program does after its question.
static void deleteFirst(const ItemList &items, qsizetype count)
{
    // Grouped by catalog, so that the database gets one call per catalog instead of one per item.
    // The list needs at least `count` items, as first() does not check this in release builds.
    std::map<quint32, std::vector<quint32>> inCatalogs;
    for (const ItemRef &item : items.first(count))
        inCatalogs[item->realToken().catID].push_back(item->realToken().catItemID);
    // Lives until the function returns, so it spans the deletions in all catalogs.
    const BulkChange bulk(true);
    for (const auto &[catalog, ids] : inCatalogs)
        dbDeleteCatalogItems(catalog, ids).logFailure("deleting");
}

int main(int argc, char **argv)
{
    const Screenless program(argc, argv);
    const ManyTwins twins(ManyTwins::Files::Mixed, 100'000);
    initFoundItemsEngine();
    initFindEngine();
    VXMainWindowController window;
    window.showWindow();

    dupSearchParamBlock unique = ManyTwins::byNameSizeAndDate();
    unique.uniqueOnly = true;
    // The second round shows the times once the first has warmed everything up.
    for (int round = 0; round < 2; ++round) {
        measure("duplicates: search, sort and paint",
            [] { findDuplicatesSearch(ManyTwins::byNameSizeAndDate()); });
        measure("unique files: search, sort and paint", [&] { findDuplicatesSearch(unique); });
        std::printf("  %d items\n", window.theViewController()->numItemsInView());
        // Empties the window, so that the next search does not also pay for replacing the previous
        // list.
        window.setNewRootItem(nullptr);
        measure("all hits: search, sort and paint",
            [&] { window.mainWindowSearchForString("i", false, true, false, 0); });
        std::printf("  %d items\n", window.theViewController()->numItemsInView());
        window.setNewRootItem(nullptr);
    }
    constexpr qsizetype some = 10'000;
    window.mainWindowSearchForString("i", false, true, false, 0);
    window.selectAllContent();
    ItemList hits = window.getSelection();
    // The remaining hits have an item ID, which deleteFirst needs to name them to the database.
    hits.removeIf([](const ItemRef &hit) { return hit->realToken().catItemID == 0; }); // catalogs
    measure("deleting 10,000 hits", [&] { deleteFirst(hits, some); });
    // Already measured above, so it runs outside the clock here.
    findDuplicatesSearch(ManyTwins::byNameSizeAndDate());
    measure("select all duplicates", [] { Commands::run("selectAllDuplicates"); });
    const ItemList chosen = window.getSelection();
    std::printf("  %lld selected\n", qlonglong(chosen.size()));
    measure("deleting 10,000 twins", [&] { deleteFirst(chosen, some); });
    disposeFindEngine();
    disposeFoundItemsEngine();
}
