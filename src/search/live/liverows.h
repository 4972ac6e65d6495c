#pragma once

#include "metadata/readers/mediareader.h"
#include "search/query/findquery.h"

#include <optional>

// What is known about a file on disk. Each stage takes much longer than the one before.
enum class LiveStage {
    Name, // also whether it is a folder
    Facts, // size, dates, label, comment and tags
    Contents, // what the readers find in the file
};

// What must be known about a file on disk to check a condition.
struct LiveRow {
    LiveStage stage = LiveStage::Name;
    std::vector<ReaderStep> readers = {}; // those that can find the values it needs
    std::optional<bool> finalAnswer = {}; // if an earlier stage gives this answer, it won't change
};

// Empty for conditions that only work in catalogs. No file on a disk fulfills them.
std::optional<LiveRow> liveRowFor(const findQueryRow &row);
