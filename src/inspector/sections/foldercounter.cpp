/*
 * Counts the files and folders below a folder in a background job and passes both numbers to the
 * callback that came with the request.
 */
#include "inspector/sections/foldercounter.h"

#include "catalog/storage/cataloglist.h"
#include "catalog/storage/snapshot.h"

void QSRFolderInfoAsync::startGeneratingInfos(quint32 catalog, quint32 folder, Complete folderInfosComplete)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    m_job.start([=](const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
        const CatalogSnapshot snapshot(found);
        if (snapshot.result() != 0)
            return {};
        quint64 files = 0, folders = 0;
        // The list of waiting folders replaces recursion, so deep nesting can't exhaust the call
        // stack. The starting folder isn't counted: if it has one subfolder with two files, the
        // result is 2 files and 1 folder.
        for (std::vector<quint32> waiting{folder}; !waiting.empty() && isWanted();) {
            const auto children = snapshot.children(waiting.back());
            waiting.pop_back();
            for (const quint32 child : children) {
                const bool isFolder = ItemReader(snapshot, child).record().isFolder();
                ++(isFolder ? folders : files);
                if (isFolder)
                    waiting.push_back(child);
            }
        }
        return [=] { folderInfosComplete(files, folders); };
    });
}
