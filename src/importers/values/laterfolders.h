#pragma once

#include "core/feedback/progress.h"

#include <vector>

// For lists that have all items of a folder first, then the contents of each of its subfolders. `readItems`
// gets a folder and adds the subfolders it finds to a list.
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
