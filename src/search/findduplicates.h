#pragma once

struct dupSearchParamBlock;

// Searches for duplicates behind a progress panel, and puts them into DuplicateItems. Stops any other search
// first. If that search is still ending further up the call stack, this one starts right after it. Main
// thread.
void findDuplicatesSearch(const dupSearchParamBlock &what);
