/*
 * Plays the helper process at the other end of a pipe. It reads requests from standard input, each
 * a command, its parameters and a path, and answers on standard output. The base name of the path
 * selects how the answer goes wrong, and other names get the right one. Unless a manner ends or
 * stalls the process, it goes on to the next request.
 */
#include "core/base/bytes.h"
#include "metadata/client/helperprotocol.h"
#include "platform/system/childprocess.h"

#include <QFileInfo>
#include <unistd.h>

// A helper whose answers are as bad as the name of the requested file says. The right answer is the file's
// path.

static QByteArray readBytes(qsizetype size)
{
    QByteArray bytes(size, '\0');
    for (qsizetype done = 0; done < size;) {
        // A pipe may deliver fewer bytes than asked for, so reading goes on until all are there.
        // When the other side closes the pipe, the process ends here.
        const ssize_t count = ::read(STDIN_FILENO, bytes.data() + done, size_t(size - done));
        if (count <= 0)
            ::_exit(0);
        done += count;
    }
    return bytes;
}

static quint32 readWord()
{
    return ByteReader(readBytes(4), ByteReader::BigEndian).u32();
}

static void answer(const QByteArray &bytes)
{
    if (::write(STDOUT_FILENO, bytes.data(), size_t(bytes.size())) != bytes.size())
        ::_exit(0);
}

static void answerAndExit(const QByteArray &bytes)
{
    answer(bytes);
    ::_exit(0);
}

static QByteArray littleEndian(quint32 word)
{
    return ByteWriter().u32(word).result();
}

static QByteArray replyTo(quint32 command, const QByteArray &path)
{
    // Replies with records have only their size in front, while others have a head that repeats
    // the command.
    if (command == HelperCommand::Records) {
        cgSimpleResult result;
        result.visualThumbnail = path;
        const QByteArray records = result.encode();
        return littleEndian(quint32(records.size())) + records;
    }
    HelperReplyHead head;
    head.command = command;
    head.dataSize = quint32(path.size());
    return head.encode() + path;
}

static QByteArray replyOfSize(quint32 command, quint32 size)
{
    if (command == HelperCommand::Records)
        return littleEndian(size);
    HelperReplyHead head;
    head.command = command;
    head.dataSize = size;
    return head.encode();
}

static void leaveATool(const QByteArray &path)
{
    // The tool has to stay in the process group of this helper, so that it can be ended together
    // with it. The ':' after sleep keeps the shell running with the path among its arguments.
    platform::ChildProcess::keepToolsInOurGroup();
    const auto tool = platform::ChildProcess::start("sh", {"-c", "sleep 60; :", QString::fromUtf8(path)}, 0);
    ::pause();
}

static void misbehave(const QString &manner, quint32 command, const QByteArray &path)
{
    const QByteArray reply = replyTo(command, path);
    if (manner == "dies")
        ::_exit(0);
    if (manner == "half a word")
        return answerAndExit(reply.first(2));
    if (manner == "short")
        return answerAndExit(reply.chopped(5));
    // A whole second reply follows the right one, as if it belonged to another request.
    if (manner == "long")
        return answer(reply + replyTo(command, "of another file"));
    if (manner == "nothing")
        return answer(replyOfSize(command, 0));
    if (manner == "too much")
        return answer(replyOfSize(command, 0xFFFFFFFF) + reply);
    if (manner == "misfit") // its sizes are larger than the reply
        return answer(replyOfSize(command, 170) + reply.mid(4, 170));
    if (manner == "of another command")
        return answer(replyTo(command + 1, path));
    if (manner == "leaves a tool")
        leaveATool(path);
    // Closed before the answer is sent, so no further request can arrive once the answer is there.
    if (manner == "last") // like when it uses too much memory
        ::close(STDIN_FILENO);
    // After these 7 bytes the next condition holds too, and the process waits there with the rest
    // unsent.
    if (manner == "stalls midway")
        answer(reply.first(7));
    if (manner.startsWith("stalls"))
        ::pause();
    if (manner == "late")
        ::sleep(11);
    answer(reply);
    if (manner == "last")
        ::_exit(0);
}

int main()
{
    for (;;) {
        const quint32 command = readWord();
        // The parameters aren't used but must be read in full, or the length of the path would be
        // taken from the wrong bytes.
        readBytes(command == HelperCommand::Records ? cgSimpleParam::size : 4);
        const QByteArray path = readBytes(readWord());
        misbehave(QFileInfo(QString::fromUtf8(path)).baseName(), command, path);
    }
}
