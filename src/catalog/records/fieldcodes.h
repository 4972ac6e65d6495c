#pragma once

#include <QtGlobal>

// Field types of a catalog's items. Texts are UTF-8, but 1 to 7 are MacRoman in old catalogs.
namespace ItemField {
enum Code : quint32 {
    Name = 1,
    Comment = 2,
    NameOnDisk = 4, // only if the item was renamed in the catalog but not on disk
    Version = 5,
    SecondVersion = 7,
    TextExcerpt = 9,
    FinderTags = 10, // one per line
    Isrc = 11,
    MoreText = 12, // the ID of a file or folder in a cloud store
    Id3 = 0x10001,
    MediaInfo = 0x10002,
    Iptc = 0x10005,
    Exif = 0x10006,
    Checksum = 0x10007, // MD5, 16 bytes
    Details = 0x10008, // many small values, see ItemDetail
};
}

// Tags inside ItemField::Details.
namespace ItemDetail {
enum Code : quint16 {
    FramesPerSecond = 1, // float
    LensName = 2,
    Duration = 3, // u64 seconds
    Channels = 6, // 16-byte records
    Subtitles = 7,
    VideoBitRate = 8, // u32 kbit/s
    AutomaticTags = 9,
    DownloadUrl = 10,
    ContactAddress = 11,
    ContactCity,
    ContactState,
    ContactPostalCode,
    ContactCountry,
    ContactPhone,
    ContactEmail,
    ContactWebsite,
    MoreFlags = 19, // u64 bit set
    CaptureDate = 20, // TMLongDateTime
    AltText = 21,
    ExtendedDescription = 22,
    BeatsPerMinute = 23, // u16
    SecondFrameRate = 25, // float
    Chapters = 28,
    TimeCode = 29,
    BlocksOfItem = 30, // u32: ID of the item whose data blocks this item uses
    ExposureBias = 31, // float
    SidecarDescription = 32,
    SidecarSpeakers,
    SidecarTags,
    SidecarTranscription,
    SidecarAuthor,
    ShutterCount = 37, // u32
    FurtherText1 = 38, // further texts are searched, but none of our readers writes them
    FurtherText2 = 39,
    AlbumArtist = 40,
    DiskNumber = 41, // u32
    DigitalSourceType = 42,
    DataMining = 43,
    CopyrightUrl = 44,
    AnalysisCache = 45,
};
}

// Field types of a catalog itself.
namespace CatalogField {
enum Code : quint32 {
    Name = 1,
    Comment = 2,
    VolumeName = 4,
    ForeignIconChanged = 6, // not empty if the program that made the catalog changed the icon
    Icon = 7,
    FolderPath = 13, // colon-separated, inside the volume; empty for a whole volume
    AudioDisc = 15, // see AudioDisc
    Genre = 17, // of an audio CD, like Year
    Year = 18,
    IconChanged = 20, // not empty if the icon was changed
    OriginalIcon = 21,
    FileName = 23, // always taken from the directory entry
    Location = 24,
    OwnSerialNumber = 25, // entered by people
    Extra1 = 26, // Extra1 to Extra5 are texts that people can use as they like
    Extra2,
    Extra3,
    Extra4,
    Extra5,
    Uuid = 31,
    MediaCatalogNumber = 32,
    MusicDiscId = 34,
    ReleaseId = 35, // of an audio CD
    DiskId = 36,
    Settings = 37,
    Statistics = 38,
    SerialNumber = 39,
    MountInformation = 40,
    FullPath = 41, // in memory only, for a file that was reached through an alias
    MoreText = 43,
    Barcode = 44,
    VolumeAlias = 256, // a server's address, or the Mac's own reference to the volume
    BackblazeId = 260,
    DropboxId = 261,
    ContentSize = 570, // 16 bytes; the first u64 is the total size of all files
    VolumeUuid = 0x56554944, // of the volume's file system; formatting the volume changes it
    FormerVolume = 0x46564F4C, // what identified the volume that this one has replaced
    IndexGeneration = 0x47454E52, // the number of the tape index from which the catalog was made, as text
    UpdateNumber = 0x55504454, // u64, a new random number for every update: see UpdateMark
    KeptItemIDs =
        0x4B494453, // the latest update, and the one since which items keep their IDs: see UpdateMark
    Arrivals = 0x41525256, // for each update, its date and the lowest ID that no item had yet; see arrivals.h
    HighestItemID = 0x48494944, // u32, if that item was removed: new ones must get higher IDs
};
}

// The kinds of media (dbmemCatBlock::mVolumeType) that need special treatment in the model.
namespace VolumeType {
enum : quint32 {
    Floppy = 1,
    AudioCD = 5,
    Server = 9,
    BluRay = 19,
    Backblaze = 23,
    Dropbox = 25,
    Canister = 26
};
}

// The types of data blocks an item can have. Each type is four characters, the first one most significant.
namespace BlockType {
enum Code : quint32 {
    Thumbnail = 0x6B617465, // JPEG
    AudioPreview = 0x6C75646F,
};
}
