#pragma once

#include "cataloging/folders/folderchanges.h"
#include "cataloging/folders/unchangedfolders.h"

#include <QMap>
#include <QMultiHash>
#include <mutex>

class PreviousVersion;

// Finds the items of renamed and moved files and folders. Several threads use this while they compare
// folders. With `unchanged`, also looks for changed files where nothing is new.
class FormerItems {
public:
    FormerItems(const ScanSource &source, const CatalogSnapshot &catalog, const PreviousVersion &version,
        const std::vector<quint32> &gone, const UnchangedFolders *unchanged)
        : m_source(source)
        , m_catalog(catalog)
        , m_version(version)
        , m_unchanged(unchanged)
        , m_gone(gone.begin(), gone.end())
    {
        for (const quint32 item : gone) {
            addUndated(item);
            for (const quint32 inside : catalog.descendants(item))
                addUndated(inside);
        }
    }

    // For entries that are not `known`: finds the item that each one used to be. If that item still exists
    // somewhere else, the entry only gets its comment and label.
    void knowAgain(FoundFolder &folder, const QHash<QByteArrayView, quint32> &known,
        const CatalogSnapshot &catalog, const std::atomic<bool> &stop);
    // Call this after all folders were compared. Returns whether each item was found in only one place. If
    // not, compare them again; the copies then become new items.
    bool areUnique(const std::vector<quint32> &gone);
    bool isTaken(quint32 item) const { return m_taken.contains(item); }
    std::vector<ChangedFile> changedFiles() const; // sorted by item

private:
    using Content = std::pair<quint64, TMTime>; // size and modification date

    void addUndated(quint32 item);
    quint32 findUndated(const ItemRecord &file) const;
    bool take(const ItemRecord &former, const FoundEntry &entry, const CatalogSnapshot &catalog);
    void noteChanged(const FoundFolder &whole, const FoundFolder &folder, const CatalogSnapshot &catalog);

    const ScanSource &m_source;
    const CatalogSnapshot m_catalog;
    const PreviousVersion &m_version;
    const UnchangedFolders *const m_unchanged;
    const QSet<quint32> m_gone;
    QMultiHash<Content, quint32> m_undated;
    std::mutex m_mutex;
    QSet<quint32> m_taken, m_elsewhere;
    QSet<quint32> m_left; // from folders that aren't being updated
    QMap<quint32, NewItem> m_changed;
};

// The path on the disk where the item was, or the top folder for 0. Null if a name can't be used. Any thread.
QByteArray formerPath(const ScanSource &source, const CatalogSnapshot &catalog, quint32 item);
struct FileNow {
    platform::FileId id;
    int error = 0; // errno
};
// Asks for many files side by side, because a slow server takes a while for each. If people press Stop, the
// rest isn't asked for.
std::vector<FileNow> filesNow(
    const ScanSource &source, const std::vector<QByteArray> &paths, const Progress &progress);
// Whether the file has the size and date that it had when it was cataloged.
bool isUnchanged(const ScanSource &source, const ItemRecord &item, const platform::FileId &now);
// Whether nothing is left in the item's place.
bool hasLeft(const ScanSource &source, const CatalogSnapshot &catalog, quint32 item);
