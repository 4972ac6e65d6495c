#pragma once

#include "catalog/contents/moveditems.h"
#include "cataloging/update/clockshifts.h"
#include "cataloging/update/foundfolder.h"
#include "cataloging/update/previousitems.h"
#include "platform/folderreading.h"

struct ScanSource;

// Whether the readers treat a folder as one document, so that the catalog shows it as a file.
bool becomesOneFile(QByteArrayView folderName, const ItemRecord &folder, const ReaderSettings &wanted);

// Recognizes files and folders when a catalog is updated. Labels, comments and names that people gave an item
// are kept for
//   - the file or folder with the same name in the same folder, even if that folder was renamed or moved,
//   - or else a file with the same name, size and dates in any folder, preferably one that has left its old
//     place,
//   - or else a file that was renamed, also if it was moved at the same time, where only one can be meant.
// While the disk is read, nobody knows where all the other files are. So in the end, settleAnnotations() uses
// MovedItems to correct what went to the wrong file.
// What the readers found is kept if the size and dates of the file and its sidecars are the same. Everything
// that still exists but can't be read stays as it was. A package that was cataloged as a folder remains one
// as long as people have labeled, commented or renamed something in it.
class PreviousVersion {
public:
    PreviousVersion(const CatalogContents &contents, const ScanSource &source);

    const ItemData &data() const { return m_items.data(); }
    // Completes the entries of a folder that has just been read. Any thread.
    void recognise(
        FoundFolder &folder, const platform::FolderListing &listing, const std::atomic<bool> &stop) const;
    // Gives a folder that can't be read its old entries. If the folder has just disappeared, it gets them
    // only if people have labeled, commented or renamed something in it.
    void recall(FoundFolder &folder) const;
    // Whether labels, comments or names of the items in a folder would be lost. Ignores items that are
    // `known` to exist somewhere else.
    bool wouldLoseAnnotations(quint32 folder, const std::vector<bool> &known) const;

    struct Successor {
        quint32 now;
        quint32 before;
    };
    struct Recognized {
        std::vector<bool> items; // by their old IDs
        std::vector<Successor> doubtful; // got their annotations by path or date, but may be other items
        std::vector<quint32> foldersWithOtherFiles; // old IDs, see FoundFolder::hasOtherFiles
    };
    // Files and folders can exchange their names, and programs can edit a file and also rename or move it.
    // Only when the new version is complete, its metadata tells which one each of them was. Then this gives
    // labels, comments and names to the right ones.
    int settleAnnotations(
        const Recognized &found, const std::function<MovedItems()> &movedItems, ItemData &now) const;
    // Marks the old contents of a folder that are somewhere else now.
    void findMoved(quint32 folder, MovedItems &moved, std::vector<bool> &found) const;

    // The old contents of an archive or disk image, unchanged. For an archive that was read again, the second
    // function keeps labels, comments and names for members with the same path.
    FoundMembers recallMembers(quint32 archive) const;
    void recogniseMembers(quint32 archive, FoundMembers &members) const;

private:
    class Siblings;
    enum class Absence {
        None,
        WithItsFolder,
        Alone
    }; // whether an item has left its old place; if it did so alone, it was most likely moved
    using Records = std::vector<const ItemRecord *>;
    using Sidecars = QHash<QByteArray, const platform::FolderEntry *>;

    bool isUnchanged(const ItemRecord &before, const ItemRecord &now) const;
    bool isSameBirth(TMTime before, TMTime now) const;
    bool hasOtherContent(const ItemRecord &before, const FoundEntry &entry) const;
    bool mayBeOtherPhoto(const ItemRecord &now) const;
    void readAgain(FoundEntry &entry) const;
    bool isInItsPlace(const ItemRecord &item) const;
    Absence absenceOf(const ItemRecord &item) const;
    Records equals(const QByteArray &key, const ItemRecord &now) const;
    const ItemRecord *movedFile(const FoundEntry &file) const;
    const ItemRecord *renamedFile(const FoundEntry &file, const Records &missed) const;
    const ItemRecord *renamedAndMovedFile(const FoundEntry &file) const;
    const ItemRecord *withCutName(const FoundEntry &entry, const Records &missed) const;
    const ItemRecord *movedPackage(const FoundEntry &folder) const;
    const ItemRecord *likeliestMoved(const Records &found) const;
    const ItemRecord *movedFolder(const FoundEntry &entry, const FoundFolder &folder, const Records &missed,
        const std::atomic<bool> &stop) const;
    QHash<quint32, int> formerHomes(const QByteArray &path, const std::atomic<bool> &stop) const;
    bool hasSameSidecars(const FoundEntry &file, const Sidecars &now, quint32 folderBefore) const;
    bool mayHaveNewTags(const ItemRecord &before, const ItemRecord &now) const;
    void keepFindings(const ItemRecord &before, FoundEntry &entry, const Sidecars &sidecars) const;
    bool hasSameSize(const ItemRecord &before, const FoundEntry &entry, const FoundFolder &folder) const;
    bool isAnnotated(quint32 item) const;
    bool holdsAnnotations(quint32 folder) const; // anywhere in it
    void keepAnnotations(const ItemRecord &before, FoundEntry &entry) const;
    std::vector<Successor> doubtfulAnnotated(const Recognized &found) const;
    int annotateAgain(quint32 item, quint32 source, bool hasOthers, ItemData &now) const;
    bool mayHoldCutNames(quint32 image) const;
    void knowArchiveAgain(const ItemRecord &before, FoundEntry &entry, bool isSame) const;
    void takeOver(const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder,
        const Sidecars &sidecars) const;
    FoundEntry asItWas(const ItemRecord &before) const;
    void keepAsItWas(const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder) const;

    const ScanSource &m_source;
    const PreviousItems m_items;
    const ClockShifts m_shifts;
    const qint64 m_lastUpdate; // Unix time, in whole minutes
};
