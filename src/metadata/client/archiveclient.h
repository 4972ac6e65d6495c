#pragma once

#include "metadata/client/archiveprotocol.h"

#include <functional>

class crashGuardBlock;

// Gets each portion as it comes. With false it has had enough: TooManyMembers.
using TakeEntries = std::function<bool(const std::vector<ArchiveEntry> &)>;

// What was taken before an error is sound. A disk image needs an empty `workFolder`, which must stay as long
// as members are to be unpacked.
ArchiveOutcome crashGuardListArchive(crashGuardBlock &guard, const QString &path, ArchiveKind kind,
    const QString &workFolder, const TakeEntries &take);

// Files of a disk image, by the paths that were listed. They come to lie below `folder` + "/" + `volume.top`,
// read-only; whatever the outcome, some may be there and others missing or cut short.
ArchiveOutcome crashGuardUnpackMembers(
    crashGuardBlock &guard, const ImageVolume &volume, const QByteArrayList &members, const QString &folder);
