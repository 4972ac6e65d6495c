#pragma once

#include "catalog/storage/token.h"
#include "search/query/findcodes.h"

#include <vector>

// The catalogs that a FindSource stands for, without duplicates. `selection` is what people have selected:
// catalogs, catalogs in search results, and catalog folders, which stand for everything in them.
std::vector<quint32> findBuildListOfCatalogs(qint16 source, const std::vector<pmrToken> &selection = {});
