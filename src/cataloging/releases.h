#pragma once

#include "cataloging/discs/discservices.h"
#include "cataloging/request/settings.h"
#include "core/base/results.h"

// Makes a catalogue of every disc of a release, none of which has to be in a drive. People are asked once
// when there is one already. Answers 0, Result::Cancelled, or what went wrong with the last one that failed.
// Main thread.
Result catalogRelease(const ReleaseOfBarcode &release, const catSettingsBlock &request);
