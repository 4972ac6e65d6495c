#pragma once

#include "core/base/results.h"
#include "core/stores/dynarray.h"

#include <QString>
#include <QStringList>
#include <QVariant>

// What the desktop stores about a file besides its data, and what is known about its volume.
//
// Comments and tags are those of this desktop's file manager. If a file never had any here, these functions
// return what a Mac has stored. Once people have deleted them here, they stay deleted.
QString feCopyFinderComment(const QString &path); // null if there is none
Result feWriteFinderComment(const QString &path, const QString &comment, bool showErrors = true);
QString feCopyItemTags(const QString &path, bool includeOlder); // separated by carriage returns
Result feWriteItemTags(const QString &path, const QString &tags);

// A tag with a comma is rejected (Result::BadParameter), because the file manager would read it as two tags.
namespace KVFileManager {
QVariant valueForAttribute(const QString &name, const QString &path); // an attribute as a Mac names it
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
    quint32 mediaType = 0; // confMediatypeToString() has the names
    quint32 fileSystem = 32; // confFilesystemToString() has the names; 32: unknown
};

int feGetVolumeInfo(const QString &path, feVolumeInfoBlock *info);
void feDescribeVolume(const platform::Volume &volume, feVolumeInfoBlock *info);
Result feEjectVolume(const QString &path, bool showErrors); // returns at once, ejects in the background
bool canEjectVolume(const QString &path);
QString feGetVolumeName(const QString &path);
QString feGetItemName(const QString &path);
bool feIsServerVolume(const QString &path);
QString feGetServerNameOfVolume(const QString &path);
bool feBSDDeviceIsSSD(const QString &deviceOrPath);
QString feGetDiskSerialNumber(const QString &path);
QString feGetVolumeID(const QString &path);

// Catalogs store paths with ":" between the folders. A ":" in the name of a folder is stored as "/".
QString feCopyPathComponentString(const QString &displayName);
QString feCopyDisplayName(const QString &fileSystemName);
Result feRenameItem(const QString &path, const QString &newName);
Result feBuildPathForFolder(const QString &path, dynArray &bytes, bool withVolume);
// Finds the folder on this computer that a stored path leads to. Null if it doesn't exist. If the path starts
// in a home folder that this computer doesn't have, the current user's home folder is used instead.
QString feFindFolderForPath(const QString &basePath, QByteArrayView storedPath);
// Whether feFindFolderForPath() uses the current user's home folder for this path. The folder it finds may
// then be a different one: good enough to look at, but don't change files there without asking.
bool feIsInMissingHome(const QString &basePath, QByteArrayView storedPath);
