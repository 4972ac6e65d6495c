#pragma once

#include "cataloging/update/clockshifts.h"
#include "cataloging/update/foundfolder.h"
#include "cataloging/update/previousitems.h"
#include "platform/folderreading.h"

struct ScanSource;

// Whether a folder is one document to the readers, and so becomes a file in the catalogue.
bool becomesOneFile(QByteArrayView folderName, const ItemRecord &folder, const ReaderSettings &wanted);

// Knows the files and folders of a catalogue again while it is updated. What people gave an item (label,
// comment, a name in the catalogue only) stays with
//   - whatever has its name in the same folder, also when that folder was renamed or moved,
//   - else a file of the same name, size and dates anywhere: first one that is no longer where it was,
//   - else a file that was renamed in its folder.
// What the readers found stays while the size and the dates do, and those of the file's sidecars. What is
// there but cannot be looked at stays as it was, with everything in it. A package that was walked as a
// folder stays one while something in it has what people gave.
class PreviousVersion {
public:
    PreviousVersion(const CatalogContents &contents, const ScanSource &source);

    const ItemData &data() const { return m_items.data(); }
    // Fills in the entries of a folder that was just read. Any thread.
    void recognise(
        FoundFolder &folder, const platform::FolderListing &listing, const std::atomic<bool> &stop) const;
    // Gives a folder that cannot be read the entries that it had. One that has gone meanwhile gets them when
    // people wrote something about them.
    void recall(FoundFolder &folder) const;
    // Whether people wrote something about what lay in a folder, apart from the items that are `known` again.
    bool wouldLoseAnnotations(quint32 folder, const std::vector<bool> &known) const;

    // Of an archive or disk image: all that it held, as it was; and for one that was listed anew, what people
    // gave the members of the same paths.
    FoundMembers recallMembers(quint32 archive) const;
    void recogniseMembers(quint32 archive, FoundMembers &members) const;

private:
    class Siblings;
    enum class Absence {
        None,
        WithItsFolder,
        Alone
    }; // from its old place; the later, the surer it has moved
    using Records = std::vector<const ItemRecord *>;
    using Sidecars = QHash<QByteArray, const platform::FolderEntry *>;

    bool isUnchanged(const ItemRecord &before, const ItemRecord &now) const;
    bool isSameBirth(TMTime before, TMTime now) const;
    bool isInItsPlace(const ItemRecord &item) const;
    Absence absenceOf(const ItemRecord &item) const;
    Records equals(const QByteArray &key, const ItemRecord &now) const;
    const ItemRecord *movedFile(const FoundEntry &file) const;
    const ItemRecord *renamedFile(const FoundEntry &file, const Records &missed) const;
    const ItemRecord *withCutName(const FoundEntry &entry, const Records &missed) const;
    const ItemRecord *movedPackage(const FoundEntry &folder) const;
    const ItemRecord *likeliestMoved(const Records &found) const;
    const ItemRecord *movedFolder(const FoundEntry &entry, const FoundFolder &folder, const Records &missed,
        const std::atomic<bool> &stop) const;
    QHash<quint32, int> formerHomes(const QByteArray &path, const std::atomic<bool> &stop) const;
    bool hasSameSidecars(const FoundEntry &file, const Sidecars &now, quint32 folderBefore) const;
    void keepFindings(const ItemRecord &before, FoundEntry &entry, const Sidecars &sidecars) const;
    bool hasSameSize(const ItemRecord &before, const FoundEntry &entry, const FoundFolder &folder) const;
    bool isAnnotated(quint32 item) const;
    bool holdsAnnotations(quint32 folder) const; // anywhere below it
    void keepAnnotations(const ItemRecord &before, FoundEntry &entry) const;
    bool mayHoldCutNames(quint32 image) const;
    void knowArchiveAgain(const ItemRecord &before, FoundEntry &entry, bool isSame) const;
    void takeOver(const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder,
        const Sidecars &sidecars) const;
    FoundEntry asItWas(const ItemRecord &before) const;
    void keepAsItWas(const ItemRecord &before, FoundEntry &entry, const FoundFolder &folder) const;

    const ScanSource &m_source;
    const PreviousItems m_items;
    const ClockShifts m_shifts;
};
