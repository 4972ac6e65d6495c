#pragma once

#include "core/base/results.h"

struct EditedMetadata;

// Sets the changed texts, the rating and the label in XMP, and in IPTC if the file has them there, too.
//
// Programs store the same caption, title or rating in several places, and each program looks for it somewhere
// else. So copies of the old text change with it. If a place has a different text, that isn't a copy, and it
// stays.
Result editTexts(EditedMetadata &edited);
