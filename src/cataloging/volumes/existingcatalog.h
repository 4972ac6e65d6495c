#pragma once

#include "cataloging/request/questions.h"
#include "cataloging/request/settings.h"

// Before a new catalogue is made: whether there is one of the same volume or folder already, and what to do
// then. `catalog` is the one to update. Main thread.
DuplicateAnswer caCheckDoubles(const catSettingsBlock &request, quint32 *catalog);
