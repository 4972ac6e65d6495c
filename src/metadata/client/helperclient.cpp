/*
 * Asks the helper process about one file at a time and turns its replies into data or error codes.
 * Most functions fill a SimpleRequest and pass it to ask, which sends it and leaves the reply to
 * readReply. Metadata takes a second path through crashGuardSimpleGetMetaData and readRecords,
 * because its reply starts with a bare length instead of a HelperReplyHead. Both paths share one
 * connection, so a reply whose head or length makes no sense ends the helper; otherwise its
 * remaining bytes would be mixed up with the next reply.
 */
#include "metadata/client/helperclient.h"

#include "catalog/media/filekinds.h"
#include "core/base/bytes.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "metadata/client/helperconnection.h"

namespace {
constexpr quint32 largestPreview = 51'199'999;
constexpr quint32 largestText = 12'582'912; // and for all other small replies
constexpr int digestSize = 16;

// The meaning of `parameter` depends on the command: a number of characters, a size, seconds or
// the length of `order`. `largest` isn't sent; it limits the reply that readReply accepts.
struct SimpleRequest {
    quint32 command = 0;
    quint32 parameter = 0;
    quint32 largest = largestText;
    quint32 milliseconds = 0; // for a video frame
    QByteArray order = {}; // for a picture
};

struct Reply {
    tmMediaInfo mediaInfo;
    QByteArray data;
};

// Only checksums may take long, because of large files on slow disks.
crashGuardBlock::Seconds firstWait(const crashGuardBlock &guard, quint32 command)
{
    return command == HelperCommand::FileCheck ? crashGuardBlock::Seconds(5000) : guard.timeOut();
}

int readReply(crashGuardBlock &guard, const SimpleRequest &request, Reply *reply)
{
    char head[HelperReplyHead::size];
    // The head is read in two steps so that only its first word gets the long wait of a checksum.
    // Once the helper has begun to answer, the rest must come within the usual time.
    constexpr int firstWord = 4;
    if (guard.waitForReply(head, firstWord, firstWait(guard, request.command)) != 0
        || guard.waitForReply(head + firstWord, sizeof head - firstWord, guard.timeOut()) != 0)
        return Result::NoReply;
    const auto decoded = HelperReplyHead::decode(QByteArrayView(head, sizeof head));
    if (!decoded || decoded->command != request.command) {
        guard.endHelper();
        return Result::NoReply;
    }
    // Nothing is left to read in this case, so the helper can keep running.
    if (decoded->dataSize == 0)
        return Result::NoReply;
    // The data stays unread, so the connection can't be used for another request.
    if (decoded->dataSize > request.largest) {
        guard.endHelper();
        return request.command == HelperCommand::FileCheck ? Result::ReplyTooLong : Result::ReplyWithoutData;
    }
    reply->mediaInfo = decoded->mediaInfo;
    return guard.readDataNonBlocking(decoded->dataSize, &reply->data) ? Result::ReplyWithoutData : 0;
}

// Returns 0 or an error; `reply` is complete only after 0.
int ask(crashGuardBlock &guard, const QString &path, const SimpleRequest &request, Reply *reply)
{
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return Result::NoReply;
    // Only a frame request has room for a time. For the others the order follows the path, and it
    // is empty except for pictures.
    const int error = guard.send(request.command == HelperCommand::MovieFrame
            ? encodeFrameRequest(request.parameter, bytes, request.milliseconds)
            : encodeHelperRequest(request.command, request.parameter, bytes) + request.order);
    // HelperNotRunning is kept apart from the other errors of sending, which all become NoReply.
    if (error)
        return error == Result::HelperNotRunning ? error : Result::NoReply;
    return readReply(guard, request, reply);
}

// Passes the error through, so that callers can log and return it in one statement. 0 isn't
// logged.
int logged(int error, const QString &what, const QString &path)
{
    if (error)
        TavLog("Getting " + what + " of " + path + " failed. Status: " + QString::number(error));
    return error;
}

int readRecords(crashGuardBlock &guard, cgSimpleResult *result)
{
    // The zeros give the length a defined value even if the wait fails; the error is then returned
    // first.
    char word[4] = {};
    const int error = guard.waitForReply(word, sizeof word, guard.timeOut());
    const quint32 length = ByteReader(QByteArrayView(word, sizeof word)).u32();
    if (error || length == 0)
        return error ? error : Result::NothingFound;

    QByteArray bytes;
    // Checked before reading: a shorter reply can't hold the head of a result, and a longer one
    // would need too much memory.
    if (length < cgSimpleResult::headSize || length > longestHelperRecords) {
        guard.endHelper();
        return Result::ReplyDoesNotFit;
    }
    if (guard.readDataNonBlocking(length, &bytes) != 0)
        return Result::ReplyPartsMissing;
    auto decoded = cgSimpleResult::decode(bytes);
    if (!decoded) {
        guard.endHelper();
        return Result::ReplyDoesNotFit;
    }
    *result = std::move(*decoded);
    return 0;
}
}

CrashGuard crashGuardInit(std::function<bool()> userDidCancel, const QString &catalogedFolder)
{
    return CrashGuard(new crashGuardBlock(std::move(userDidCancel), catalogedFolder));
}

CrashGuard crashGuardSimpleInit()
{
    return crashGuardInit({});
}

void crashGuardFinish(crashGuardBlock *guard)
{
    delete guard;
}

// Only ends the helper; it doesn't start another one itself.
void crashGuardRestartHelperApp(crashGuardBlock &guard)
{
    guard.endHelper();
}

bool crashGuardIsRunning(crashGuardBlock &guard)
{
    return guard.isRunning();
}

int crashGuardFailures(const crashGuardBlock &guard)
{
    return guard.failures();
}

int crashGuardGetFileCheck(crashGuardBlock &guard, const QString &path, QByteArray *digest)
{
    constexpr quint32 unused = 512;
    Reply reply;
    const int error = ask(guard, path, {HelperCommand::FileCheck, unused}, &reply);
    if (error)
        return error;
    // first() needs at least 16 bytes. Of a longer reply only the first 16 count, and after an
    // error `digest` is unchanged.
    if (reply.data.size() < digestSize)
        return Result::ReplyWithoutData;
    *digest = reply.data.first(digestSize);
    return 0;
}

QString crashGuardGetTextPreview(crashGuardBlock &guard, const QString &path, quint32 characters)
{
    Reply reply;
    const int error = ask(guard, path, {HelperCommand::Text, characters}, &reply);
    return error ? QString() : QString::fromUtf8(reply.data);
}

QByteArray crashGuardGetInfo(
    crashGuardBlock &guard, quint32 command, const QString &path, quint32 parameter, quint32 largestReply)
{
    Reply reply;
    // A `largestReply` of 0 means the usual limit, not an empty reply.
    return ask(guard, path, {command, parameter, largestReply ? largestReply : largestText}, &reply)
        ? QByteArray()
        : reply.data;
}

QByteArray crashGuardGetPicture(crashGuardBlock &guard, const QString &path, const QByteArray &order)
{
    Reply reply;
    // The parameter is the length of the order, which is sent after the path. The 0 is the time,
    // which only frame requests use.
    const SimpleRequest request{
        HelperCommand::ExportPicture, quint32(order.size()), largestExportedPicture, 0, order};
    return ask(guard, path, request, &reply) ? QByteArray() : reply.data;
}

QByteArray crashGuardGetMovieFrame(crashGuardBlock &guard, const QString &path, double seconds, quint32 size)
{
    // Rounds to the nearest millisecond: 1.2346 seconds give 1235.1 and then 1235. The bounds come
    // before the conversion because a negative or too large double has no defined value as a
    // quint32.
    const auto milliseconds = quint32(qBound(0.0, seconds * 1000 + 0.5, double(~quint32(0))));
    Reply reply;
    const SimpleRequest request{HelperCommand::MovieFrame, size, largestPreview, milliseconds};
    return ask(guard, path, request, &reply) ? QByteArray() : reply.data;
}

int crashGuardAddThumbnail(
    crashGuardBlock &guard, const QString &path, quint32 size, bool logPath, cgSimpleResult *result)
{
    constexpr quint32 usualSize = 256;
    if (logPath)
        debugLogCFString(path, "Thumbnail generation:", 0);
    Reply reply;
    const SimpleRequest request{HelperCommand::PhotoThumbnail, size ? size : usualSize, largestPreview};
    if (const int error = ask(guard, path, request, &reply))
        return logged(error, "Thumb", path);
    // Only these two fields are replaced, and only after success, so the other contents of
    // `result` survive.
    result->visualThumbnail = reply.data;
    result->mediaInfo = reply.mediaInfo;
    return 0;
}

int crashGuardAddAudioPreview(
    crashGuardBlock &guard, const QString &path, quint32 seconds, cgSimpleResult *result)
{
    constexpr quint32 usualSeconds = 10;
    Reply reply;
    // 0 seconds asks for the usual 10.
    const SimpleRequest request{
        HelperCommand::AudioPreview, seconds ? seconds : usualSeconds, largestPreview};
    if (const int error = ask(guard, path, request, &reply))
        return logged(error, "AudioPreview", path);
    result->audioThumbnail = reply.data;
    return 0;
}

// Gets all records of a file in one reply. `result` is replaced as a whole, but stays as it was if
// there is an error.
int crashGuardSimpleGetMetaData(
    crashGuardBlock &guard, const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return Result::NothingFound;
    if (const int error = guard.send(encodeRecordsRequest(param, bytes)))
        return error;
    // A file without metadata is nothing unusual, so NothingFound isn't logged here.
    if (const int error = readRecords(guard, result))
        return error == Result::NothingFound ? error : logged(error, "Multi Metadata", path);
    // If the helper gave no type, the path decides. JPEG is tried before camera raw, and for other
    // files the type stays 0.
    if (result->mediaInfo.tmmiType == 0) {
        if (fileKinds(path) & FileKind::Jpeg)
            result->mediaInfo.tmmiType = MediaType::Jpeg;
        else if (miIsRAWSuffix(path))
            result->mediaInfo.tmmiType = MediaType::CameraRaw;
    }
    return 0;
}

// Translates a reader into the helper's parameters. `contactSheet` matters only for movies, where
// `size` also applies to the video thumbnail.
static cgSimpleParam paramFor(HelperReader reader, quint32 size, qint32 contactSheet)
{
    cgSimpleParam param;
    param.thumbSize = size;
    param.wantMetadata = reader != HelperReader::PhotoThumbnail;
    switch (reader) {
    case HelperReader::PhotoThumbnail:
    case HelperReader::Photo:
        param.kind = cgSimpleParam::Photo;
        break;
    case HelperReader::PdfWithText:
        // The only difference from Pdf; the rest is set by the next case.
        param.pdfFullContent = true;
        [[fallthrough]];
    case HelperReader::Pdf:
        param.kind = cgSimpleParam::Pdf;
        break;
    case HelperReader::Eps:
        param.kind = cgSimpleParam::Eps;
        break;
    case HelperReader::Movie:
        param.kind = cgSimpleParam::Movie;
        param.wantVideo = true;
        param.videoThumbSize = size;
        param.videoContactSheet = contactSheet;
        break;
    }
    return param;
}

int crashGuardGetMetadata(crashGuardBlock &guard, const QString &path, quint32 size, HelperReader reader,
    qint32 contactSheet, cgSimpleResult *result)
{
    const cgSimpleParam param = paramFor(reader, size, contactSheet);
    // Unlike the function it calls, this one logs each error, including NothingFound.
    if (const int error = crashGuardSimpleGetMetaData(guard, path, param, result))
        return logged(error, "Metadata", path);
    // For a mere thumbnail the caller gets no EXIF or IPTC data, even if the reply had some.
    if (!param.wantMetadata) {
        result->compressedEXIFData.clear();
        result->compressedIPTCData.clear();
    }
    return 0;
}
