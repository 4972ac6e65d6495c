#pragma once

#include "cataloging/questions.h"
#include "cataloging/settings.h"

// Before a new catalogue is made: whether there is one of the same volume or folder already, and what to do
// then. `catalog` is the one to update. Main thread.
DuplicateAnswer caCheckDoubles(const catSettingsBlock &request, quint32 *catalog);
