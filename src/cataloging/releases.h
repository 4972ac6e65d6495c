#pragma once

#include "cataloging/discs/discservices.h"
#include "cataloging/request/settings.h"
#include "core/base/results.h"

// Makes a catalog for every disc of a release. No disc has to be in a drive. If some are already cataloged,
// people are asked once. Returns 0, Result::Cancelled, or the error of the last disc that failed. Main
// thread.
Result catalogRelease(const ReleaseOfBarcode &release, const catSettingsBlock &request);
