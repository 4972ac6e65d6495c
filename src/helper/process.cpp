#include "helper/process.h"

#include <csignal>
#include <cstdio>
#include <cstring>
#include <exception>
#include <poll.h>
#include <thread>
#include <unistd.h>

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
static constexpr bool isSanitized = true;
#else
static constexpr bool isSanitized = false;
#endif

// Calls only functions that are allowed in a signal handler.
static void masterSignalHandler(int signal)
{
    char message[] = "signal 00 caught\n";
    message[7] = char('0' + signal / 10);
    message[8] = char('0' + signal % 10);
    [[maybe_unused]] const ssize_t written = ::write(STDERR_FILENO, message, std::strlen(message));
    ::_exit(0);
}

static void masterHandleException()
{
    const char *what = "unknown";
    try {
        if (const std::exception_ptr exception = std::current_exception())
            std::rethrow_exception(exception);
    } catch (const std::exception &exception) {
        what = exception.what();
    } catch (...) {
    }
    std::fprintf(stderr, "main exception caught: %s\n", what);
    ::_exit(0);
}

void endQuietlyOnFatalErrors()
{
    std::set_terminate(masterHandleException);
    if (isSanitized)
        return;
    // A deeply nested file can use up the normal stack, so signal handlers need their own.
    static char stack[64 << 10];
    const stack_t ownStack = {stack, 0, sizeof stack};
    ::sigaltstack(&ownStack, nullptr);
    struct sigaction action = {};
    action.sa_handler = masterSignalHandler;
    action.sa_flags = SA_ONSTACK;
    for (int signal : {SIGABRT, SIGILL, SIGFPE, SIGBUS, SIGSEGV, SIGPIPE})
        ::sigaction(signal, &action, nullptr);
}

void endWithReaderOf(int pipe)
{
    std::thread([pipe] {
        // Reports only errors, which here means that nobody reads the pipe anymore.
        pollfd reader = {pipe, 0, 0};
        while (::poll(&reader, 1, -1) < 0) { }
        if (::getpgrp() == ::getpid())
            ::kill(0, SIGKILL);
        ::_exit(0);
    }).detach();
}
