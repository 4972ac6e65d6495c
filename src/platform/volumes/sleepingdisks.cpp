#include "platform/volumes/sleepingdisks.h"

#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "platform/volumes/volumes.h"

#include <QFile>
#include <QRandomGenerator>
#include <fcntl.h>
#include <tuple>
#include <unistd.h>

namespace platform {

void awaitDisk(const QByteArray &path)
{
    const std::optional<Volume> volume = volumeOf(QFile::decodeName(path));
    FileId facts;
    if (!volume || volume->network || fileId(path, &facts, true) != 0 || !facts.isRegular()
        || facts.size == 0)
        return;
    const int file = fileLayer().open(path.constData(), O_RDONLY | O_CLOEXEC, 0);
    if (file < 0)
        return;
    // The drive itself remembers what it has read last, so read another place each time.
    constexpr off_t page = 4096;
    char buffer[page];
    const qint64 pages = qint64(facts.size - 1) / page + 1;
    const off_t place = page * QRandomGenerator::global()->bounded(pages);
    ::posix_fadvise(file, 0, 0, POSIX_FADV_RANDOM); // don't read more than that
    ::posix_fadvise(file, place, page, POSIX_FADV_DONTNEED); // otherwise the system could answer from memory
    std::ignore = ::pread(file, buffer, page, place);
    fileLayer().close(file);
}
}
