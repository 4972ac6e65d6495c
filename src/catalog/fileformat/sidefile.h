#pragma once

#include "catalog/fileformat/savejournal.h"
#include "core/base/results.h"
#include "platform/files.h"
#include "platform/lockfile.h"

#include <QString>

int savingResult(int error); // errno as saving a catalog answers it

// Stands beside a catalog file while somebody writes, renames or removes it, and holds what will change:
// the whole new catalog or a SaveJournal. Whoever finds one whose owner is gone finishes the work or
// removes it. A LockFile beside it keeps out everybody else who shares the folder. Older versions know only
// the side file and its flock(), which doesn't reach other computers everywhere. Everybody who shares the
// folder can put anything under either name, so no link is followed and only regular files are opened.
class SideFile {
public:
    SideFile() = default;
    ~SideFile(); // removes it
    SideFile(const SideFile &) = delete;

    // 0, Result::Busy while somebody else has it, or another result of the file engine.
    int take(const QString &catalog);
    int file() const { return m_file; }

    // Puts what was written to file() in the catalog's place. Without an old catalog, Result::FileExists
    // when something has that name.
    Result replaceCatalog(bool replacesOld);
    // Changes the catalog where it stands; the old or the new one is found whatever happens meanwhile. When
    // it's open for reading only, a whole new file takes its place. `changed` is its state afterward.
    Result changeCatalog(const SaveJournal &journal, int catalog, platform::FileId *changed);

    // For those who read the catalog, before and after: 0, or Result::Busy while its bytes are changing.
    static int settle(const QString &catalog);
    // Half-written catalogs and spool files whose makers are gone, among what the folder holds.
    static void removeAbandoned(const QString &folder, const std::vector<platform::FolderItem> &items);

private:
    void release();
    bool isStillOurs();
    Result replaceWithCopy(const SaveJournal &journal, int catalog);

    QByteArray m_catalog;
    QByteArray m_path;
    platform::LockFile m_lock;
    int m_file = -1;
    bool m_keep = false;
};
