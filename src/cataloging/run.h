#pragma once

#include "catalog/storage/catalogstorage.h"
#include "cataloging/cataloging.h"
#include "cataloging/volumes/watchedvolume.h"
#include "cataloging/walk/scan.h"
#include "core/feedback/listedprogress.h"
#include "platform/desktop/desktop.h"

#include <atomic>
#include <future>

// A cataloging request from its start to its end. A thread scans the volume; everything before and after that
// happens on the main thread. The scanning thread never waits for the main thread, so quitting can safely
// wait for it.
class CatalogingRun : public std::enable_shared_from_this<CatalogingRun> {
public:
    static int start(const catSettingsBlock &request); // 0, or why no thread could be started
    static void abandonAll();
    // Ends the runs that only wait for the server with the database. Their new catalogs are in the list then,
    // and the next save of all catalogs writes them.
    static void listFinished();
    // Whether a new catalog of this folder is already being made.
    static bool isCataloging(const platform::FileId &folder);

    explicit CatalogingRun(const catSettingsBlock &request);

private:
    void begin();
    void caCatalogThread();
    void awaitDatabase();
    void completeCatalog(NewCatalog &catalog) const;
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
    QString m_name; // the name of the catalog
    std::optional<ListedProgress> m_progress; // from begin() on
    std::optional<CatalogInUse> m_beingUpdated;
    std::optional<WatchedVolume> m_volume; // from begin() to release()
    CatalogingOutcome m_outcome;
    QStringList m_leftOut; // paths of what could not be read
    QString m_endedAt; // the path whose error ended the update, or null
    bool m_isOldCatalogUnread = false;
    bool m_sourceIsGone = false; // true if the disk was unplugged during the run
    MissedItems m_missed; // in the updated catalog
    QStringList m_lostTexts; // see ScanResult
    QStringList m_elsewhere; // paths of folders that are on other disks now
    bool m_ejectsVolume;
    bool m_hasEnded = false;

    // Only the scanning thread uses these until it fulfills the promise.
    std::optional<platform::StayAwake> m_awake;
    ScanResult m_scan;
    std::atomic<bool> m_awaitsDatabase = false; // until finish() goes on
    std::promise<void> m_scanned;
    const std::future<void> m_isScanned = m_scanned.get_future();
};
