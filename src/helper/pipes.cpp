/*
 * Moves the client's pipes away from descriptors 0 and 1 and transfers whole blocks over them,
 * however the system splits them up.
 */
#include "helper/pipes.h"

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

ClientPipes ClientPipes::takeStandardFiles()
{
    // The copies get numbers from 3 up, so the dup2 calls below can't overwrite them.
    constexpr int firstPrivate = 3;
    const ClientPipes pipes{::fcntl(STDIN_FILENO, F_DUPFD_CLOEXEC, firstPrivate),
        ::fcntl(STDOUT_FILENO, F_DUPFD_CLOEXEC, firstPrivate)};
    // Otherwise, the two programs would have to take turns hundreds of times for one picture.
    constexpr int roomForPictures = 1 << 20;
    ::fcntl(pipes.output, F_SETPIPE_SZ, roomForPictures);
    const int nothing = ::open("/dev/null", O_RDWR | O_CLOEXEC);
    ::dup2(nothing, STDIN_FILENO);
    ::dup2(nothing, STDOUT_FILENO);
    ::close(nothing);
    return pipes;
}

QByteArray ClientPipes::read(qsizetype size) const
{
    QByteArray bytes(size, Qt::Uninitialized);
    qsizetype done = 0;
    while (done < size) {
        // A pipe may deliver less than was requested, so this continues after the bytes already
        // read. A signal (EINTR) only repeats the call; the end of the pipe or another error ends
        // the loop.
        const ssize_t count = ::read(input, bytes.data() + done, size_t(size - done));
        if (count > 0)
            done += count;
        else if (count == 0 || errno != EINTR)
            break;
    }
    bytes.truncate(done);
    return bytes;
}

bool ClientPipes::write(QByteArrayView bytes) const
{
    while (!bytes.isEmpty()) {
        const ssize_t count = ::write(output, bytes.data(), size_t(bytes.size()));
        if (count > 0)
            bytes = bytes.sliced(count);
        else if (count == 0 || errno != EINTR)
            return false;
    }
    return true;
}

void ClientPipes::closeInput()
{
    ::close(input);
    // The system may reuse the old number, and a later read must not take bytes from an unrelated
    // file.
    input = -1;
}
