#pragma once

#include "search/query/findquery.h"

#include <utility>

// The smart folders that everybody begins with, by their names.
std::vector<std::pair<QString, findQueryRecord>> defaultSearches();
