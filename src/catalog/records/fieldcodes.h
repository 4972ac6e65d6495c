#pragma once

#include <QtGlobal>

// Field types of a catalog's items. Texts are UTF-8; 1 to 7 are MacRoman in old catalogs.
namespace ItemField {
enum Code : quint32 {
    Name = 1,
    Comment = 2,
    NameOnDisk = 4, // of an item renamed in the catalog only
    Version = 5,
    SecondVersion = 7,
    TextExcerpt = 9,
    FinderTags = 10, // one a line
    Isrc = 11,
    MoreText = 12,
    Id3 = 0x10001,
    MediaInfo = 0x10002,
    Iptc = 0x10005,
    Exif = 0x10006,
    Checksum = 0x10007, // MD5, 16 bytes
    Details = 0x10008, // a small buffer of ItemDetail values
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
    BlocksOfItem = 30, // u32: whose data blocks this item uses
    ExposureBias = 31, // float
    SidecarDescription = 32,
    SidecarSpeakers,
    SidecarTags,
    SidecarTranscription,
    SidecarAuthor,
    ShutterCount = 37, // u32
    FurtherText1 = 38, // further texts are searched, but written by no reader of ours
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
    ForeignIconChanged = 6, // not empty: the icon was changed by the program that made the catalog
    Icon = 7,
    FolderPath = 13, // colon-separated, inside the volume; empty for a whole volume
    AudioDisc = 15, // big-endian words: seconds, disc ID, three zeros, flags
    Genre = 17, // of an audio CD, as the year
    Year = 18,
    IconChanged = 20, // not empty: it was
    OriginalIcon = 21,
    FileName = 23, // always from the directory entry
    Location = 24,
    OwnSerialNumber = 25, // given by people
    Extra1 = 26, // free texts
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
    FullPath = 41, // in memory only: the file was reached through an alias
    MoreText = 43,
    Barcode = 44,
    VolumeAlias = 256, // of a server: its address, or what a Mac keeps in place of one
    BackblazeId = 260,
    DropboxId = 261,
    ContentSize = 570, // 16 bytes; the first u64 is the size of all files
    VolumeUuid = 0x56554944, // of the volume's file system; formatting changes it
    UpdateNumber = 0x55504454, // u64, drawn anew by every update: see UpdateMark
};
}

// The kinds of media (dbmemCatBlock::mVolumeType) that the model treats in a way of their own.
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

// What the data-block zone holds for an item: a four-character type, its first letter the most significant.
namespace BlockType {
enum Code : quint32 {
    Thumbnail = 0x6B617465, // JPEG
    AudioPreview = 0x6C75646F,
};
}
