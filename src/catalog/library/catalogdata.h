#pragma once

#include "catalog/records/fieldcodes.h"
#include "catalog/storage/catalog.h"
#include "core/base/results.h"

#include <QImage>

// Values of catalogs. Nothing here loads their items. For an unknown catalog, the result is 0, false or null,
// and changes return Result::NotFound.

namespace CatalogString {
enum Code : int {
    Name = 1,
    MediaType = 2,
    FileSystem = 3,
    VolumeSize = 4,
    FreeSpace = 5,
    Files = 6,
    Folders = 7,
    VolumeCreated = 8,
    VolumeModified = 9,
    FileName = 10,
    FileSize = 11,
    Created = 12,
    CreatedByVersion = 13,
    Modified = 14,
    ModifiedByVersion = 15,
    LabelName = 16,
    Comment = 17,
    VolumeName = 18,
    Tracks = 19,
    DiscDuration = 20,
    Genre = 21,
    Year = 22,
    SerialNumber = 23, // the one entered by people
    Location = 24,
    Extra1 = 25,
    Extra2,
    Extra3,
    Extra4,
    Extra5,
    MediaDescription = 30,
    FileVersion = 31,
    ShortSize = 32, // the duration of an audio CD
    HasBlocks = 33,
    MediaCatalogNumber = 35,
    UsedSpace = 36,
    FolderPath = 37,
    DiskId = 38,
    BackblazeId = 39,
    DropboxId = 40,
    Updated = 41,
    UpdatedByVersion = 42,
    DiskSerialNumber = 43,
    MountInformation = 44,
    MoreText = 45,
    Barcode = 46,
    MusicDiscId = 47,
};
}

// Dates are classic seconds.
namespace CatalogNumber {
enum Code : int {
    VolumeSize = 13,
    Created = 14,
    Modified = 15,
    VolumeCreated = 16,
    VolumeModified = 17,
    FreeSpace = 18,
    DiscDuration = 19, // same as Items if there is no record of the disc
    Items = 20,
    Files = 21,
    Folders = 22,
    UsedSize = 23,
    Updated = 24,
};
}

constexpr quint32 storesChecksums = 1; // a bit of dbmemCatBlock::mFeatureFlags1

namespace CatalogFeature {
enum Code : int { Checksums = 1, VolumeAlias, Icon, CurrentFormat, Backblaze, Dropbox, Canister };
}

QString dbGetCatalogString(quint32 catalog, CatalogString::Code selector);
quint64 dbGetCatalogIntegerData(quint32 catalog, CatalogNumber::Code selector);
bool dbHasCatalogFeature(quint32 catalog, CatalogFeature::Code feature);
QString dbCatalogGetMediaTypeString(quint32 catalog);

// The values of the file's header. For an audio CD, those of the volume are 0.
struct CatalogShortInfos : dbmemCatBlock {
    quint32 depth = 0; // the number of catalog folders around it, without the database folder
};
int dbGetCatalogShortInfos(quint32 catalog, CatalogShortInfos *infos);

int dbGetCatalogLabel(quint32 catalog);
quint32 dbGetCatalogMediaType(quint32 catalog); // a VolumeType
bool dbCatalogIsAudioCD(quint32 catalog);
bool dbGetCatalogIsJustFolder(quint32 catalog);
bool dbGetCatalogLocked(quint32 catalog); // also true if it's unknown or was made by a newer version
bool dbGetCatalogFileIsLocked(quint32 catalog);
bool dbIsCatalogLockedForUpdate(quint32 catalog); // while a CatalogInUse exists for CatalogUse::Update

QByteArray dbCopyCatExtras(quint32 catalog, CatalogField::Code field); // null if missing or empty
Result dbStoreCatExtras(quint32 catalog, CatalogField::Code field, const QByteArray &data);

// These fail if the catalog is locked. Name and label are saved at once.
Result dbSetCatalogName(quint32 catalog, const QString &name); // also renames its file
Result dbSetCatalogComment(quint32 catalog, const QString &comment);
Result dbSetCatalogLabel(quint32 catalog, int label);
Result dbSetCatalogMediaType(quint32 catalog, quint32 type);
Result dbSetCatalogString(
    // `selector` is Genre to Extra5 or MountInformation.
    quint32 catalog, CatalogString::Code selector, const QString &text);

// If a catalog has no embedded icon, use the program's icon with the name from dbGetCatalogIconName().
QImage dbGetEmbeddedCatalogIcon(quint32 catalog);
QString dbGetCatalogIconName(quint32 catalog);
bool dbCatalogHasChangedIcon(quint32 catalog);
Result dbCatalogChangeIconToData(quint32 catalog, const QByteArray &image);
Result dbCatalogRestoreOriginalIcon(quint32 catalog);
