/*
 * Picks the lister by the kind in the order and hands it the reply to fill. A disk image that is a
 * folder goes straight to its lister; anything else is opened first, and an error of that file
 * outranks what the lister concluded.
 */
#include "helper/archives/listers.h"

#include "core/files/fileengine.h"
#include "helper/archives/imagelister.h"
#include "helper/archives/inputfile.h"
#include "helper/archives/lsarlister.h"
#include "helper/archives/streamlister.h"
#include "helper/archives/ziplister.h"

static ArchiveOutcome rarEnter(InputFile &file, const QString &path, ArchiveReply &reply)
{
    if (file.read(0, 7) != "Rar!\x1A\x07\x01")
        return olderRarEnter(path, reply);
    const ArchiveOutcome outcome = rar5Enter(file, reply);
    // Entries that were already sent would be listed twice by a second attempt, so lsar gets its
    // turn only after a failure without any.
    if (!outcome.error || reply.hasEntries())
        return outcome;
    // libarchive stops at the first encrypted member, even if its name isn't encrypted.
    const ArchiveOutcome second = olderRarEnter(path, reply);
    return reply.hasEntries() || second.error == ArchiveOutcome::Encrypted ? second : outcome;
}

static ArchiveOutcome listFile(
    InputFile &file, const QString &path, const ArchiveOrder &order, ArchiveReply &reply)
{
    switch (order.kind) {
    case ArchiveKind::Zip:
        return zipEnter(file, reply);
    case ArchiveKind::Tar:
        return tar2Enter(file, reply);
    case ArchiveKind::Rar:
        return rarEnter(file, path, reply);
    case ArchiveKind::StuffIt:
        return stuffit5Enter(path, reply);
    case ArchiveKind::StuffItX:
        return stuffitDeluxeEnter(path, reply);
    case ArchiveKind::DiskImage:
        return listDiskImage(path, order.folder, reply);
    default:
        return {ArchiveOutcome::UnknownFormat};
    }
}

ArchiveOutcome listArchive(const QString &path, const ArchiveOrder &order, ArchiveReply &reply)
{
    if (order.kind == ArchiveKind::DiskImage && fePathIsFolder(path))
        return listDiskImage(path, order.folder, reply);
    InputFile file(path);
    const ArchiveOutcome outcome = file.error() ? ArchiveOutcome() : listFile(file, path, order, reply);
    // Checked again after listing, because a failed read returns fewer bytes, which a lister can't
    // tell from the end of the file.
    return file.error() ? ArchiveOutcome{ArchiveOutcome::Unreadable, qt_error_string(file.error())} : outcome;
}
