#pragma once

#include "metadata/client/archiveprotocol.h"

#include <functional>

class crashGuardBlock;

// Called with each portion as it arrives. Return false to stop; the outcome is then TooManyMembers.
using TakeEntries = std::function<bool(const std::vector<ArchiveEntry> &)>;

// Entries that arrived before an error are valid. A disk image needs an empty `workFolder`, which must exist
// for as long as members may be unpacked.
ArchiveOutcome crashGuardListArchive(crashGuardBlock &guard, const QString &path, ArchiveKind kind,
    const QString &workFolder, const TakeEntries &take);

// Unpacks files of a disk image, given by their listed paths. They are placed below `folder` + "/" +
// `volume.top` and are read-only. After an error, some may be missing or incomplete.
ArchiveOutcome crashGuardUnpackMembers(
    crashGuardBlock &guard, const ImageVolume &volume, const QByteArrayList &members, const QString &folder);
