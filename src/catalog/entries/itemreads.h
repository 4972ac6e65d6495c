#pragma once

#include "catalog/records/exifrecord.h"
#include "catalog/records/fieldcodes.h"
#include "catalog/storage/snapshot.h"

#include <QImage>

// Values of an item. Any thread may ask for them, and the catalog's items are loaded if necessary. If the
// item doesn't exist, the result is 0, false or null. To read many items, use ManyItemReads.

namespace ItemNumber {
enum Code : int {
    Size = 15,
    Created = 16, // classic seconds
    Modified = 17,
    Duration = 18, // seconds
    CreatedAsStored = 19, // catalog time
    ModifiedAsStored = 20,
    Height = 21,
    Width = 22,
    ThumbnailSize = 23, // bytes
};
}

namespace ItemAttribute {
enum Code : int {
    Folder = 13,
    InsideArchive = 14,
    ArchiveFile = 15, // a folder in the catalog, but one file on disk
    HasMetadata = 16,
    HasGps = 17,
    HasExif = 19,
    HasIptc = 20,
    HasId3 = 21,
    AudioTrack = 22,
    HasThumbnail = 23,
    HasTextExcerpt = 24,
    Alias = 25,
    HasAudioPreview = 26,
    Package = 27,
    HasKeywordsOrTags = 28,
    MetaItem = 29, // one item for many files, like an image sequence
    ContainsFolders = 30,
};
}

namespace ItemString {
enum Code : int {
    Name = 1,
    SizeWithBytes = 2,
    Comment = 3,
    Version = 4,
    Created = 5,
    Modified = 6,
    LabelName = 7,
    Kind = 8,
    CatalogPath = 9, // Catalog:folder:name
    TrackDuration = 10,
    TrackNumber = 11,
    DiscGenre = 12,
    DiscYear = 13,
    SecondVersion = 15,
    Size = 16,
    NameOnDisk = 17,
    NumberedName = 18, // the name with the number of a track; otherwise just the name
    Creator = 19,
    Type = 20,
    MediaInfo = 21,
    ContainerKind = 22,
    Checksum = 23,
    CreatedDayLong = 24,
    CreatedDayShort = 25,
    GpsPosition = 26,
    Caption = 30,
    Keywords = 31,
    TextExcerpt = 32,
    Lyrics = 33,
    FinderTags = 34, // one per line
    Isrc = 35,
    FinderTagsInOneLine = 36,
    MoreText = 37,
};
}

quint64 dbGetCatItemIntegerData(quint32 catalog, quint32 item, ItemNumber::Code selector);
bool dbGetCatItemAttribute(quint32 catalog, quint32 item, ItemAttribute::Code attribute);
QString dbGetCatItemString(quint32 catalog, quint32 item, ItemString::Code selector);
int dbGetCatItemLabel(quint32 catalog, quint32 item);

// Use these if you already have a reader.
quint64 itemNumber(const ItemReader &item, ItemNumber::Code selector);
bool itemAttribute(const ItemReader &item, ItemAttribute::Code attribute);
QString itemString(const ItemReader &item, ItemString::Code selector);

struct CatItemShortInfo {
    quint32 catalog = 0;
    quint32 item = 0;
    quint32 parent = 0;
    quint16 label = 0;
    quint32 flags = 0; // ItemFlag
    MacSeconds created = 0;
    MacSeconds modified = 0;
    quint64 size = 0;
    quint32 creator = 0; // files only
    quint32 folderWord = 0; // folders only
    CatalogStatus catalogStatus = {};
    quint16 trackNumber = 0;
};
// Item 0 isn't an error and gives zeros.
int dbGetCatItemShortInfo(quint32 catalog, quint32 item, CatItemShortInfo *info);
int dbCopyCatItemInfoByIndex(quint32 catalog, quint64 index, ItemRecord *record);
quint32 dbGetLastUsedCatItemID(quint32 catalog); // noID if it is locked or being updated

// Returns a copy of one ItemField; null if it's missing or empty.
QByteArray dbGetCatItemExtraNameData(quint32 catalog, quint32 item, ItemField::Code field);
// Texts, numbers, dates and audio tracks, by their ItemDetail tags.
ItemDetails dbGetCatItemDetails(quint32 catalog, quint32 item);
bool dbCatItemGetMoreFlag(quint32 catalog, quint32 item, quint64 mask);
std::optional<ExifPosition> dbGetCatItemGPSCoordinates(quint32 catalog, quint32 item);

// Returns the direct children, sorted by ID. Without `includeFiles`, only folders. Folder 0 is the top.
int dbGetAllCatItemsInFolder(quint32 catalog, quint32 folder, std::vector<quint32> *items, bool includeFiles);
// Appends everything below the folder, at any depth.
int dbGetAllCatItemsInFolderAndSubFolders(
    quint32 catalog, quint32 folder, std::vector<quint32> *items, bool filesOnly);

// These read from the catalog's file. Null if there is nothing.
QByteArray dbGetBLOBForCatItem(quint32 catalog, quint32 item, BlockType::Code type);
QImage dbGetPreviewForCatItem(quint32 catalog, quint32 item);
