#pragma once

#include "core/base/latestjob.h"

// Counts what a folder of a catalogue holds at any depth, in the background.
class QSRFolderInfoAsync {
public:
    using Complete = std::function<void(quint64 files, quint64 folders)>;

    // Ends the count before it. The answer comes on the main thread; none comes for a catalogue that is gone
    // or cannot be loaded.
    void startGeneratingInfos(quint32 catalog, quint32 folder, Complete folderInfosComplete);
    void stopProcessing() { m_job.stop(); }

private:
    LatestJob m_job;
};
