#pragma once

// What a function returns if it saves, moves or changes something. It is a number, which scripts and logs
// show. 0 is success, positive numbers below 1000 are mostly errno values, and all others are named here.
// Some names share a number; which one is meant depends on the function that returned it. resultText()
// (core/feedback/resulttext.h) has the words for people.
//
// Ignoring a Result doesn't compile: pass it on, tell people, log it, or say why it doesn't matter. It
// converts to and from int. Only `?:` needs the same type on both sides, so write `Result error` and
// `Result::Ok` there.
class [[nodiscard]] Result {
public:
    enum : int {
        Ok = 0,
        Failed = -1,
        Missing = -2,
        NoStorage = -3,
        NoVolumeSession = -3,
        NoSource = -4,
        BadParameter = -50,
        OutOfMemory = -108,
        Cancelled = -128,

        // Files and volumes.
        DirectoryFull = -33,
        DiskFull = -34,
        NoSuchVolume = -35,
        EndOfFile = -39,
        FileNotFound = -43,
        VolumeWriteProtected = -44,
        FileLocked = -45,
        VolumeLocked = -46,
        FileExists = -48,
        WritePermission = -61,
        NoPath = -127,
        OldWritePermission = 112, // from old file functions
        OldDiskFull = -192, // from old file functions
        Busy = 16, // EBUSY; for a catalog: another computer is saving it, or it is being updated

        // File servers.
        AccessDenied = -5000,
        ServerDiskFull = -5008,
        ServerVolumeLocked = -5031,
        ServerItemLocked = -5032,

        // Moves, tags and the Trash.
        NoSuchFile = 4,
        NoWritePermission = 513,
        FileExistsAlready = 516,
        HiddenName = 23031, // begins with a period
        OutOfSpace = 640,
        CannotHoldTags = 23006, // the disk can't, like most USB sticks
        CommaInTag = 23029, // file managers read it as two tags
        TrashFull = 23028, // the disk has no room for the Trash's note about another file

        // Record stores.
        DamagedChain = -403,
        EmptyRecord = -404,
        RepeatedField = -405,
        StoreOutOfMemory = 22001,
        NotFound = 22002,
        BadPosition = 22003,

        // Opening and loading a catalog.
        HiddenFile = -5,
        NoRegularFile = -6,
        FileTooShort = -8,
        NotLoadable = 19,

        // Saving a catalog.
        NoCatalogFolder = 23003,
        NewerVersion = 23004,
        CatalogRemoved = -9,

        // Catalogs and their folders in the list.
        CatalogLocked = -2,
        FolderNotMade = -7,
        NoVolumeToReconnect = -13,
        UnknownCatalog = 13,
        UnknownFolder = 13,
        BadLabel = 23005,

        // Updating a catalog.
        UpdateNoCatalog = -2,
        UpdateLocked = -3, // or written by a newer version
        UpdateAudioDisc = -4,
        UpdateRunning = -5,
        UpdateNotMounted = -6,
        UpdateFolderMissing = -7, // in an unattended update
        UpdateNotReconnected = -8, // its folder is missing, and people didn't choose another one
        UpdateOvertaken = 23010, // someone else's update finished first and was kept

        // Items.
        NoItem = -1,
        ItemsCatalogUnknown = -2,
        ItemsNotLoaded = -3,
        ItemMissing = -4,
        TextNotEditable = -5,
        EmptyName = -3,
        NoExifRecord = -13,
        MediumMissing = -14,
        CannotExpand = -1,
        ChildrenNotLoaded = -2,
        NoSuchChild = -3,
        BookmarkCatalogNotFound = -1984,
        BookmarkItemNotFound = -1999,

        // The change was made, but not to everything that belongs to it: see tookEffect().
        SidecarLeftBehind = 23001,
        CommentNotInFile = 23002,

        // People may not change this item or its file.
        ChangesForbidden = 23011, // by their own settings
        AnotherFile = 23012, // it has replaced the cataloged file
        DeletedMeanwhile = 23013, // by another computer or program

        // Writing metadata to files. After these errors, the file is unchanged.
        ToolMissing = 23021, // exiftool
        ToolFailed = 23022, // the file may be damaged, or exiftool hangs
        CannotHoldValue = 23023, // this kind of file can't
        ChangedMeanwhile = 23024,
        UnreadableSidecar = 23025,
        SidecarElsewhere = 23026, // it is a link to a file outside the cataloged folder
        BeingWritten = 23030, // by another program
        DateOutOfRange = 23027, // for creation dates, which are stored in catalog time

        // Reading media.
        NothingFound = -1,
        CannotOpenFile = -1,
        CannotReadFile = -2,
        NoManifest = -2,
        CannotReadPicture = -13,
        VideoIsOff = -5019,

        // Talking to Glintwick.
        HelperStopped = -2, // it has ended, or people canceled
        HelperTimeOut = -5,
        HelperNotRunning = -5,
        HelperCannotWrite = -7,
        ReplyDoesNotFit = -8,
        NoReply = -9,
        ReplyWithoutData = -10,
        ReplyPartsMissing = -12,
        ReplyTooLong = -13,

        // Searching.
        QueryFull = -1,
        NoQueryText = -2,
        NoSecondQueryText = -3,
        FoundItemsFull = 2012,
    };

    constexpr Result(int number = Ok)
        : m_number(number)
    {
    }
    constexpr operator int() const { return m_number; }

    constexpr bool tookEffect() const
    {
        return m_number == Ok || m_number == SidecarLeftBehind || m_number == CommentNotInFile;
    }

    void logFailure(const char *doing) const; // logs "saving the cache failed (-34)"
    constexpr void ignore(const char * /* why */) const { }

private:
    int m_number;
};
