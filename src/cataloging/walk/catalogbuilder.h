#pragma once

#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"
#include "metadata/readers/readerworkers.h"

#include <atomic>
#include <deque>

class Progress;

// Makes items of what the walk finds, in the order in which it comes. What is for the readers is read
// meanwhile, several files at once. However it ends, the items so far are a whole catalogue.
class CatalogBuilder final : private ReaderContext {
public:
    CatalogBuilder(const ScanSource &source, Progress &progress, CatalogBuild &build);

    // Answers the item's ID. A folder that a reader takes loses its contents.
    quint32 add(FoundEntry &entry, const FoundFolder &folder, quint32 parent);
    quint32 count() const { return m_nextID - 1; }
    int error() const { return m_error; } // of the stores; nothing is added after one
    void waitForReaders() { m_workers.finish(); } // unless people have cancelled

    // An item that was added turns out to hold others.
    struct ArchiveMark {
        quint32 item;
        quint32 kind;
        quint32 count;
        bool isStale; // see membersAreStale
        QByteArray comment; // empty: its own stays
    };
    void markAsArchive(ArchiveMark mark) { m_archives.push_back(std::move(mark)); }

    // Waits for the readers, unless people have cancelled, and gives the folders their sizes. Answers the
    // size of everything.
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
    QString catalogedFolder() const override;

    void addNameOnly(const ItemRecord &record, QByteArrayView name);
    void commit(const MediaFile &file, const ReaderResult &found);
    void weighLabel(ReaderResult &found, quint32 labelledItem) const;
    bool hasRoomToSave(const ReaderResult &found);
    void blocksHaveNoRoom();
    void applyMark(const ArchiveMark &mark);
    ReaderAnswer readFile(
        FileReading &reading); // on the readers' threads, as readFolder() and addFileCheck()
    ReaderAnswer readFolder(FileReading &reading);
    void addFileCheck(FileReading &reading);

    const ScanSource &m_source;
    Progress &m_progress;
    CatalogBuild &m_build;
    ReaderSettings m_wanted;
    quint32 m_nextID = 1;
    int m_error = 0;
    bool m_takesNoNewBlocks = false;
    quint64 m_nextLookAtRoom = 0; // when there are so many bytes of blocks
    std::deque<Known> m_underWay; // what is known of the items that wait for their turn
    std::vector<ArchiveMark> m_archives;
    quint32 m_lastDocument = 0; // of the folders that became one file, the last that was stored
    ReaderWorkers m_workers;
};
