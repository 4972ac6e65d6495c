#pragma once

#include "core/base/notification.h"
#include "search/query/findquery.h"

// Runs searches. The results are in the list of founditems.h. Notify::SearchStarted and Notify::SearchDone
// are posted at the beginning and the end. Main thread, unless noted otherwise.

// Posted before Notify::SearchDone, while the next search still has to wait. So an observer can take some
// time to prepare the results.
namespace Notify {
inline constexpr Notification<> AllFound{"allFound"};
}

// Call this once, at start. From then on, searches can run, and lower floors can ask whether one is running
// and stop it.
void initFindEngine();
void disposeFindEngine(); // ends the search threads

// Returns when the search is done. People can keep working meanwhile. Returns -1 if another search is running
// or the catalogs are still being loaded, or else the result of findPrepareParams().
int find(const findQueryRecord &query, bool showProgress);
// For searches while people type, where only the newest counts. If a search is running, it is stopped, the
// list is emptied, and the new search starts right after that; this function doesn't wait for it. If the
// catalogs are still being loaded, the search starts afterwards. With `showProgress` off, no sound is played
// at the end. Always returns 0.
int findByQuery(const findQueryRecord &query, bool showProgress);

bool findIsRunning(); // any thread
// How many catalogs the last search couldn't read, for example because the disk with the database is gone.
size_t findUnreadCatalogs();
// True if no catalog that the last search has read holds text from files.
bool findLacksStoredText();
void cancelFind(); // doesn't wait; the search that is running adds hardly any more results
void stopFinds(); // also cancels waiting searches; returns when nothing is being searched

// For other code that fills the list or reads all catalogs. No search can start while one of these exists.
class FindClaim {
public:
    FindClaim();
    ~FindClaim();
    FindClaim(const FindClaim &) = delete;
    explicit operator bool() const { return m_isMine; } // false: another search is running

private:
    bool m_isMine;
};
