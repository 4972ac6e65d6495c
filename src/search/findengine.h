#pragma once

#include "search/query/findquery.h"

// Runs searches. What they find stands in the list of founditems.h; Notify::SearchStarted and SearchDone tell
// the beginning and the end. All on the main thread, except where it says otherwise.

// Once, at start: from then on the rest of the program knows whether a search runs, and can stop it.
void initFindEngine();
void disposeFindEngine(); // ends the threads

// Returns when the search is over; people can go on working meanwhile. -1: another one is running, or the
// catalogues are still being read; or a result of findPrepareParams().
int find(const findQueryRecord &query, bool showProgress);
// What people type: the newest search counts. One that runs is stopped, and this one follows as soon as it
// has ended, on an emptied list; the caller then does not wait for it. While the catalogues are still being
// read, it waits for them. Without progress, as while people still type, it ends without a sound. Always 0.
int findByQuery(const findQueryRecord &query, bool showProgress);

bool findIsRunning(); // any thread
void stopFinds(); // also those that wait; returns when nothing is being searched any more

// Marks other searches that fill the list or walk all catalogues: while one of these lives, no search runs.
class FindClaim {
public:
    FindClaim();
    ~FindClaim();
    FindClaim(const FindClaim &) = delete;
    explicit operator bool() const { return m_isMine; } // false: another search is running

private:
    bool m_isMine;
};
