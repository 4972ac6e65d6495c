/*
 * Lists or unpacks an archive by sending the helper one order and reading its replies until a
 * portion brings the outcome. Both public functions only build the order; askInPortions does the
 * exchange and readPortion checks each reply. The helper stays alive only if it has reported an
 * outcome itself. After a bad reply, a refusal by `take` or a cancellation it is ended.
 */
#include "metadata/client/archiveclient.h"

#include "core/files/fileengine.h"
#include "metadata/client/helperconnection.h"
#include "metadata/client/helperprotocol.h"

// Null stands for a failed read as well as for a reply that doesn't fit the request. The size is
// checked before the data is read, so a wrong head can't ask for a huge buffer.
static std::optional<ArchivePortion> readPortion(crashGuardBlock &guard, quint32 command)
{
    QByteArray bytes;
    if (guard.readDataNonBlocking(HelperReplyHead::size, &bytes) != 0)
        return {};
    const auto head = HelperReplyHead::decode(bytes);
    if (!head || head->command != command || head->dataSize > longestHelperRecords
        || guard.readDataNonBlocking(head->dataSize, &bytes) != 0)
        return {};
    return ArchivePortion::decode(bytes);
}

static ArchiveOutcome askInPortions(crashGuardBlock &guard, quint32 command, const QString &path,
    const ArchiveOrder &order, const TakeEntries &take)
{
    const QByteArray file = fileSystemPath(path), encoded = order.encode();
    if (file.isNull())
        return {ArchiveOutcome::Unreadable, "its path is not UTF-8"};
    ArchiveOutcome::Error error = ArchiveOutcome::HelperFailed;
    if (guard.send(encodeHelperRequest(command, quint32(encoded.size()), file) + encoded) == 0) {
        while (const std::optional<ArchivePortion> portion = readPortion(guard, command)) {
            // Entries are handed over before the outcome is looked at, because the last portion
            // may have both.
            if (!take(portion->entries)) {
                error = ArchiveOutcome::TooManyMembers;
                break;
            }
            if (portion->outcome)
                return *portion->outcome;
            if (guard.userDidCancel())
                break;
        }
    }
    // Portions of this order may still be on their way, and the next request would take them for
    // its own reply.
    guard.endHelper();
    return {guard.userDidCancel() ? ArchiveOutcome::Cancelled : error};
}

ArchiveOutcome crashGuardListArchive(crashGuardBlock &guard, const QString &path, ArchiveKind kind,
    const QString &workFolder, const TakeEntries &take)
{
    return askInPortions(guard, HelperCommand::ListArchive, path, {kind, workFolder}, take);
}

ArchiveOutcome crashGuardUnpackMembers(
    crashGuardBlock &guard, const ImageVolume &volume, const QByteArrayList &members, const QString &folder)
{
    ArchiveOrder order{ArchiveKind::DiskImage, folder, volume.format};
    // With a top of "disk/", the listed path "a/b.txt" becomes "disk/a/b.txt".
    for (const QByteArray &member : members)
        order.members << volume.top + member;
    return askInPortions(
        guard, HelperCommand::UnpackMembers, volume.file, order, [](const auto &) { return true; });
}
