/*
 * Declares access to what lies around a file's data: its comment and tags, the names under which
 * it is shown and stored, and facts about its volume. Most calls start from a path, so they need
 * no open file.
 */
#pragma once

#include "core/dynarray.h"

#include <QString>
#include <QStringList>
#include <QVariant>

// What the desktop keeps about a file besides its data, and what is known of the volume it lies on.
struct feVolumeInfoBlock {
    // A new block holds zeros, so a capacity of 0 can also mean that nothing has filled it in.
    quint64 totalCapacity = 0;
    quint64 availableCapacity = 0;
    quint64 itemCount = 0;
    // An unsigned 32-bit count of seconds spans about 136 years.
    quint32 creationDate = 0; // classic seconds
    quint32 modificationDate = 0;
    bool ejectable = false;
    bool server = false;
    quint32 mediaType = 0; // names: confMediatypeToString()
    quint32 fileSystem = 0; // names: confFilesystemToString()
};

QString feCopyFinderComment(const QString &path);
int feWriteFinderComment(const QString &path, const QString &comment);
// One string holds all tags, so callers split it at the carriage returns.
QString feCopyItemTags(const QString &path, bool includeOlder); // joined by carriage returns
int feWriteItemTags(const QString &path, const QString &tags);

namespace KVFileManager {
QVariant valueForAttribute(const QString &name, const QString &path);
// Takes the tags as a list, unlike feWriteItemTags(), which takes one string.
int appendFinderTags(const QStringList &tags, const QString &path);
int writeFinderTags(const QStringList &tags, const QString &path);
int removeFinderTags(const QStringList &tags, const QString &path);
}

int feClearQBitForExecutable(const QString &path);

int feGetVolumeInfo(const QString &path, feVolumeInfoBlock *info);
int feEjectVolume(const QString &path, bool showErrors); // in the background
bool canEjectVolume(const QString &path);
QString feGetVolumeName(const QString &path);
QString feGetItemName(const QString &path);
bool feIsServerVolume(const QString &path);
QString feGetServerNameOfVolume(const QString &path);
bool feBSDDeviceIsSSD(const QString &deviceOrPath);
QString feGetDiskSerialNumber(const QString &path);
QString feGetVolumeID(const QString &path);

QString feCopyPathComponentString(const QString &displayName);
QString feCopyDisplayName(const QString &fileSystemName);
int feRenameItem(const QString &path, const QString &newName);
int feBuildPathForFolder(const QString &path, dynArray &bytes, bool withVolume);
// `storedPath` is only a view, so its bytes must stay alive during the call.
QString feFindFolderForPath(const QString &basePath, QByteArrayView storedPath);
