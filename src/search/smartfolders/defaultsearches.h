#pragma once

#include "search/query/findquery.h"

#include <utility>

// The smart folders that everyone starts with, and their names.
std::vector<std::pair<QString, findQueryRecord>> defaultSearches();
