#pragma once

#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"
#include "metadata/readers/readerworkers.h"

#include <atomic>
#include <deque>
#include <mutex>

class Progress;

// Turns files and folders into items, in the order in which they are added. Meanwhile, other threads read the
// files, several at once. If it is canceled, the items so far still make a complete catalog.
class CatalogBuilder final : private ReaderContext {
public:
    CatalogBuilder(const ScanSource &source, Progress &progress, CatalogBuild &build);

    // Returns the item's ID. If a reader treats a folder as one document, the folder's contents are dropped.
    quint32 add(FoundEntry &entry, const FoundFolder &folder, quint32 parent);
    quint32 count() const { return m_nextID - 1; }
    // What each item used to be in the version that is being updated, by its ID. See FoundEntry::formerItem.
    const std::vector<quint32> &formerItems() const { return m_formerItems; }
    // The paths of files that the disk couldn't deliver. They keep what the previous version knows about
    // them, and the next update reads them again. Call this after finish().
    const QStringList &unread() const { return m_unread; }
    int error() const { return m_error; } // an error of the stores; nothing is added after it
    void waitForReaders() { m_workers.finish(); } // returns early if people cancel

    // Turns an item that was already added into an archive that contains others.
    struct ArchiveMark {
        quint32 item;
        quint32 kind;
        quint32 count;
        bool isStale; // see membersAreStale
        QByteArray comment; // empty: the item keeps its own
    };
    void markAsArchive(ArchiveMark mark) { m_archives.push_back(std::move(mark)); }
    void applyMarks(); // after the readers have finished

    // Waits for the readers, unless people cancel, and adds up the sizes of folders. Returns the total size.
    quint64 finish();
    bool userDidCancel() const override;

private:
    struct Known {
        ItemValues values;
        quint32 labelledItem;
    };

    void showFileName(const QString &name) override;
    void showPicture(const QByteArray &jpeg) override;
    const ItemData *previousVersion() const override { return m_build.previous; }
    bool previousWasFromList() const override { return m_build.wasFromList; }
    QString catalogedFolder() const override;

    void addNameOnly(const ItemRecord &record, QByteArrayView name);
    void commit(const MediaFile &file, const ReaderResult &found);
    void weighLabel(ReaderResult &found, ItemRecord &record, const MediaFile &file) const;
    bool hasRoomToSave(const ReaderResult &found);
    void blocksHaveNoRoom();
    void applyMark(const ArchiveMark &mark);
    ReaderAnswer readFile(FileReading &reading); // on the readers' threads, like the next two
    ReaderAnswer readFolder(FileReading &reading);
    void keepFailedCheck(FileReading &reading) const;
    void addFileCheck(FileReading &reading);
    void keepAsItWas(FileReading &reading);

    const ScanSource &m_source;
    Progress &m_progress;
    CatalogBuild &m_build;
    ReaderSettings m_wanted;
    quint32 m_nextID = 1;
    std::vector<quint32> m_formerItems{0};
    int m_error = 0;
    bool m_takesNoNewBlocks = false;
    quint64 m_nextLookAtRoom = 0; // when the blocks have this many bytes, check again whether there is room
    std::deque<Known> m_underWay; // values of items that the readers still work on
    std::vector<ArchiveMark> m_archives;
    std::mutex m_unreadMutex;
    QStringList m_unread;
    quint32 m_lastDocument = 0; // the last folder that was stored as one document
    ReaderWorkers m_workers;
};
