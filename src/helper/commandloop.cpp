/*
 * Answers a client's requests over its pipes: run() reads a command, a handler reads the rest of
 * that request and calls a producer, and run() writes the reply. The handlers must consume exactly
 * the bytes that belong to the request, because the next word is taken for a command. An empty
 * optional from them means that reading failed, which ends the loop. An unusable path or a failed
 * producer only leads to a reply without data, and the loop goes on.
 */
#include "helper/commandloop.h"

#include "core/base/bytes.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "platform/files/files.h"
#include "platform/system/memory.h"

#include <QCoreApplication>
#include <QEvent>
#include <cstdio>

static constexpr int clientHasGone = -1;

static void say(const char *message)
{
    std::fprintf(stderr, "%s\n", message);
}

CommandLoop::CommandLoop(ClientPipes client, Producers producers, quint64 memoryLimit)
    : m_client(client)
    , m_producers(std::move(producers))
    , m_memoryLimit(memoryLimit)
{
}

int CommandLoop::run()
{
    for (;;) {
        const std::optional<quint32> command = readWord();
        if (!command || *command == HelperCommand::End) {
            say("connection to Tavrolind broken");
            return clientHasGone;
        }
        const auto reply =
            *command == HelperCommand::Records ? handleNewMultiCommand() : handleSimpleCommand(*command);
        // After a request that couldn't be read completely, nobody knows where the next one
        // starts.
        if (!reply)
            return clientHasGone;
        // There is no event loop that would delete these objects.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);

        // Measured after the deferred deletions, so that objects still waiting for them don't
        // count.
        const quint64 memory = platform::residentMemory();
        const bool isTooMuch = memory >= m_memoryLimit;
        if (isTooMuch)
            // Before the reply, so that the client sees that it has to start another helper.
            m_client.closeInput();
        // For an archive command, this is just the last portion; the handler has already written
        // the others.
        if (!write(*reply)) {
            say(*command == HelperCommand::Records ? "error writing completeReturndata"
                                                   : "error writing actual resultData");
            return clientHasGone;
        }
        // Checked again only here, so that the request that reached the limit still gets its
        // answer. The status 0 tells this ending from a lost client.
        if (isTooMuch) {
            std::fprintf(stderr, "memory exceeded with resident_size larger of %llu MB, exit now\n",
                static_cast<unsigned long long>(memory >> 20));
            return 0;
        }
    }
}

std::optional<quint32> CommandLoop::readWord()
{
    const QByteArray bytes = m_client.read(4);
    if (bytes.size() < 4)
        return {};
    // The bytes 0, 0, 1, 2 give 258.
    return ByteReader(bytes, ByteReader::BigEndian).u32();
}

// Opening a named pipe would block forever, and opening a device could do anything.
static bool canBeOpened(const QByteArray &path)
{
    platform::FileId id;
    // Only a path whose type is known to be something else is refused. If fileId() returns
    // anything but 0, the path passes, and the producer has to cope with it.
    return platform::fileId(path, &id, true) != 0 || id.isRegular() || id.isFolder();
}

// Returns a null text if the path leads to nothing readable, for example because it isn't UTF-8.
std::optional<QString> CommandLoop::readThePath()
{
    const std::optional<quint32> length = readWord();
    // Checked before reading, so that a damaged length can't ask for a huge path.
    if (!length || *length > longestHelperPath) {
        say("error reading path size");
        return {};
    }
    const QByteArray bytes = m_client.read(*length);
    if (bytes.size() < *length) {
        say("error reading path");
        return {};
    }
    const QString path = fileNameText(bytes);
    // Producers get the path as text, so it must turn back into the same bytes; otherwise they
    // would open another file than the client named. The null text, unlike an empty optional,
    // keeps the loop running, since the request was read to its end.
    return fileSystemPath(path) == bytes && canBeOpened(bytes) ? path : QString();
}

// The request is a parameter, the path and, for some commands, more. All of it is read before the
// path is checked for being empty, or the remaining bytes would be mistaken for the next command.
std::optional<CommandLoop::Reply> CommandLoop::handleSimpleCommand(quint32 command)
{
    const std::optional<quint32> parameter = readWord();
    if (!parameter) {
        say("error reading preview size");
        return {};
    }
    const std::optional<QString> path = readThePath();
    const bool isFrame = command == HelperCommand::MovieFrame;
    // Only a request for a movie frame has this word. The others get 0, which passes the check
    // below. The producer gets seconds: 2500 becomes 2.5.
    const std::optional<quint32> milliseconds = path && isFrame ? readWord() : 0;
    if (!path || !milliseconds)
        return {};
    if (m_producers.archives.contains(command))
        return handleArchiveCommand(command, *parameter, *path);
    const bool isExport = command == HelperCommand::ExportPicture;
    // Here the parameter is the length of the encoded order that follows the path. Other commands
    // get a default order without reading anything.
    const auto order = isExport
        ? PictureOrder::decode(m_client.read(qMin(*parameter, largestExportedPicture)))
        : PictureOrder();
    if (!order) {
        say("error reading PictureOrder");
        return {};
    }
    HelperReplyHead head;
    head.command = command;
    QByteArray data;
    try {
        // An unknown command finds an empty function here and is answered with a size of 0.
        const auto produce = m_producers.commands.value(command);
        if (produce && !path->isEmpty())
            data = produce(*path, *parameter, &head.mediaInfo);
        else if (isFrame && m_producers.movieFrame && !path->isEmpty())
            data = m_producers.movieFrame(*path, *milliseconds / 1000.0, *parameter);
        else if (isExport && m_producers.exportPicture && !path->isEmpty())
            data = m_producers.exportPicture(*path, *order);
    } catch (...) {
        say("exception. boom");
    }
    head.dataSize = quint32(data.size());
    return Reply{head.encode(), data};
}

std::optional<CommandLoop::Reply> CommandLoop::handleArchiveCommand(
    quint32 command, quint32 orderSize, const QString &path)
{
    const auto order = ArchiveOrder::decode(m_client.read(qMin(orderSize, longestHelperRecords)));
    if (!order) {
        say("error reading ArchiveOrder");
        return {};
    }
    // Each portion replaces the one before. Those without an outcome are written at once, so the
    // client can show members while the archive is still being read; the one with the outcome
    // stays here for run().
    Reply last;
    ArchiveReply reply([&](const ArchivePortion &portion) {
        const QByteArray data = portion.encode();
        last = {HelperReplyHead{command, {}, quint32(data.size())}.encode(), data};
        if (!portion.outcome)
            write(last); // if this fails, the client has gone and this program is about to end
    });
    // The producer runs to its end before finish() is called, so its portions precede the final
    // one.
    reply.finish(m_producers.archives[command](path, *order, reply));
    return last;
}

std::optional<CommandLoop::Reply> CommandLoop::handleNewMultiCommand()
{
    const auto param = cgSimpleParam::decode(m_client.read(cgSimpleParam::size));
    if (!param) {
        say("error reading cgSimpleParam");
        return {};
    }
    const std::optional<QString> path = readThePath();
    if (!path)
        return {};
    cgSimpleResult result;
    // The status isn't sent. The client only sees that the records have a size of 0.
    const int status = path->isEmpty() ? int(Result::NoPath) : readRecords(*path, *param, &result);
    const QByteArray records = status == 0 ? result.encode() : QByteArray();
    return Reply{ByteWriter().u32(quint32(records.size())).result(), records};
}

int CommandLoop::readRecords(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    const auto readWith = [&](const Producers::ForRecords &read) {
        return read ? read(path, param, result) : int(Result::Failed);
    };
    switch (param.kind) {
    case cgSimpleParam::Photo:
        return readWith(m_producers.photo);
    case cgSimpleParam::Movie:
        return readWith(m_producers.movie);
    case cgSimpleParam::Pdf: {
        const int status = readWith(param.pdfFullContent ? m_producers.pdfWithText : m_producers.pdf);
        const bool isIllustrator = path.endsWith(".ai", Qt::CaseInsensitive);
        // The EPS producer gets a second try at the same result if the first left no thumbnail,
        // even if that one succeeded. Its status then replaces the first.
        return isIllustrator && result->visualThumbnail.isEmpty() ? readWith(m_producers.eps) : status;
    }
    case cgSimpleParam::Song:
        return readWith(m_producers.song);
    case cgSimpleParam::Eps:
        return readWith(m_producers.eps);
    default:
        return Result::Failed;
    }
}
