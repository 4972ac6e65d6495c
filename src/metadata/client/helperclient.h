#pragma once

#include "metadata/client/helperprotocol.h"

#include <QString>
#include <functional>
#include <memory>

// Decoding a file can crash, hang or use up all memory. So a separate process, Glintwick, decodes files, and
// a bad file affects only itself. Each worker thread has its own connection, which starts a helper process
// immediately, and another one whenever that has ended.
//
// Functions that return a code return 0 or a negative number. Functions that return a value return a null one
// if there is nothing. None of them stores anything: the results belong to the caller.
class crashGuardBlock;
void crashGuardFinish(crashGuardBlock *guard); // ends the helper and all tools it has started
struct CrashGuardFinisher {
    void operator()(crashGuardBlock *guard) const { crashGuardFinish(guard); }
};
using CrashGuard = std::unique_ptr<crashGuardBlock, CrashGuardFinisher>;

// Calls `userDidCancel` on the thread that waits. A sidecar that is a link is used only if it leads to a file
// in `catalogedFolder`; if that is null, to one in the sidecar's own folder.
CrashGuard crashGuardInit(std::function<bool()> userDidCancel, const QString &catalogedFolder = {});
CrashGuard crashGuardSimpleInit();
void crashGuardRestartHelperApp(crashGuardBlock &guard); // the next request starts a new helper
// Call this after a failed request. True if the helper is still running, so the file didn't crash it.
bool crashGuardIsRunning(crashGuardBlock &guard);
// The number of requests that crashed or stalled the helper, or found no helper. Canceled requests don't
// count.
int crashGuardFailures(const crashGuardBlock &guard);

int crashGuardGetFileCheck(crashGuardBlock &guard, const QString &path, QByteArray *digest); // MD5
QString crashGuardGetTextPreview(crashGuardBlock &guard, const QString &path, quint32 characters);
QByteArray crashGuardGetInfo(crashGuardBlock &guard, quint32 command, const QString &path, quint32 parameter,
    quint32 largestReply = 0); // in bytes; 0: the limit for texts
// Returns the picture that a PictureOrder (metadata/pictures/) asks for, or null if there is none.
QByteArray crashGuardGetPicture(crashGuardBlock &guard, const QString &path, const QByteArray &order);
// Returns the frame shown at that time as a JPEG whose longer side is at most `size` pixels (0: full size).
QByteArray crashGuardGetMovieFrame(crashGuardBlock &guard, const QString &path, double seconds, quint32 size);

// `size` is the thumbnail's longer side in pixels (0: 256), `seconds` the length of the audio preview (0:
// 10). These functions set only visualThumbnail and mediaInfo, or audioThumbnail.
int crashGuardAddThumbnail(
    crashGuardBlock &guard, const QString &path, quint32 size, bool logPath, cgSimpleResult *result);
int crashGuardAddAudioPreview(
    crashGuardBlock &guard, const QString &path, quint32 seconds, cgSimpleResult *result);

// Reads everything that a catalog stores about a file. -1 means that the file could not be read. Unless
// people canceled, any other error means that the file crashed or stalled the helper, so don't try it again.
int crashGuardSimpleGetMetaData(
    crashGuardBlock &guard, const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

enum class HelperReader { PhotoThumbnail, Photo, Pdf, PdfWithText, Eps, Movie };
// The same with one of these readers, and logs a failure. `contactSheet` is for videos.
int crashGuardGetMetadata(crashGuardBlock &guard, const QString &path, quint32 size, HelperReader reader,
    qint32 contactSheet, cgSimpleResult *result);
