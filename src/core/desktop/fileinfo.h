#pragma once

#include "core/base/results.h"
#include "core/stores/dynarray.h"

#include <QString>
#include <QStringList>
#include <QVariant>

// What the desktop keeps about a file besides its data, and what is known of the volume it lies on.
//
// Comments and tags are those of the file manager here. A file that never had one here answers with what
// a Mac left; an emptied one stays empty.
QString feCopyFinderComment(const QString &path); // null when there is none
Result feWriteFinderComment(const QString &path, const QString &comment, bool showErrors = true);
QString feCopyItemTags(const QString &path, bool includeOlder); // joined by carriage returns
Result feWriteItemTags(const QString &path, const QString &tags);

// A tag with a comma is refused (Result::BadParameter): the file manager would read two.
namespace KVFileManager {
QVariant valueForAttribute(const QString &name, const QString &path); // one of a Mac's attributes
Result appendFinderTags(const QStringList &tags, const QString &path);
Result writeFinderTags(const QStringList &tags, const QString &path);
Result removeFinderTags(const QStringList &tags, const QString &path);
}

Result feClearQBitForExecutable(const QString &path);

namespace platform {
struct Volume;
}

struct feVolumeInfoBlock {
    quint64 totalCapacity = 0;
    quint64 availableCapacity = 0;
    quint64 itemCount = 0;
    quint32 creationDate = 0; // classic seconds
    quint32 modificationDate = 0;
    bool ejectable = false;
    bool server = false;
    quint32 mediaType = 0; // names: confMediatypeToString()
    quint32 fileSystem = 32; // names: confFilesystemToString(); until known not 0, "Mac OS Standard"
};

int feGetVolumeInfo(const QString &path, feVolumeInfoBlock *info);
void feDescribeVolume(const platform::Volume &volume, feVolumeInfoBlock *info);
Result feEjectVolume(const QString &path, bool showErrors); // in the background; answers at once
bool canEjectVolume(const QString &path);
QString feGetVolumeName(const QString &path);
QString feGetItemName(const QString &path);
bool feIsServerVolume(const QString &path);
QString feGetServerNameOfVolume(const QString &path);
bool feBSDDeviceIsSSD(const QString &deviceOrPath);
QString feGetDiskSerialNumber(const QString &path);
QString feGetVolumeID(const QString &path);

// Catalogues keep paths with ":" between the folders; a ":" inside a name stands there as "/".
QString feCopyPathComponentString(const QString &displayName);
QString feCopyDisplayName(const QString &fileSystemName);
Result feRenameItem(const QString &path, const QString &newName);
Result feBuildPathForFolder(const QString &path, dynArray &bytes, bool withVolume);
// Null when it is not there. The home folder of whoever uses this computer stands in for a missing one.
QString feFindFolderForPath(const QString &basePath, QByteArrayView storedPath);
// Whether it does so for this path, which is then surely good enough only for looking.
bool feIsInMissingHome(const QString &basePath, QByteArrayView storedPath);
