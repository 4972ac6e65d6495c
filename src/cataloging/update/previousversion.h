#pragma once

#include "cataloging/update/annotations.h"
#include "cataloging/update/clockshifts.h"
#include "cataloging/update/leftsidecars.h"
#include "cataloging/update/previousarchives.h"
#include "cataloging/update/valueditems.h"
#include "platform/files/folderreading.h"

struct ScanSource;

// Whether the readers treat a folder as one document, so that the catalog shows it as a file.
bool becomesOneFile(QByteArrayView folderName, const ItemRecord &folder, const ReaderSettings &wanted);

// Recognizes files and folders while the disk is read to update a catalog. Each one is
//   - the item with the same name in the same folder, even if that folder was renamed or moved,
//   - or else a file with the same name, size and modification date in any folder, preferably one that has
//     left its old place,
//   - or else a file that was renamed, also if it was moved at the same time, where only one can be meant.
// It keeps the labels, comments and names that people gave the item (Annotations). What the readers found is
// kept if the size and dates of the file and its sidecars are the same. Everything that still exists but
// can't be read stays as it was. A package that was cataloged as a folder remains one as long as people have
// labeled, commented or renamed something in it.
class PreviousVersion {
public:
    PreviousVersion(
        const CatalogContents &contents, const ScanSource &source, const QSet<quint32> &inAlbums = {});

    const ItemData &data() const { return m_items.data(); }
    MacSeconds updated() const { return m_updated; }
    const Annotations &annotations() const { return m_annotations; }
    const PreviousArchives &archives() const { return m_archives; }
    const LeftSidecars &leftSidecars() const { return m_leftSidecars; }

    // If people have moved a folder to another disk and left a link, that counts as the folder, as if the
    // disk were mounted there.
    void findFoldersElsewhere(const FoundFolder &folder, platform::FolderListing &listing) const;
    // Completes the entries of a folder that has just been read. Any thread.
    void recognise(
        FoundFolder &folder, const platform::FolderListing &listing, const std::atomic<bool> &stop) const;
    // Gives a folder that can't be read its old entries. If the folder has just disappeared, it gets them
    // only if people have labeled, commented or renamed something in it.
    void recall(FoundFolder &folder) const;
    FoundEntry asItWas(const ItemRecord &item) const { return m_items.asItWas(item); }
    // Whether people wrote something about the file that this was, or put it into an album.
    bool isValued(const FoundEntry &file) const
    {
        return file.formerItem && m_valued.contain(*data().record(file.formerItem));
    }
    bool hasNumberOf(const FoundEntry &file) const { return m_items.file(file.fileNumber); }
    bool isInItsPlace(const ItemRecord &item) const { return m_places.isInItsPlace(item); }
    // The dates that a file or folder had in the catalog before the computer's clock changed to another time
    // zone. `likely` is the item that it seems to be, or 0.
    ItemRecord withFormerDates(ItemRecord now, quint32 likely) const;
    // Whether a folder shows that this may be an older copy of the disk: something is missing in it, although
    // it hasn't changed since the last update, or the catalog knows a later change of it. A disk of another
    // size counts, too. One such folder is enough, because people may have added files to the others since.
    // Where a deletion leaves no date, this may be the disk itself. `changed` is that of FolderListing.
    bool isOlder(qint64 changed, quint32 folder) const;
    bool isOlder(qint64 changed, const ItemRecord &missing) const;
    // Marks the old contents of a folder that are somewhere else now.
    void findMoved(quint32 folder, MovedItems &moved, std::vector<bool> &found) const;
    // Whether a folder contains one of these items, and it wasn't found anywhere.
    bool misses(const ValuedItems &items, quint32 folder, const std::vector<bool> &found) const;

private:
    struct Missed { // the old items of a folder that aren't there any more
        FormerPlaces::Records folders, files;
        QSet<const ItemRecord *> renamed; // and those whose numbers tell which entries they are now
    };
    using Sidecars = QHash<QByteArray, const platform::FolderEntry *>;

    std::vector<FoundEntry *> maybeRenamed(
        std::vector<FoundEntry *> files, const FormerPlaces::Records &gone, const FoundFolder &folder) const;
    static Sidecars sidecarsIn(const platform::FolderListing &listing);
    void keepSibling(const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder,
        const Sidecars &sidecars) const;
    bool keepCutName(
        FoundEntry &entry, const FoundFolder &folder, const Missed &missed, const Sidecars &sidecars) const;
    bool keepMoved(FoundEntry &entry, const FoundFolder &folder, const Missed &missed,
        const Sidecars &sidecars, const std::atomic<bool> &stop) const;
    const ItemRecord *renamedFile(const FoundEntry &file, const Missed &missed) const;
    void keepRenamed(const ItemRecord &before, FoundEntry &file) const;
    bool hasOtherContent(const ItemRecord &before, const FoundEntry &entry) const;
    void readIfAmbiguous(FoundEntry &file) const;
    void takeOver(const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder,
        const Sidecars &sidecars) const;
    bool mayHaveNewTags(const ItemRecord &before, const ItemRecord &now) const;
    void keepFindings(const ItemRecord &before, FoundEntry &entry, const Sidecars &sidecars) const;
    QByteArrayList sidecarNamesOf(const FoundEntry &file) const;
    bool hasSameSidecars(const FoundEntry &file, const Sidecars &now, quint32 folderBefore) const;
    bool isEarlier(qint64 changed, TMTime date) const;
    bool hasSameSize(const ItemRecord &before, const FoundEntry &entry, const FoundFolder &folder) const;
    void keepAsItWas(const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder) const;

    const ScanSource &m_source;
    const MacSeconds m_updated;
    const PreviousItems m_items;
    const ValuedItems m_valued;
    const ClockShifts m_shifts;
    const Annotations m_annotations;
    const PreviousArchives m_archives;
    const FormerPlaces m_places;
    const LeftSidecars m_leftSidecars;
    const qint64 m_lastUpdate; // Unix time, in whole minutes
    const bool m_haveFolderDates, m_isOnDisk, m_isOnOtherDisk;
};
