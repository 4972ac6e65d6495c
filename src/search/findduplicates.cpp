#include "search/findduplicates.h"

#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/panelprogress.h"
#include "search/duplicates/duplicateitems.h"
#include "search/duplicates/duplicates.texts.h"
#include "search/findengine.h"

#include <QCoreApplication>
#include <QElapsedTimer>

namespace {
// Stops the search if one of its catalogs is updated or removed.
class CatalogWatch {
public:
    CatalogWatch(const std::vector<quint32> &catalogs, Progress &progress)
    {
        Notifications &center = Notifications::center();
        const auto stop = [this, &progress] {
            m_hasChanged = true;
            progress.cancel();
        };
        center.observe(Notify::DatabaseWillLoad, &m_observer, [stop] { stop(); });
        for (const auto &name : {Notify::CatalogUpdated, Notify::ItemDeleted}) {
            center.observe(name, &m_observer, [stop, catalogs](const pmrToken &item) {
                if (item.theClass == ItemClass::Catalog && std::ranges::count(catalogs, item.catID))
                    stop();
            });
        }
    }
    bool hasChanged() const { return m_hasChanged; }

private:
    bool m_hasChanged = false;
    QObject m_observer;
};

enum class Ending { Usual, WithoutChecksums, SomeWithoutChecksums, CatalogsChanged };

struct Outcome {
    Ending ending = Ending::Usual;
    DuplicateGroups groups;
    QList<FileNote> goneFolders;
};

Ending endingOf(const DuplicateSearch &search, const dupSearchParamBlock &what)
{
    using KeysMissed = DuplicateSearch::KeysMissed;
    if (what.key != DuplicateKey::Md5 || search.keysMissed() == KeysMissed::None)
        return Ending::Usual;
    if (search.keysMissed() == KeysMissed::All)
        return Ending::WithoutChecksums;
    // People who look for files without a copy could think that they have no backup.
    return what.uniqueOnly ? Ending::SomeWithoutChecksums : Ending::Usual;
}

Outcome search(const dupSearchParamBlock &what)
{
    DuplicateSearch search(what);
    PanelProgress progress({.title = Text::FindingDuplicates(), .caption = Text::Preparing});
    const CatalogWatch watch(what.catalogs, progress);
    quint64 told = 0;
    QElapsedTimer sinceTold;
    const auto tell = [&] {
        constexpr qint64 msBetween = 100;
        const quint64 found = search.found();
        if (found == told || (sinceTold.isValid() && sinceTold.elapsed() < msBetween))
            return;
        told = found;
        sinceTold.start();
        Notifications::center().post(Notify::DuplicatesNew, found);
    };
    constexpr std::chrono::milliseconds unnoticed(30);
    const int result =
        runJob(progress, [&](Progress &shown) { return search.run(shown); }, {unnoticed, tell});
    if (watch.hasChanged())
        return {.ending = Ending::CatalogsChanged};
    return {result == Result::Ok ? endingOf(search, what) : Ending::Usual, search.takeGroups(),
        search.goneFolders()};
}
}

void findDuplicatesSearch(const dupSearchParamBlock &what)
{
    stopFinds();
    Outcome found;
    {
        const FindClaim claim;
        if (!claim) // the stopped search is still ending further up the call stack
            return RunLoop::after(0, qApp, [what] { findDuplicatesSearch(what); });
        DuplicateItems::singleton().duplicateItemsPrepare(what);
        found = search(what);
    }
    if (!DuplicateItems::singleton().duplicateItemsDone(std::move(found.groups), what))
        found.ending = Ending::CatalogsChanged;
    if (found.ending == Ending::CatalogsChanged)
        displayMessageAndInformation(Text::DuplicatesEndedEarly(), Text::CatalogsChangedMeanwhile());
    if (found.ending == Ending::WithoutChecksums)
        displayMessageAndInformation(Text::NothingWasCompared(), Text::NoChecksumsToCompare());
    if (found.ending == Ending::SomeWithoutChecksums)
        displayMessageAndInformation(Text::SomeFilesWereNotCompared(), Text::SomeChecksumsMissing());
    tellAboutFiles(
        found.goneFolders, Text::FolderLeftOut, Text::FoldersLeftOut, Text::GoneFoldersHoldNoCopies());
}
