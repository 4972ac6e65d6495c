#pragma once

#include "metadata/readers/mediareader.h"
#include "search/query/findquery.h"

#include <optional>

// How much is known of a file on disk; each costs far more than the one before.
enum class LiveStage {
    Name, // and whether it is a folder
    Facts, // size, dates, label, comment and tags
    Contents, // what the readers find
};

// What a row asks of a file on disk.
struct LiveRow {
    LiveStage stage = LiveStage::Name;
    std::vector<ReaderStep> readers = {}; // whose findings can fulfil it
    std::optional<bool> finalAnswer = {}; // given at an earlier stage, no further knowledge changes it
};

// Empty for a row that only catalogues are asked. So are the rows on paths, which merely filter.
std::optional<LiveRow> liveRowFor(const findQueryRow &row);
