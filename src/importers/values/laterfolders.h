#pragma once

#include "core/feedback/progress.h"

#include <vector>

// For lists in which all items of a folder come first, and then what lies in each folder of them. `readItems`
// takes a folder and adds the folders that it finds in there to a list.
template <typename Folder, typename ReadItems>
void walkLaterFolders(const Folder &top, const Progress &progress, const ReadItems &readItems)
{
    std::vector<Folder> waiting{top};
    while (!waiting.empty() && !progress.isCancelled()) {
        const Folder folder = waiting.back();
        waiting.pop_back();
        std::vector<Folder> found;
        readItems(folder, found);
        waiting.insert(waiting.end(), found.rbegin(), found.rend());
    }
}
