#pragma once

#include "core/base/results.h"
#include "core/values/dates.h"

#include <QByteArray>
#include <QString>
#include <functional>

// All access to files goes through these functions. Results are those of core/base/results.h. File
// descriptors are the system's: they are closed on exec and always belong to regular files.
void feInitialize();

// The bytes of a file's path on disk. Null for an empty path, and for names that aren't UTF-8: those are only
// shown, with U+FFFD for each part that can't be read. Such a file can't be opened, and no other file is
// opened in its place.
QByteArray fileSystemPath(const QString &path);
QString fileNameText(const QByteArray &name); // a name on disk as text to show

int fileResult(int error); // errno as a result of opening or saving
int desktopResult(int error); // errno as a result of moves, tags and the Trash: 4, 513, 516 or 640

int feOpenExistingFilePath(const QString &path, int *file, bool write);
Result feCreateFile(const QString &path);
Result feCreateAndOpenFile(const QString &path, int *file);
Result feCreateAndOpenDataFileUnicode(const QString &folder, const QString &name, int *file);
// Reaching the end of the file is not an error: `done` says how many bytes were read.
int feReadFromFile(int file, quint64 offset, quint64 length, void *buffer, quint64 *done = nullptr);
Result feWriteToFile(int file, quint64 offset, quint64 length, const void *data);
// Continues where the last call for this file stopped writing.
Result feAppendToFile(int file, quint64 length, const void *data);
int feSeekToEndOfFile(int file);
quint64 feGetEOF(int file);
Result feSetEOF(int file, quint64 length);
Result feSetFileSize(const QString &path, quint64 length);
// Result::EndOfFile if the source ends too early. Everything up to there is copied.
Result feCopyFileData(int source, quint64 sourceOffset, quint64 length, int target, quint64 targetOffset);
int feCloseFile(int file);
Result feDeleteFileAtPath(const QString &path);

// The one way to save a file. The content is written to a new file beside it and flushed, and then the new
// file is renamed over the old one. So the old file stays until the new one is complete. The new file gets
// the old one's permissions, group and extended attributes. If `path` is a link, the file it points to is
// saved. If `write` returns an error, saving stops and returns that error.
Result feSaveFile(const QString &path, QByteArrayView content);
Result feSaveFile(const QString &path, const std::function<int(int file)> &write);
// The same for folders that other people or programs write to, where the name could be a link to anything: a
// link is never followed. Without `replaces`, an existing item with this name is kept (EEXIST). If the new
// file belongs to another one, as a sidecar does, only people who can read that one can read it.
Result feSaveFileItself(
    const QString &path, QByteArrayView content, bool replaces, const QString &belongsTo = {});
// Loads the whole file. Fails with Result::OutOfMemory if it is larger than the limit.
int feLoadFile(const QString &path, QByteArray *content, quint64 limit = quint64(1) << 30);

bool feFileExists(const QString &path);
bool fePathIsFolder(const QString &path);
bool feLeadsToFolder(const QString &path); // also true for a link to a folder
// Also true while the server of the path hangs, so that nobody forgets the folder.
bool feMayLeadToFolder(const QString &path);
Result feMakeFolder(const QString &path); // with those above it; an existing folder is fine
quint64 feGetFileSize(const QString &path);
quint64 feGetTotalFileSize(const QString &path);
MacSeconds feGetFileCreationDate(const QString &path);
// Stores the date in an attribute, because nobody can change a file's real creation date. Fails on file
// systems without extended attributes.
Result feSetFileCreationDate(const QString &path, const QDateTime &date);
MacSeconds feGetFileModificationDate(const QString &path);
bool feFileDataIsMissing(const QString &path);
bool feCanWrite(const QString &path);
bool feCanReadFileContents(const QString &path);
int feGetFileTypeAndCreator(const QString &path, quint32 *type, quint32 *creator);

QString feGetUniqueFileName(const QString &folder, const QString &base, const QString &extension);
QString feGetUniqueFolderName(const QString &folder, const QString &name);
int feCheckFileNameRef(QString &name);
// The position of the last extension with its period, or the end of the path if there is none. A period at
// the beginning of a name doesn't count.
qsizetype extensionStart(QStringView path);
qsizetype extensionStart(QByteArrayView path);
inline QByteArray withoutExtension(const QByteArray &path)
{
    return path.first(extensionStart(path));
}
QString feCreateSidecarFilePath(const QString &path, const QString &extension);
QString feCopySidecarPath(const QString &path, const QString &extension, bool checkOwnership);
QString feGetFirstFilePathInFolderWithSuffix(const QString &folder, const QString &extension);
QString feGetNthFileNameFromFolder(const QString &folder, int n);
quint64 feGetFolderSize(const QString &folder, bool recursive);

// Call this at start, before there are other threads. If `path` isn't a folder, the system's temporary folder
// is used.
void setTemporaryFolder(const QString &path);
QString feCopyOfficialTempFolder();
// Null if it couldn't be created. An extension must begin with a period.
QString feCreateAndOpenUniqueTempFile(int *file, const QString &extension = {});
void feDeleteAllTavrolindTempFiles(); // only those left by processes that have ended
// Only for the program's own files. For people's files, use trashWithSidecars() (core/files/trash.h).
Result feMovePathToTrash(const QString &path, QString *inTrash = nullptr);

// Moves one of people's files. Never overwrites an existing file (Result::FileExistsAlready).
Result feMoveItem(const QString &from, const QString &to);
