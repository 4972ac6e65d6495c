#pragma once

#include "catalog/records/fieldcodes.h"
#include "catalog/storage/catalog.h"
#include "core/base/results.h"

#include <QImage>

// What a catalog answers of itself, and its own values. Nothing here loads its items. A catalog that is
// not in the list answers 0, false or null, and Result::NotFound to a change.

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
    SerialNumber = 23, // the one people gave it
    Location = 24,
    Extra1 = 25,
    Extra2,
    Extra3,
    Extra4,
    Extra5,
    MediaDescription = 30,
    FileVersion = 31,
    ShortSize = 32, // of an audio CD: its duration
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
    DiscDuration = 19, // without a disc record: as Items
    Items = 20,
    Files = 21,
    Folders = 22,
    UsedSize = 23,
    Updated = 24,
};
}

constexpr quint32 storesChecksums = 1; // of dbmemCatBlock::mFeatureFlags1

namespace CatalogFeature {
enum Code : int { Checksums = 1, VolumeAlias, Icon, CurrentFormat, Backblaze, Dropbox, Canister };
}

QString dbGetCatalogString(quint32 catalog, CatalogString::Code selector);
quint64 dbGetCatalogIntegerData(quint32 catalog, CatalogNumber::Code selector);
bool dbHasCatalogFeature(quint32 catalog, CatalogFeature::Code feature);
QString dbCatalogGetMediaTypeString(quint32 catalog);

// The header's values; those of a volume are 0 for an audio CD.
struct CatalogShortInfos : dbmemCatBlock {
    quint32 depth = 0; // catalog folders between it and the database folder
};
int dbGetCatalogShortInfos(quint32 catalog, CatalogShortInfos *infos);

int dbGetCatalogLabel(quint32 catalog);
quint32 dbGetCatalogMediaType(quint32 catalog); // VolumeType
bool dbCatalogIsAudioCD(quint32 catalog);
bool dbGetCatalogIsJustFolder(quint32 catalog);
bool dbGetCatalogLocked(quint32 catalog); // also when a newer version made it, or it is unknown
bool dbGetCatalogFileIsLocked(quint32 catalog);
bool dbIsCatalogLockedForUpdate(quint32 catalog); // while a CatalogInUse for CatalogUse::Update lives

QByteArray dbCopyCatExtras(
    quint32 catalog, CatalogField::Code field); // CatalogField; null when missing or empty
Result dbStoreCatExtras(quint32 catalog, CatalogField::Code field, const QByteArray &data);

// A locked catalog refuses all of these. Name and label are saved at once.
Result dbSetCatalogName(quint32 catalog, const QString &name); // renames its file too
Result dbSetCatalogComment(quint32 catalog, const QString &comment);
Result dbSetCatalogLabel(quint32 catalog, int label);
Result dbSetCatalogMediaType(quint32 catalog, quint32 type);
Result dbSetCatalogString(
    quint32 catalog, CatalogString::Code selector, const QString &text); // Genre to Extra5, MountInformation

// The catalog's icon is the embedded one, else the program's image of that name.
QImage dbGetEmbeddedCatalogIcon(quint32 catalog);
QString dbGetCatalogIconName(quint32 catalog);
bool dbCatalogHasChangedIcon(quint32 catalog);
Result dbCatalogChangeIconToData(quint32 catalog, const QByteArray &image);
Result dbCatalogRestoreOriginalIcon(quint32 catalog);
