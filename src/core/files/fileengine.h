#pragma once

#include "core/base/results.h"
#include "core/values/dates.h"

#include <QByteArray>
#include <QString>
#include <functional>

// The one place where files are touched. Results are those of core/base/results.h; descriptors are the
// system's, closed on exec, and always of regular files.
void feInitialize();

// The bytes that lead to a file. Null when there are none: for an empty path, and for names that were not
// UTF-8 and are therefore only shown, with U+FFFD in place of what could not be read. Such a file cannot
// be opened, and never another one in its place.
QByteArray fileSystemPath(const QString &path);
QString fileNameText(const QByteArray &name); // how a name on disk is shown

int fileResult(int error); // errno as opening and saving answer it
int desktopResult(int error); // errno as moves, tags and the Trash answer it: 4, 513, 516, 640

int feOpenExistingFilePath(const QString &path, int *file, bool write);
Result feCreateFile(const QString &path);
Result feCreateAndOpenFile(const QString &path, int *file);
Result feCreateAndOpenDataFileUnicode(const QString &folder, const QString &name, int *file);
// A file that ends early is no error: `done` tells how much was there.
int feReadFromFile(int file, quint64 offset, quint64 length, void *buffer, quint64 *done = nullptr);
Result feWriteToFile(int file, quint64 offset, quint64 length, const void *data);
// Writes where the last call on this file ended.
Result feAppendToFile(int file, quint64 length, const void *data);
int feSeekToEndOfFile(int file);
quint64 feGetEOF(int file);
Result feSetEOF(int file, quint64 length);
Result feSetFileSize(const QString &path, quint64 length);
// Result::EndOfFile when the source ends early; what it had is copied.
Result feCopyFileData(int source, quint64 sourceOffset, quint64 length, int target, quint64 targetOffset);
int feCloseFile(int file);
Result feDeleteFileAtPath(const QString &path);

// The one way of saving a file: the content is written beside it, flushed, and renamed over it. The old
// file stands until the new one is whole, which then has its rights, group and extended attributes. Of a
// link, the file it leads to is saved. An error that `write` answers ends the saving and is passed on.
Result feSaveFile(const QString &path, QByteArrayView content);
Result feSaveFile(const QString &path, const std::function<int(int file)> &write);
// The same among files of others, where the name can be a link to anything: that is never followed. Unless it
// may be replaced, an item that has the name stays (EEXIST).
Result feSaveFileItself(const QString &path, QByteArrayView content, bool replaces);
// The whole file; fails with Result::OutOfMemory above the limit.
int feLoadFile(const QString &path, QByteArray *content, quint64 limit = quint64(1) << 30);

bool feFileExists(const QString &path);
bool fePathIsFolder(const QString &path);
quint64 feGetFileSize(const QString &path);
quint64 feGetTotalFileSize(const QString &path);
MacSeconds feGetFileCreationDate(const QString &path);
// Kept beside the file's birth, which nobody can set; an error where files have no attributes.
Result feSetFileCreationDate(const QString &path, const QDateTime &date);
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

// At start, before there are other threads. What is no folder leaves the system's in place.
void setTemporaryFolder(const QString &path);
QString feCopyOfficialTempFolder();
// Null when it could not be made. The extension, when there is one, begins with its point.
QString feCreateAndOpenUniqueTempFile(int *file, const QString &extension = {});
void feDeleteAllTavrolindTempFiles(); // those of runs that have ended
// Only what is the program's own; people's files go by trashWithSidecars() (core/files/trash.h).
Result feMovePathToTrash(const QString &path, QString *inTrash = nullptr);

// Moves one of people's files; an existing target is never overwritten (Result::FileExistsAlready).
Result feMoveItem(const QString &from, const QString &to);
