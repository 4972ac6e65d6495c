// Searches for duplicates among a million files, compared with sort and uniq on a list of the same values.
#include "../timing.h"
#include "catalog/storage/cataloglist.h"
#include "manytwins.h"
#include "platform/system/childprocess.h"

#include <QCoreApplication>
#include <cstdio>

// Times DuplicateSearch on three sets of made-up files, each with two kinds of duplicates and with
// unique files. Where there is a listing of the same values, sort and uniq run on it and half
// their time is printed as the limit. Each timed run makes its own DuplicateSearch, so no run can
// use the results of another.
static void measure(const char *what, const dupSearchParamBlock &search, const QString &listing)
{
    size_t found = 0;
    const Time time = bestTime([] {},
        [&] {
            UnseenProgress progress;
            DuplicateSearch run(search);
            run.run(progress);
            found = run.takeGroups().count();
        });
    std::printf("  %-34s %7.1f ms (%7.1f of processor), %zu found", what, 1e3 * time.seconds,
        1e3 * time.processor, found);
    if (!listing.isEmpty()) {
        // uniq compares only neighboring lines, so the list must be sorted. LC_ALL=C sorts by
        // bytes, without the cost of language rules.
        const QString command = "LC_ALL=C sort " + listing + " | uniq -d | wc -l";
        const Time sorting = bestTime([] {},
            [&] {
                platform::runChild("/bin/sh", {"-c", command}, 60'000);
            },
            3);
        // Half the time in milliseconds: 2 s of sorting print as 1000.0 ms.
        std::printf(" (at most %.1f ms: half of sort | uniq -d)", 0.5e3 * sorting.seconds);
    }
    std::printf("\n");
}

static void measureAll(const char *title, ManyTwins::Files files, quint32 pairs)
{
    std::printf("%s\n", title);
    const ManyTwins twins(files, pairs);
    measure("by name, size and date", ManyTwins::byNameSizeAndDate(), twins.listing(true));
    measure("by name", ManyTwins::byName(), twins.listing(false));
    dupSearchParamBlock unique = ManyTwins::byNameSizeAndDate();
    unique.uniqueOnly = true;
    // Without a listing, the comparison is left out, as uniq -d finds repeated lines and not
    // unique ones.
    measure("unique files", unique, {});
    // Empties the list of catalogs, so that the next set isn't searched together with this one.
    CatalogList::singleton().clear();
}

int main(int argc, char **argv)
{
    const QTemporaryDir home;
    // Set before the application exists, so that settings and caches go to the temporary folder.
    for (const char *variable : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(variable, home.path().toUtf8());
    const QCoreApplication application(argc, argv);
    measureAll("100,000 pairs", ManyTwins::Files::Mixed, 100'000);
    measureAll("All of one name", ManyTwins::Files::OfOneName, 0);
    measureAll("All of one size and date", ManyTwins::Files::OfOneSizeAndDate, 0);
}
