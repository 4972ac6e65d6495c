#include "platform/system/processname.h"

#include <QByteArrayList>
#include <QCryptographicHash>
#include <QFile>
#include <QSysInfo>
#include <cerrno>
#include <csignal>
#include <mutex>
#include <unistd.h>

namespace platform {

namespace {
enum Part { Computer, Boot, Namespace, Number, Started, PartCount };

struct ProcessState {
    QByteArray started; // in ticks since the computer was started; needed because process IDs are reused
    bool hasEnded = false; // it's only waiting for its parent
};
}

static ProcessState stateOf(const QByteArray &number)
{
    QFile file("/proc/" + number + "/stat");
    if (!file.open(QFile::ReadOnly))
        return {};
    // The second value is the program's name in parentheses, which can contain any characters.
    const QByteArray text = file.readAll();
    const QByteArrayList values = text.sliced(text.lastIndexOf(')') + 1).simplified().split(' ');
    constexpr int state = 0, threads = 17, started = 19;
    // A killed process still exists while one of its threads is writing.
    const bool isDead = (values[state] == "Z" || values[state] == "X") && values.value(threads).toInt() <= 1;
    return {values.value(started), isDead};
}

// Copies of a virtual machine have the same ID, but usually different names on the network.
static QByteArray hashOfComputer()
{
    const QByteArray computer = QSysInfo::machineUniqueId() + ' ' + QSysInfo::machineHostName().toUtf8();
    return QCryptographicHash::hash("tavrolind " + computer, QCryptographicHash::Sha1).toHex();
}

static QByteArrayList partsOfThisProcess()
{
    static std::mutex mutex;
    // Never deleted, because threads may still use it while the program quits.
    static auto *parts = new QByteArrayList;
    const std::lock_guard lock(mutex);
    const QByteArray number = QByteArray::number(::getpid());
    if (parts->value(Number) != number) {
        char processes[64] = "-";
        std::ignore = ::readlink("/proc/self/ns/pid", processes, sizeof processes - 1);
        *parts = {hashOfComputer(), QSysInfo::bootUniqueId(), processes, number, stateOf(number).started};
    }
    return *parts;
}

QByteArray nameOfThisProcess()
{
    return partsOfThisProcess().join('/');
}

bool hasEnded(const QByteArray &process)
{
    const QByteArrayList own = partsOfThisProcess(), parts = process.split('/');
    if (parts.size() != PartCount || parts[Computer] != own[Computer])
        return false;
    if (parts[Boot] != own[Boot])
        return true;
    const int number = parts[Number].toInt();
    if (parts[Namespace] != own[Namespace] || number <= 0)
        return false;
    if (::kill(number, 0) != 0 && errno == ESRCH)
        return true;
    const ProcessState now = stateOf(parts[Number]);
    return now.hasEnded || (!now.started.isEmpty() && now.started != parts[Started]);
}
}
