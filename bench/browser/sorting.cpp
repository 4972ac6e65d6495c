// Measures only the sorting and filtering of a million found items; views.cpp also includes painting.
#include "../timing.h"
#include "browser/navigation/displayfilter.h"
#include "catalog/items/itemsorting.h"
#include "millionhits.h"
#include "platform/system/memory.h"
#include "search/found/founditem.h"

#include <QCoreApplication>
#include <cstdio>

namespace {
// Times how the list of found items is made, sorted by several keys and filtered, without any
// window. The list that measureSorting leaves sorted by name becomes the input of measureFilter,
// so both work on the same items. Every figure comes from bestTime, whose first function resets
// the list and whose second does the work to be measured.
constexpr int runs = 3;

void report(const QString &what, const Time &time, const char *target = "")
{
    std::printf(
        "%-32s %6.3f s (%6.3f s of processor) %s\n", qPrintable(what), time.seconds, time.processor, target);
}

ItemList measureSorting()
{
    const quint64 memoryBefore = platform::residentMemory();
    ItemList items;
    const auto choose = [&] {
        // Part of the work, so the first figure includes making the item objects.
        items = fdFoundItemsVextalItemList();
        // The name decides among items that are equal by the first key.
        sortItems(items, {{"isCatItemFolder", false}, {"name"}});
    };
    report("made and sorted by name", bestTime([&] { items = {}; }, choose, runs), "(at most 2 s)");
    std::printf(
        "%-32s %6.0f MB (at most 300)\n", "memory", double(platform::residentMemory() - memoryBefore) / 1e6);

    for (const char *key : {"size", "modificationDate", "filekind", "fullItemPath", "IPTCCaption"}) {
        // Each key starts from a copy of the list sorted by name, so the keys meet the same
        // initial order and `items` stays as it is for the filters.
        ItemList other;
        report(QString("then by ") + key,
            bestTime([&] { other = items; },
                [&] {
                    sortItems(other, {{key}, {"name"}});
                },
                runs));
    }
    return items;
}

void measureFilter(const ItemList &sorted)
{
    // All generated file names contain a \"g\" and the folder names do not, so 975,000 of the
    // million names have it. The last filter has no text, only settings, and gets no target below.
    const std::pair<const char *, DisplayFilter> filters[] = {
        {"a letter of most names", {"g"}},
        {"a word of few names", {"köln"}},
        {"a comment", {"x", DisplayFilter::Comment}},
        {"photos only", {.settings = {.shows = {false, false, true, false, false}}}},
    };
    for (const auto &filter : filters) {
        ItemList shown;
        report(QString("filter: ") + filter.first,
            bestTime([&] { shown = {}; }, [&] { shown = filter.second.filteredItems(sorted); }, runs),
            filter.second.text.isEmpty() ? "" : "(at most 0.3 s)");
    }
}
}

int main(int argc, char **argv)
{
    const QTemporaryDir home;
    for (const char *variable : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(variable, home.path().toUtf8());
    const QCoreApplication application(argc, argv);
    const MillionHits hits;
    measureFilter(measureSorting());
}
