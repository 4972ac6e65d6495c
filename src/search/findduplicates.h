#pragma once

struct dupSearchParamBlock;

// Searches behind the panel, and puts what it finds into the list of DuplicateItems. A find that runs is
// stopped first; called while one of its windows handles events, it begins when that is over. Main thread.
void findDuplicatesSearch(const dupSearchParamBlock &what);
