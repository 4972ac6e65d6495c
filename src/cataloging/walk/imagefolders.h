#pragma once

#include "cataloging/archives/diskimage.h"
#include "cataloging/update/foundfolder.h"
#include "cataloging/update/scansource.h"
#include "platform/files/folderreading.h"

class PreviousVersion;

// Shows a disk image as folders that can be cataloged like those of a volume. Their paths lead to a temporary
// folder. Files are unpacked there only while they are needed, always the ones that the walk needs next.
class ImageFolders final : private ListedFolders {
public:
    ImageFolders(const ScanSource &source, const DiskImage &image);

    // Examines all folders. Everything in `top` except its path and entries must be set.
    void examine(FoundFolder &top, const PreviousVersion *previous, const std::function<bool()> &givesUp);
    QByteArray memberPath(const QByteArray &path) const; // converts a path in these folders

    bool needsUnpacking(const FoundEntry &entry) const; // whether the readers need the file itself
    // True if unpackFrom() wouldn't help, because the file was already tried. unpackFrom() deletes the files
    // that were unpacked before, so nobody may be reading them.
    bool wasTried(const QByteArray &path) const;
    ArchiveOutcome unpackFrom(const QByteArray &path, crashGuardBlock &helper);
    bool isThere(const QByteArray &path) const;

private:
    // A file with its sidecars, or a folder with everything in it.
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
    size_t m_firstUnpacked = 0, m_endOfUnpacked = 0; // the range in m_wants that is unpacked now
};
