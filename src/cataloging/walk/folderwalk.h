#pragma once

#include "cataloging/update/previousversion.h"
#include "cataloging/walk/archivewalk.h"
#include "cataloging/walk/catalogbuilder.h"
#include "cataloging/walk/discstructure.h"
#include "cataloging/walk/readahead.h"

#include <unordered_set>

// Walks through all folders of the source and passes their contents to a CatalogBuilder.
class FolderWalk {
public:
    FolderWalk(
        const ScanSource &source, const PreviousVersion *previous, Progress &progress, CatalogBuild &build);

    // Returns Result::Cancelled if people stopped it or the volume disappeared. Everything found until then
    // makes a complete catalog. An update keeps what the old catalog knows about damaged folders. It ends
    // with the first error that affects the whole disk or connection.
    int run();

    quint64 totalSize() const { return m_totalSize; }
    const QStringList &leftOut() const { return m_leftOut; }
    const QString &endedAt() const { return m_endedAt; } // the path with that error, or null
    quint64 unreadArchives() const { return m_archives.unread(); }
    const DiscStructure &disc() const { return m_disc; }
    // Items that the catalog keeps although their files are missing, because people would miss something
    // there (ValuedItems).
    const MissedItems &missed() const { return m_missed; }
    const QStringList &elsewhere() const { return m_elsewhere; } // paths of folders on other disks
    // Whether an update found none of the files it knew, although people would miss some. On a new computer,
    // another folder may have the same path. Or it's another memory card.
    bool foundOnlyOthers() const { return m_foundOnlyOthers; }
    // The number of items that people would miss, if this may be an older copy of the disk that was
    // cataloged. Such a copy lacks what was added to the other one.
    quint64 missingOnOlderDisk() const { return m_missingOnOlderDisk; }
    // What each item used to be in the catalog that is being updated, by its ID; 0 for new ones. Empty if
    // the update didn't get to its end.
    const std::vector<quint32> &formerItems() const { return m_formerItems; }
    // Whether these include all edited files. That takes longer, so it depends on what people would miss.
    bool knowsAllFormer() const { return m_knowsAllFormer; }

private:
    bool open(FoundFolder &folder);
    void walk(FoundFolder &folder, quint32 item);
    void caFTSScanFolder(FoundFolder &folder, quint32 item);
    void caScanFolder(FoundFolder &folder, quint32 item);
    void add(FoundEntry &entry, const FoundFolder &folder, quint32 parent);
    void noticeEmpty(const std::shared_ptr<FoundFolder> &folder, quint32 item);
    void keepMissing();
    void keepEmptied(const ValuedItems &valued);
    std::vector<quint32> maybeRenamed() const;
    void keepUnclear(const ValuedItems &valued, const std::vector<quint32> &missing);
    void tellOfKept(const QString &line) const;
    void addAsBefore(FoundFolder &folder, quint32 item, const std::vector<bool> &found);
    MovedItems movedItems() const;
    MovedItems &compared();
    int settle();
    void findFormerItems();
    void compareFormerItems();
    void doubtEditedFiles();
    bool findsOnlyOthers();
    quint64 countMissingOnOlderDisk();
    void meetOnDisc(const FoundEntry &entry, const FoundFolder &folder, quint32 parent);
    void offerArchive(const FoundEntry &entry, const FoundFolder &folder);
    bool isRepeatedBackup(const FoundEntry &entry);
    bool caCatalogDataTooLarge();
    void leaveOut(const QByteArray &path, int error);
    void cancelAt(const QByteArray &path);
    void checkSource();
    void tellUpdater(const QString &line) const;
    bool goesOn() const { return m_result == 0 && !m_isFull; }

    const ScanSource &m_source;
    const PreviousVersion *const m_previous;
    const Thumbnails m_thumbnailsBefore;
    Progress &m_progress;
    CatalogBuild &m_build;
    const std::shared_ptr<FoundFolder> m_top;
    ReadAhead m_readAhead;
    CatalogBuilder m_builder; // destroyed first: its helpers don't wait for a folder that hangs
    ArchiveWalk m_archives;
    DiscStructure m_disc;
    int m_result = 0;
    bool m_isFull = false;
    quint64 m_totalSize = 0;
    QStringList m_leftOut; // paths
    QString m_endedAt;
    Annotations::Recognized m_recognized;
    std::vector<std::pair<std::shared_ptr<FoundFolder>, quint32>> m_empty; // empty folders with their items
    MissedItems m_missed;
    std::vector<LeftSidecars::Newcomer> m_newcomers; // media files
    QStringList m_elsewhere;
    std::vector<quint32> m_doubtfulFiles; // items whose files may be other ones now
    std::vector<quint32> m_doubtfulNow; // the same, but by their new IDs, and with folders
    std::vector<quint32> m_newHere; // items that seem to have moved, by their new IDs
    std::vector<quint32> m_formerItems;
    bool m_knowsAllFormer = false;
    std::optional<MovedItems> m_moved; // see compared()
    bool m_foundNewFile = false, m_foundUnchangedFile = false, m_foundOnlyOthers = false;
    bool m_isOlderDisk = false; // see FoundFolder::isOlder
    quint64 m_missingOnOlderDisk = 0;
    std::optional<std::unordered_set<quint64>> m_backedUp; // inodes, once a Mac's backups were found
};
