#pragma once

// Results of the engine functions: 0 is success, a positive number below 1000 is the system's own
// error number, and the rest are the names below. ioGetErrorStringID() tells which text explains one.
namespace Result {
enum : int {
    Ok = 0,
    Failed = -1,
    Missing = -2,
    NoStorage = -3,
    NoVolumeSession = -3,
    NoSource = -4,
    DirectoryFull = -33,
    DiskFull = -34,
    NoSuchVolume = -35,
    EndOfFile = -39,
    FileNotFound = -43,
    VolumeWriteProtected = -44,
    VolumeLocked = -46,
    FileLocked = -45,
    FileExists = -48,
    BadParameter = -50,
    WritePermission = -61,
    OutOfMemory = -108,
    NoPath = -127,
    Cancelled = -128,

    // File servers.
    AccessDenied = -5000,
    ServerDiskFull = -5008,
    ServerVolumeLocked = -5031,
    ServerItemLocked = -5032,

    // Moves, tags and the Trash answer with these.
    NoSuchFile = 4,
    NoWritePermission = 513,
    FileExistsAlready = 516,
    OutOfSpace = 640,

    // Record stores.
    DamagedChain = -403,
    EmptyRecord = -404,
    RepeatedField = -405,
    StoreOutOfMemory = 22001,
    NotFound = 22002,
    BadPosition = 22003,
};
}
