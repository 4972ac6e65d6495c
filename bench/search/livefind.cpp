// Runs a live search by name through a million files, compared with `find -iname`, which should not be
// faster. ../cataloging/milliontree.h tells where the files are.
#include "../cataloging/milliontree.h"
#include "../timing.h"

#include "platform/system/childprocess.h"
#include "search/findworkers.h"
#include "search/found/founditems.h"
#include "search/live/livesearch.h"
#include "search/matchers/conditions.h"

#include <cstdio>

// Times both programs on the same tree and text. The asterisks make `find` match the text anywhere
// in a name, as Contains does.
static void compare(const QString &tree, const QString &text, FindWorkers &workers)
{
    constexpr int runs = 5, longestWait = 600'000;
    const Time find = bestTime([] {},
        [&] {
            platform::ChildProcess::start("find", {tree, "-iname", '*' + text + '*'}, 0)->wait(longestWait);
        },
        runs);

    findQueryRecord query = findPrepareFindQuery(FindSource::All, true, false, true);
    findAddStringParamToQuery(query, FindKind::Name, FindText::Contains, text);
    const auto search = [&] {
        LiveSearch live({tree}, LiveTest(query, currentFindSettings()),
            [](FoundPart &&hits) { return dbFoundItemsAdd(std::move(hits)) == 0; });
        // The work uses `live` by reference, so wait() has to return before `live` goes out of
        // scope.
        workers.start([&] { live.work(); });
        workers.wait();
    };
    const Time live = bestTime(dbFoundItemsDeleteAll, search, runs);
    // The last figure divides the two times: 1.5 s against 2 s gives 0.75, and below 1 the live
    // search is faster.
    std::printf(
        "%-8s %7llu hits  %5.2f s (%5.2f s of processor time)  find %5.2f s  %4.2f of find (target 1)\n",
        qPrintable(text), dbFoundItemsGetAmount(), live.seconds, live.processor, find.seconds,
        live.seconds / find.seconds);
}

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QString tree = MillionTree::path();
    // Takes the default number of threads, not the stored preference, so that figures don't depend
    // on someone's settings.
    FindWorkers workers(Prefs::findThreads.byDefault());
    // ".HTML" is in capitals to include matching that ignores case.
    for (const char *text : {"4711", "-42.", ".HTML"})
        compare(tree, text, workers);
}
