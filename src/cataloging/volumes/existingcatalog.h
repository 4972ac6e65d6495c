#pragma once

#include "cataloging/request/questions.h"
#include "cataloging/request/settings.h"

// Before making a new catalog: finds out whether the volume or folder already has one, and what to do then.
// `catalog` is set to the one to update. Main thread.
DuplicateAnswer caCheckDoubles(const catSettingsBlock &request, quint32 *catalog);
