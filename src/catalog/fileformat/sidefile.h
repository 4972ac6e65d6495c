#pragma once

#include "catalog/fileformat/savejournal.h"
#include "core/base/results.h"
#include "platform/files/files.h"
#include "platform/files/lockfile.h"

#include <QString>

int savingResult(int error); // converts errno to the Result for saving a catalog

// A file beside a catalog that exists while the catalog is being written, renamed or removed. It contains the
// changes: either the whole new catalog or a SaveJournal. If its owner is gone, the next one to find it
// finishes the save or removes the file. A LockFile keeps out all other computers that share the folder.
// Older versions only know the side file and its flock(), which other computers don't always see. Anybody who
// shares the folder can create files with these names, so we never follow links and open only regular files.
class SideFile {
public:
    SideFile() = default;
    ~SideFile(); // removes the file
    SideFile(const SideFile &) = delete;

    // Returns 0, Result::Busy if somebody else is using it, or another Result of the file engine.
    int take(const QString &catalog);
    int file() const { return m_file; }

    // Replaces the catalog with what was written to file(). If `replacesOld` is false and a file of this name
    // exists, returns Result::FileExists.
    Result replaceCatalog(bool replacesOld);
    // Changes the existing catalog file. Even after a crash, either the old or the new catalog can be read.
    // If `catalog` is open for reading only, a new file replaces it. `changed` receives the file's new state.
    Result changeCatalog(const SaveJournal &journal, int catalog, platform::FileId *changed);

    // Call this before and after reading a catalog. Returns 0, or Result::Busy if the file is being changed.
    static int settle(const QString &catalog);
    // Removes unfinished catalogs and temporary files from a folder if nobody is working on them any more.
    // `items` are the folder's contents.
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
