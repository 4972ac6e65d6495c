/*
 * Turns SIGTERM, SIGHUP and SIGINT into a call of `end` from the event loop: the handler only adds
 * to an event counter, and a socket notifier watches that counter. A thread-local object covers
 * exits that bypass the loop, since exit() runs its destructor.
 */
#include "platform/system/termination.h"

#include <QSocketNotifier>
#include <cerrno>
#include <csignal>
#include <sys/eventfd.h>
#include <unistd.h>

namespace platform {

static int signalled = -1;

static void passSignalOn(int)
{
    // The write may change errno, which the interrupted code may be about to read.
    const int error = errno;
    ::eventfd_write(signalled, 1);
    errno = error;
}

// exit() destroys the thread-local objects of the calling thread first, so everything else still exists at
// that time.
struct ExitWatch {
    ~ExitWatch() { end(); }
    std::function<void()> end;
};

void watchTermination(QObject *context, std::function<void()> end)
{
    thread_local ExitWatch watch;
    watch.end = end;

    signalled = ::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    auto *notifier = new QSocketNotifier(signalled, QSocketNotifier::Read, context);
    QObject::connect(notifier, &QSocketNotifier::activated, context, [=] {
        // Nobody reads the counter, so it stays readable and would activate the notifier again.
        notifier->setEnabled(false);
        end();
    });
    struct sigaction action = {};
    action.sa_handler = passSignalOn;
    action.sa_flags = SA_RESTART;
    for (const int signal : {SIGTERM, SIGHUP, SIGINT})
        ::sigaction(signal, &action, nullptr);
}

void ignoreSIGPIPE()
{
    ::signal(SIGPIPE, SIG_IGN);
}
}
