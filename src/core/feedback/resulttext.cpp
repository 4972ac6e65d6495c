/*
 * Finds words for result codes, which can be the program's own or errno values. resultText() first
 * looks for the exact code, then for the group that ioGetErrorStringID() puts it in, and otherwise
 * settles for the text of an unexpected error. mayWorkLater() uses the same groups, so moving a
 * code to another group can change both its text and whether trying again is considered
 * worthwhile.
 */
#include "core/feedback/resulttext.h"

#include "core/feedback/resulttext.texts.h"

#include <cerrno>

quint32 ioGetErrorStringID(qint32 code)
{
    switch (code) {
    case Result::FileNotFound:
    case Result::NoSuchVolume:
    case Result::NoSuchFile:
        return 2;
    case Result::WritePermission:
    case Result::VolumeWriteProtected:
    case Result::VolumeLocked:
    case Result::AccessDenied:
    case Result::ServerVolumeLocked:
    case Result::ServerItemLocked:
    case Result::NoWritePermission:
    case Result::OldWritePermission:
        return 3;
    case Result::DiskFull:
    case Result::DirectoryFull:
    case Result::ServerDiskFull:
    case Result::OutOfSpace:
    case ENOSPC:
    case Result::OldDiskFull:
        return 4;
    case Result::FileExistsAlready:
        return 6;
    case Result::Failed:
        return 9;
    case Result::FileLocked:
        return 13;
    default:
        // Has no entry in byStringID, so a code that isn't in byResult either ends up as
        // UnexpectedError.
        return 1;
    }
}

bool mayWorkLater(Result result)
{
    // These must stay equal to the numbers that ioGetErrorStringID() returns for its groups.
    constexpr quint32 writeProtected = 3, full = 4;
    switch (result) {
    // The cases up here are codes that the group test below would miss. EROFS and EDQUOT have no
    // case in ioGetErrorStringID(), and FileLocked gives 13, which is neither of the two groups.
    case EROFS:
    case EDQUOT:
    case ETIMEDOUT:
    case Result::Busy:
    case Result::FileLocked:
    case Result::TrashFull:
    case Result::BeingWritten:
    case Result::MediumMissing:
        return true;
    default:
        // For example, DirectoryFull gives 4 and may work later, while FileNotFound gives 2 and
        // may not.
        return ioGetErrorStringID(result) == writeProtected || ioGetErrorStringID(result) == full;
    }
}

QString resultText(Result result)
{
    // Searched from the top before the groups, so an entry here overrides the text of a code's
    // group. It holds text IDs, and only the one that matches is turned into a string.
    static constexpr std::pair<int, TextID> byResult[] = {
        {Result::Busy, Text::ReasonBusy},
        {Result::NoCatalogFolder, Text::ReasonNoCatalogFolder},
        {Result::NewerVersion, Text::ReasonNewerVersion},
        {Result::UpdateOvertaken, Text::ReasonUpdateOvertaken},
        {Result::MediumMissing, Text::ReasonMediumMissing},
        {Result::CannotHoldTags, Text::ReasonCannotHoldTags},
        {Result::CommaInTag, Text::ReasonCommaInTag},
        {Result::SidecarLeftBehind, Text::ReasonSidecarLeftBehind},
        {Result::CommentNotInFile, Text::ReasonCommentNotInFile},
        {Result::ChangesForbidden, Text::ReasonChangesForbidden},
        {Result::AnotherFile, Text::ReasonAnotherFile},
        {Result::DeletedMeanwhile, Text::ReasonDeletedMeanwhile},
        {Result::ToolMissing, Text::ReasonToolMissing},
        {Result::ToolFailed, Text::ReasonToolFailed},
        {Result::CannotHoldValue, Text::ReasonCannotHoldValue},
        {Result::ChangedMeanwhile, Text::ReasonChangedMeanwhile},
        {Result::BeingWritten, Text::ReasonBeingWritten},
        {Result::UnreadableSidecar, Text::ReasonUnreadableSidecar},
        {Result::SidecarElsewhere, Text::ReasonSidecarElsewhere},
        {Result::DateOutOfRange, Text::ReasonDateOutOfRange},
        {Result::TrashFull, Text::ReasonTrashFull},
        {Result::BadParameter, Text::ReasonUnusable},
        {Result::BadLabel, Text::ReasonUnusable},
        {Result::OutOfMemory, Text::ReasonOutOfMemory},
        {Result::EndOfFile, Text::ReasonDamaged},
        {Result::DamagedChain, Text::ReasonDamaged},
        {Result::NotFound, Text::ReasonNotFound},
        {Result::NoPath, Text::ReasonNotFound},
        {Result::FileExists, Text::ReasonNameExists},
        {Result::HiddenName, Text::ReasonHiddenName},
        {ENOENT, Text::ReasonNotFound},
        {EEXIST, Text::ReasonNameExists},
        {EROFS, Text::ReasonWriteProtected},
        {EDQUOT, Text::ReasonDiskFull},
        {EXDEV, Text::ReasonOtherDisk},
        {ENAMETOOLONG, Text::ReasonNameTooLong},
        {EFBIG, Text::ReasonFileTooLarge},
        {EINVAL, Text::ReasonUnusable}, // for a name that the volume doesn't allow
        {EOPNOTSUPP, Text::ReasonNotSupported},
        {ELOOP, Text::ReasonIsLink},
        {EIO, Text::ReasonDiskFault},
        {ETIMEDOUT, Text::ReasonNoResponse},
        {EBADMSG, Text::ReasonDiskFault},
        {EUCLEAN, Text::ReasonDiskFault},
        {ENOMEM, Text::ReasonOutOfMemory},
        {ENXIO, Text::ReasonNotFound},
        {ENOMEDIUM, Text::ReasonNotFound},
        {ESTALE, Text::ReasonNotFound},
        {ENETDOWN, Text::ReasonNoResponse},
        {ENETUNREACH, Text::ReasonNoResponse},
        {EHOSTUNREACH, Text::ReasonNoResponse},
        {ENOTCONN, Text::ReasonNoResponse},
        {ECONNABORTED, Text::ReasonNoResponse},
        {ECONNRESET, Text::ReasonNoResponse},
        {EREMOTEIO, Text::ReasonNoResponse},
    };
    // The numbers are those of ioGetErrorStringID(). ENOSPC, for instance, isn't in byResult, gets
    // 4 there and so becomes ReasonDiskFull. A new group needs a line here, or its codes stay
    // unexpected errors.
    static constexpr std::pair<quint32, TextID> byStringID[] = {
        {2, Text::ReasonNotFound},
        {3, Text::ReasonWriteProtected},
        {4, Text::ReasonDiskFull},
        {6, Text::ReasonNameExists},
        {9, Text::DidNotSucceed},
        {13, Text::ReasonLocked},
    };
    for (const auto &[number, text] : byResult) {
        if (number == result)
            return text();
    }
    for (const auto &[id, text] : byStringID) {
        if (id == ioGetErrorStringID(result))
            return text();
    }
    return Text::UnexpectedError();
}

QString resultText(Result result, const QString &path)
{
    const QString reason = resultText(result);
    // Compares the finished text and not the code, so this covers each code that is worded as "not
    // found", such as ENOENT and ESTALE. Any other reason, such as write protection, is kept even
    // if the name is unreadable.
    const bool isUnreadable = path.contains(QChar::ReplacementCharacter) && reason == Text::ReasonNotFound();
    return isUnreadable ? Text::ReasonNameNotUtf8() : reason;
}

QString withReason(const QString &line, Result result)
{
    const QString reason = resultText(result);
    // The general sentence would add nothing to a log line, so the line stays as it was. With
    // ENOSPC, it gets ": " and the text of ReasonDiskFull.
    return reason == Text::UnexpectedError() ? line : line + ": " + reason;
}
