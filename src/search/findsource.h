#pragma once

#include "catalog/storage/token.h"
#include "search/query/findcodes.h"

#include <vector>

// The catalogues of a source (FindSource), each once. `selection` is what people have selected: catalogues,
// found ones, and folders of catalogues, which stand for all that is in them.
std::vector<quint32> findBuildListOfCatalogs(qint16 source, const std::vector<pmrToken> &selection = {});
