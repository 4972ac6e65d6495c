// The whole main window with a million items: measures the time from a search to its painted hits, and what
// people do next.
#include "../screenless.h"
#include "../timing.h"
#include "browser/itemwindow/viewstyles.h"
#include "browser/mainwindowcontroller.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/commands.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "millionhits.h"

#include <QElapsedTimer>
#include <cstdio>

// Times what happens after a search in the main window, from painting the hits to leaving them and
// coming back. measure counts four rounds of event handling as part of the work, so updates that
// an action queues are timed with it; measureTenth uses bestTime instead. In the loop over the
// view styles the order of steps matters, as each step starts from the root item, hits and
// selection that the one before has left.
static void measure(const char *what, const char *target, const std::function<void()> &work)
{
    QElapsedTimer clock;
    clock.start();
    work();
    for (int turn = 0; turn < 4; ++turn) // reports, inspector, paint
        QApplication::processEvents();
    std::printf("  %-30s %7.3f s  %s\n", what, double(clock.nsecsElapsed()) / 1e9, target);
}

// Finds one item in ten.
static void measureTenth(VXMainWindowController &window, const char *target)
{
    const Time time = bestTime([&] { window.setNewRootItem(nullptr); },
        [&] {
            window.mainWindowSearchForString("7.", false, true, false, 0);
            // grab renders the view before it returns, so painting is in the measured time without
            // a turn of the event loop.
            window.theViewController()->actualView()->grab();
        });
    std::printf("%d hits, painted in order: %.3f s (%.3f s of processor) %s\n",
        window.theViewController()->numItemsInView(), time.seconds, time.processor, target);
}

int main(int argc, char **argv)
{
    const Screenless program(argc, argv);
    const MillionHits hits;
    initFindEngine();
    VXMainWindowController window;
    window.showWindow();

    window.setCurrentViewStyle(VXViewStyle::List);
    measureTenth(window, "(at most 0.04)");
    for (const ViewStyle &style : viewStyles()) {
        std::printf("%s\n", style.command);
        window.setNewRootItem(nullptr);
        measure("an empty window", "", [&] { window.setCurrentViewStyle(style.style); });
        measure("search, sort and paint", "",
            [&] { window.mainWindowSearchForString("i", false, true, false, 0); });
        // With fewer hits, the times below would be for less work than they claim, so the program
        // ends here.
        if (window.theViewController()->numItemsInView() != MillionHits::count)
            qFatal("not all items are shown");
        measure("the next item", "", [] { Commands::run("goToNextItem"); });
        measure("invert", "(at most 0.2)", [] { Commands::run("invertSelection"); });
        measure("select all", "(at most 0.2)", [] { Commands::run("selectAll"); });
        measure("validating a menu item", "", [] { Commands::state("delete"); });
        // Replaces the hits, with all of them selected, by the catalog, so that goBack has a place
        // to return to.
        measure("leaving", "", [&] { window.setNewRootItem(VextalItem::itemWithCatalog(hits.catalogID)); });
        measure("going back, all selected", "", [] { Commands::run("goBack"); });
    }
    window.setCurrentViewStyle(VXViewStyle::List);
    MillionHits::add(MillionHits::ofSize(4 * MillionHits::count));
    measureTenth(window, "(at most 1.0)");
    disposeFindEngine();
}
