#pragma once

#include "cataloging/update/annotations.h"
#include "cataloging/update/clockshifts.h"
#include "platform/files/folderreading.h"

struct ScanSource;

// Finds out where a new file or folder was before, while the disk is being read. Nobody knows yet what is in
// the other folders, so this looks at single places on the disk: an old item that is still there was copied,
// not moved. The functions return null if the file or folder wasn't in the catalog, or if several items are
// equally likely.
class FormerPlaces {
public:
    using Records = std::vector<const ItemRecord *>;

    FormerPlaces(const ScanSource &source, const PreviousItems &items, const ClockShifts &shifts,
        const Annotations &annotations);

    // `missed` are the old items of the same folder that aren't there any more; the files are sorted by size.
    const ItemRecord *ofMovedFile(const FoundEntry &file) const; // with the same name
    const ItemRecord *ofRenamedFile(const FoundEntry &file, const Records &missed) const;
    const ItemRecord *ofRenamedAndMovedFile(const FoundEntry &file) const;
    // An item that was renamed or moved, if its number on the disk tells which one it is.
    const ItemRecord *ofNumbered(const FoundEntry &entry, const FoundFolder &parent) const;
    const ItemRecord *ofFolder(const FoundEntry &entry, const FoundFolder &parent, const Records &missed,
        const std::atomic<bool> &stop) const;
    // Finds an item in a disk image that an earlier version of the program stored with a shortened name.
    const ItemRecord *withCutName(const FoundEntry &entry, const Records &missed) const;
    // Whether the file or folder is still there, unchanged.
    bool isInItsPlace(const ItemRecord &item) const;

private:
    // Whether an item has left its old place. If it did so alone, it was most likely moved.
    enum class Absence { None, WithItsFolder, Alone };

    Absence absenceOf(const ItemRecord &item) const;
    Records equals(const QByteArray &key, const ItemRecord &now) const;
    const ItemRecord *likeliest(const Records &found) const;
    const ItemRecord *ofPackage(const FoundEntry &folder) const;
    QHash<quint32, int> homesOfContents(const QByteArray &path, const std::atomic<bool> &stop) const;
    std::vector<quint32> likelyFolders(
        const FoundEntry &entry, const QHash<quint32, int> &homes, const Records &missed) const;

    const ScanSource &m_source;
    const PreviousItems &m_items;
    const ClockShifts &m_shifts;
    const Annotations &m_annotations;
};
