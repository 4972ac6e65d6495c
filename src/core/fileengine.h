#pragma once

#include "core/dates.h"

#include <QByteArray>
#include <QString>
#include <functional>

// The one place where files are touched. Results are those of core/results.h; descriptors are the
// system's, closed on exec, and always of regular files.
void feInitialize();
int feOpenExistingFilePath(const QString &path, int *file, bool write);
int feCreateFile(const QString &path);
int feCreateAndOpenFile(const QString &path, int *file);
int feCreateAndOpenDataFileUnicode(const QString &folder, const QString &name, int *file);
int feReadFromFile(int file, quint64 offset, quint64 length, void *buffer, quint64 *done = nullptr);
int feWriteToFile(int file, quint64 offset, quint64 length, const void *data);
int feAppendToFile(int file, quint64 length, const void *data);
int feSeekToEndOfFile(int file);
quint64 feGetEOF(int file);
int feSetEOF(int file, quint64 length);
int feSetFileSize(const QString &path, quint64 length);
int feCopyFileData(int source, quint64 sourceOffset, quint64 length, int target, quint64 targetOffset);
int feCloseFile(int file);
int feDeleteFileAtPath(const QString &path);

// The one way of saving a file: the content is written beside it, flushed, and renamed over it. The old
// file stands, with its rights, until the new one is whole.
int feSaveFile(const QString &path, QByteArrayView content);
int feSaveFile(const QString &path, const std::function<int(int file)> &write);
// The whole file; fails with Result::OutOfMemory above the limit.
int feLoadFile(const QString &path, QByteArray *content, quint64 limit = quint64(1) << 30);

bool feFileExists(const QString &path);
bool fePathIsFolder(const QString &path);
quint64 feGetFileSize(const QString &path);
quint64 feGetTotalFileSize(const QString &path);
MacSeconds feGetFileCreationDate(const QString &path);
MacSeconds feGetFileModificationDate(const QString &path);
bool feFileDataIsMissing(const QString &path);
bool feCanWrite(const QString &path);
bool feCanReadFileContents(const QString &path);
int feGetFileTypeAndCreator(const QString &path, quint32 *type, quint32 *creator);

QString feGetUniqueFileName(const QString &folder, const QString &base, const QString &extension);
QString feGetUniqueFolderName(const QString &folder, const QString &name);
int feCheckFileNameRef(QString &name);
QString feCreateSidecarFilePath(const QString &path, const QString &extension);
QString feCopySidecarPath(const QString &path, const QString &extension, bool checkOwnership);
QString feGetFirstFilePathInFolderWithSuffix(const QString &folder, const QString &extension);
QString feGetNthFileNameFromFolder(const QString &folder, int n);
quint64 feGetFolderSize(const QString &folder, bool recursive);
// Whether a sidecar belongs to a media file; the metadata readers fill it in. Until then: yes.
void setSidecarOwnershipTest(std::function<bool(const QString &sidecar, const QString &media)> test);

QString feCopyOfficialTempFolder();
QString feCreateAndOpenUniqueTempFile(int *file);
void feDeleteAllTavrolindTempFiles(); // those of runs that have ended
int feMovePathToTrash(const QString &path);

// Moves one of people's files; an existing target is never overwritten (Result::FileExistsAlready).
int feMoveItem(const QString &from, const QString &to);
