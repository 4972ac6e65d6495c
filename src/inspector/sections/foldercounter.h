#pragma once

#include "core/base/latestjob.h"

// Counts the contents of a folder in a catalog, including its subfolders, in the background.
class QSRFolderInfoAsync {
public:
    using Complete = std::function<void(quint64 files, quint64 folders)>;

    // Cancels the previous count. The result arrives on the main thread, unless the catalog was deleted or
    // can't be loaded.
    void startGeneratingInfos(quint32 catalog, quint32 folder, Complete folderInfosComplete);
    void stopProcessing() { m_job.stop(); }

private:
    LatestJob m_job;
};
