#pragma once

#include <functional>
#include <sys/wait.h>
#include <unistd.h>

// Does the work in a new process. Returns its result, or -1 if the process crashed. If a thread holds a mutex
// while a test forks, it stays locked forever in the new process. Even idle threads use that of the allocator
// when they end. So tests that fork more than once do it in here, or else everything with locks or threads.
inline int inNewProcess(const std::function<int()> &work)
{
    int answer[2], result = -1;
    if (::pipe(answer) != 0)
        return -1;
    const pid_t child = ::fork();
    if (child == 0) {
        result = work();
        ::_exit(::write(answer[1], &result, sizeof result) < 0);
    }
    ::close(answer[1]);
    if (::read(answer[0], &result, sizeof result) != sizeof result)
        result = -1;
    ::close(answer[0]);
    ::waitpid(child, nullptr, 0);
    return result;
}
