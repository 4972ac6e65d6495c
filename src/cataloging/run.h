#pragma once

#include "catalog/storage/catalogstorage.h"
#include "cataloging/cataloging.h"
#include "cataloging/volumes/watchedvolume.h"
#include "cataloging/walk/scan.h"
#include "core/feedback/listedprogress.h"
#include "platform/desktop.h"

#include <future>

// A request from the moment it was accepted: its thread, which scans, and before and after that what belongs
// on the main thread. The thread never waits for the main thread, so quitting can wait for it.
class CatalogingRun : public std::enable_shared_from_this<CatalogingRun> {
public:
    static int start(const catSettingsBlock &request); // 0, or why there is no thread
    static void abandonAll();
    // Whether a new catalog of this folder is being made already.
    static bool isCataloging(const platform::FileId &folder);

    explicit CatalogingRun(const catSettingsBlock &request);

private:
    void begin();
    void caCatalogThread();
    void finish();
    void ejectVolume();
    bool keepsWhatWasFound();
    [[nodiscard]] int save();
    void release();
    void end();
    void tellPeople(bool wasSaving) const;
    void tellOfMissingThumbnails() const;
    void tellWhatIsMissing() const;

    const catSettingsBlock m_request;
    const quint64 m_startTick = KVTickCount();
    QString m_name; // of the catalogue
    std::optional<ListedProgress> m_progress; // from begin() on
    std::optional<CatalogInUse> m_beingUpdated;
    std::optional<WatchedVolume> m_volume; // from begin() to release()
    CatalogingOutcome m_outcome;
    QStringList m_leftOut; // paths of what could not be read
    QString m_endedAt; // the path whose error ended the update; else null
    std::vector<quint32> m_emptied; // folders of the updated catalog; see FolderWalk
    bool m_ejectsVolume;
    bool m_hasEnded = false;

    // The thread's, until the promise is kept.
    std::optional<platform::StayAwake> m_awake;
    ScanResult m_scan;
    std::promise<void> m_scanned;
    const std::future<void> m_isScanned = m_scanned.get_future();
};
