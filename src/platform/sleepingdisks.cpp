#include "platform/sleepingdisks.h"

#include "platform/filelayer.h"
#include "platform/patientquestions.h"

#include <QRandomGenerator>
#include <fcntl.h>
#include <sys/stat.h>
#include <tuple>
#include <unistd.h>

namespace platform {

// Not all file systems can read without their cache. Then this does nothing.
static void readFromDisk(const QByteArray &path)
{
    constexpr qint64 page = 4096;
    alignas(page) char buffer[page];
    struct stat status;
    if (::stat(path.constData(), &status) != 0 || !S_ISREG(status.st_mode))
        return;
    const int file = fileLayer().open(path.constData(), O_RDONLY | O_DIRECT | O_CLOEXEC, 0);
    if (file < 0)
        return;
    // The drive itself remembers what it has read last, so read another place each time.
    const qint64 pages = std::max<qint64>(status.st_size / page, 1);
    std::ignore = ::pread(file, buffer, page, page * QRandomGenerator::global()->bounded(pages));
    fileLayer().close(file);
}

bool isDiskAwake(const QByteArray &file, std::chrono::milliseconds patience)
{
    static auto &questions = *new PatientQuestions;
    return file.isEmpty()
        || questions.ask(
            file, [file] { readFromDisk(file); }, patience);
}
}
