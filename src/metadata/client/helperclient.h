#pragma once

#include "metadata/client/helperprotocol.h"

#include <QString>
#include <functional>
#include <memory>

// Decoding a file can crash, hang or take all memory. So it is done in a process of its own, Glintwick,
// and one bad file costs that file only. A worker has one connection, which starts a helper at once and
// again whenever it has ended.
//
// The functions that answer a code give 0 or a negative one; those that answer a value give a null one
// when there is nothing. Nothing is stored here: what was found is the caller's.
class crashGuardBlock;
void crashGuardFinish(crashGuardBlock *guard); // ends the helper with all its tools
struct CrashGuardFinisher {
    void operator()(crashGuardBlock *guard) const { crashGuardFinish(guard); }
};
using CrashGuard = std::unique_ptr<crashGuardBlock, CrashGuardFinisher>;

// `userDidCancel` is asked on the thread that waits. A sidecar that is a link counts only if it leads to a
// file in the cataloged folder; null: in its own.
CrashGuard crashGuardInit(std::function<bool()> userDidCancel, const QString &catalogedFolder = {});
CrashGuard crashGuardSimpleInit();
void crashGuardRestartHelperApp(crashGuardBlock &guard); // the next request starts a new one
// After a request that failed: whether the helper is still there, and it was not the file that ended it.
bool crashGuardIsRunning(crashGuardBlock &guard);
// How many requests have ended or stalled the helper, or have found none. Cancelled ones don't count.
int crashGuardFailures(const crashGuardBlock &guard);

int crashGuardGetFileCheck(crashGuardBlock &guard, const QString &path, QByteArray *digest); // MD5
QString crashGuardGetTextPreview(crashGuardBlock &guard, const QString &path, quint32 characters);
QByteArray crashGuardGetInfo(crashGuardBlock &guard, quint32 command, const QString &path, quint32 parameter,
    quint32 largestReply = 0); // in bytes; 0: that of a text
// What a PictureOrder (metadata/pictures/) asks for; null when it cannot be had.
QByteArray crashGuardGetPicture(crashGuardBlock &guard, const QString &path, const QByteArray &order);
// The frame that is shown at that time, as a JPEG of at most that longer side (0: its own).
QByteArray crashGuardGetMovieFrame(crashGuardBlock &guard, const QString &path, double seconds, quint32 size);

// A picture's longest side in pixels (0: 256), and seconds of sound (0: 10). They fill in visualThumbnail and
// mediaInfo, or audioThumbnail; the rest of the result stays.
int crashGuardAddThumbnail(
    crashGuardBlock &guard, const QString &path, quint32 size, bool logPath, cgSimpleResult *result);
int crashGuardAddAudioPreview(
    crashGuardBlock &guard, const QString &path, quint32 seconds, cgSimpleResult *result);

// Everything that is kept of a file. -1: it could not be read; another code: it has ended or stalled the
// helper, and is better left alone.
int crashGuardSimpleGetMetaData(
    crashGuardBlock &guard, const QString &path, const cgSimpleParam &param, cgSimpleResult *result);

enum class HelperReader { PhotoThumbnail, Photo, Pdf, PdfWithText, Eps, Movie };
// The same for one of these, with a failure logged. `contactSheet` is for movies.
int crashGuardGetMetadata(crashGuardBlock &guard, const QString &path, quint32 size, HelperReader reader,
    qint32 contactSheet, cgSimpleResult *result);
