#pragma once

#include "cataloging/listings/listedcatalog.h"

#include <functional>

// A folder that is in the catalogue, and what the foreign file has of it.
template <typename Source>
struct AddedFolder {
    Source source;
    quint32 id = 0;
};

// For files whose items follow each other folder by folder: all that lies directly in one, then the content
// of the first folder there with everything below it, and so on. `addContent` adds the items directly in a
// folder, and answers the folders among them.
template <typename Source>
void addLevels(Source top,
    const std::function<std::vector<AddedFolder<Source>>(const AddedFolder<Source> &)> &addContent)
{
    std::vector<AddedFolder<Source>> open = {{std::move(top)}};
    while (!open.empty()) {
        const AddedFolder<Source> folder = std::move(open.back());
        open.pop_back();
        const std::vector<AddedFolder<Source>> inside = addContent(folder);
        open.insert(open.end(), inside.rbegin(), inside.rend());
    }
}
