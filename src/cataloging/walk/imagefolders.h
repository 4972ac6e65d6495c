#pragma once

#include "cataloging/archives/diskimage.h"
#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"
#include "platform/folderreading.h"

class PreviousVersion;

// A disk image as folders that can be walked like those of a volume. Their paths lead into a temporary
// folder, in which files lie only while they are needed: each time those that the walk wants next.
class ImageFolders final : private ListedFolders {
public:
    ImageFolders(const ScanSource &source, const DiskImage &image);

    // Examines them all. `top` has everything but its path and entries.
    void examine(FoundFolder &top, const PreviousVersion *previous, const std::function<bool()> &givesUp);
    QByteArray memberPath(const QByteArray &path) const; // of a path in these folders

    bool needsUnpacking(const FoundEntry &entry) const; // for the readers
    // Whether unpackFrom() would not bring it. Since that takes away what was there, nobody may be reading.
    bool wasTried(const QByteArray &path) const;
    ArchiveOutcome unpackFrom(const QByteArray &path, crashGuardBlock &helper);
    bool isThere(const QByteArray &path) const;

private:
    // A file with its sidecars, or a folder with all in it.
    struct Want {
        std::vector<quint32> members;
        bool wasTried = false;
    };
    using Sidecars = QMultiHash<QByteArray, quint32>; // by their names in lower case

    bool holds(const QByteArray &path) const override;
    quint64 sizeOfFolder(const QByteArray &path) const override;

    quint32 numberOf(const QByteArray &path) const;
    platform::FolderListing listingOf(quint32 folder) const;
    void examineFrom(
        FoundFolder &folder, const PreviousVersion *previous, const std::function<bool()> &givesUp);
    Sidecars sidecarsIn(const FoundFolder &folder) const;
    void noteWant(const FoundEntry &entry, const FoundFolder &folder, const Sidecars &sidecars);

    const ScanSource &m_source;
    const DiskImage &m_image;
    const TemporaryFolder m_folder{crashGuardTemporaryFolder()};
    const QByteArray m_top;
    std::vector<Want> m_wants; // in the order of the walk
    QHash<quint32, size_t> m_wantOfMember;
    size_t m_firstUnpacked = 0, m_endOfUnpacked = 0; // of the wants
};
