// Measures the item views with a million found items, or with a folder of 100,000 for views that need one.
// Each figure is the best of a few runs, including painting and the reports to the window.
#include "../../tests/browser/standinwindow.h"
#include "../screenless.h"
#include "browser/itemwindow/viewstyles.h"
#include "browser/navigation/navigationbar.h"
#include "browser/views/itemviewcontroller.h"
#include "catalog/items/vextalitem.h"
#include "controls/lists/outlineview.h"
#include "millionhits.h"
#include "platform/system/memory.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QLineEdit>
#include <QScrollBar>
#include <cstdio>

namespace {
// Puts each view style in turn into a small window and measures what people do with a very long
// list: choosing it, scrolling, selecting, filtering and renaming. The function measure goes
// through these steps in an order that matters, as each one starts from the state that the
// previous one left. Timed steps go through bestSeconds, which separates the preparation from the
// work and settles the events after both. Views that need a folder get one from an extra catalog,
// the others get the found items.
constexpr int runs = 3;

double residentMegabytes()
{
    return double(platform::residentMemory()) / 1e6;
}

void settle()
{
    for (int turn = 0; turn < 3; ++turn)
        QApplication::processEvents();
}

// On a busy machine, the main thread's running time is more reliable than the clock.
struct Seconds {
    // Starts far above any real time, so that the first run always replaces it. The same type also
    // holds the clock readings at the start of a run.
    double clock = 1e9, mainThread = 1e9;
};

double secondsOf(clockid_t clock)
{
    timespec time;
    ::clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

Seconds bestSeconds(const std::function<void()> &prepare, const std::function<void()> &work)
{
    Seconds best;
    for (int run = 0; run < runs; ++run) {
        prepare();
        // Handles what the preparation has posted before the clock starts, while the second call
        // belongs to the measured work.
        settle();
        const Seconds start = {secondsOf(CLOCK_MONOTONIC), secondsOf(CLOCK_THREAD_CPUTIME_ID)};
        work();
        settle();
        // The two minima are kept separately, so they can come from different runs.
        best.clock = std::min(best.clock, secondsOf(CLOCK_MONOTONIC) - start.clock);
        best.mainThread = std::min(best.mainThread, secondsOf(CLOCK_THREAD_CPUTIME_ID) - start.mainThread);
    }
    return best;
}

void report(const char *what, double figure, const char *unit, const char *target)
{
    std::printf("  %-38s %8.3f %-4s %s\n", what, figure, unit, target);
}

void report(const char *what, const Seconds &seconds, const char *target)
{
    std::printf(
        "  %-38s %8.3f s    %-14s main thread %.3f s\n", what, seconds.clock, target, seconds.mainThread);
}

void measureScrolling(QAbstractScrollArea &area)
{
    constexpr int frames = 100;
    // A view with nothing to scroll vertically is taken to be one that scrolls sideways.
    const bool isStrip = area.verticalScrollBar()->maximum() == 0;
    QScrollBar &bar = isStrip ? *area.horizontalScrollBar() : *area.verticalScrollBar();
    const Seconds seconds = bestSeconds([&] { bar.setValue(0); },
        [&] {
            // Like dragging the scroll bar: each frame is completely new.
            for (int frame = 1; frame <= frames; ++frame) {
                // Divides first, so the steps are equal and the product stays within an int: a
                // maximum of 10,050 gives steps of 100 and ends at 10,000.
                bar.setValue(bar.maximum() / frames * frame);
                // Paints this position; without it, the changes would be merged into one painting
                // at the end.
                QApplication::processEvents();
            }
        });
    report("scrolling, frames a second", frames / seconds.clock, "", "(at least 60)");
}

void measure(const char *title, ItemViewController &view, const ItemRef &root)
{
    // Counting creates the items, so they are removed again before the memory is read and the
    // first choice is timed.
    const int count = int(root->subNodes().size());
    root->removeSubNodes();
    std::printf("%s\n", title);
    StandInWindow window;
    VXNavigationBarController bar(&window, &window);
    window.navBar = &bar;
    window.resize(1280, 800);
    window.load(view);
    window.layout()->addWidget(&bar);
    window.show();
    settle();

    // Gives free memory back to the system, as the view could otherwise reuse it without any
    // growth being seen.
    platform::returnFreedMemory();
    const double memoryBefore = residentMegabytes();
    const auto nothing = [] {};
    // The last run leaves the items in the view, and all following steps need them there.
    report("choosing them, sorted by name",
        bestSeconds([&] { window.setNewRootItem(nullptr); }, [&] { window.setNewRootItem(root); }),
        "(at most 2)");
    if (view.numItemsInView() != count)
        qFatal("not all items are shown");
    report("memory", residentMegabytes() - memoryBefore, "MB", "(at most 300)");
    // If the view contains an outline, that is what scrolls. Otherwise the view itself has to be a
    // scroll area.
    QAbstractScrollArea *column = view.actualView()->findChild<KVOutlineView *>();
    measureScrolling(*(column ? column : qobject_cast<QAbstractScrollArea *>(view.actualView())));
    // Starts each run from a selection of one item, so that the whole change is measured. After
    // inverting, all but this one are selected.
    const auto selectOne = [&] { view.selectItemAtIndex(7); };
    report("select all", bestSeconds(selectOne, [&] { view.selectAll(); }), "(at most 0.2)");
    report("invert", bestSeconds(selectOne, [&] { view.invertSelection(); }), "(at most 0.2)");
    report("memory, with all but one selected", residentMegabytes() - memoryBefore, "MB", "(at most 300)");

    // Drops the large selection, so that it does not weigh on the filter.
    selectOne();
    QLineEdit &filter = *bar.findChild<QLineEdit *>();
    // The \"j\" is in the photos' extension but not in the names of the documents or folders, so
    // some items have to disappear.
    report("a key in the filter", bestSeconds([&] { bar.resetDisplayFilter(); }, [&] { filter.insert("j"); }),
        "(at most 0.3)");
    if (view.numItemsInView() == count)
        qFatal("nothing was filtered");
    bar.resetDisplayFilter();
    int renamed = 0;
    report("showing a rename",
        bestSeconds(nothing,
            [&] {
                // Counts up so that each run really changes the name.
                view.tavrolindItemAtIndex(count / 2)
                    ->renameTo(QString::number(++renamed), false)
                    .logFailure("renaming");
            }),
        "");
    // The caller owns the view and it outlives this window, so it has to be taken out before the
    // window is destroyed.
    view.unloadVXView();
}
}

static ItemRef largeFolder()
{
    constexpr quint32 files = 100'000;
    NewCatalog catalog;
    // With a folder size equal to the number of items, item 1 is the only folder and the 100,000
    // others are in it.
    catalog.data = MillionHits::items(files + 1, files + 1);
    catalog.fields = {{CatalogField::Name, "One folder"}, {CatalogField::VolumeName, "One folder"}};
    quint32 id = 0;
    if (lsAddNewCatalog(std::move(catalog), &id) != 0)
        qFatal("no room for the catalog of one folder");
    return VextalItem::itemWithCatItem(id, 1);
}

int main(int argc, char **argv)
{
    const Screenless program(argc, argv);
    const MillionHits hits;

    // The search ran when `hits` was made, so the files of this later catalog are not among the
    // found items.
    const ItemRef foundItems = VextalItem::itemWithFoundSet(0), folder = largeFolder();
    for (const ViewStyle &style : viewStyles())
        measure(style.command, *std::unique_ptr<ItemViewController>(style.make()),
            style.needsFolders ? folder : foundItems);
}
