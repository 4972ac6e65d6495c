#pragma once

#include <sched.h>
#include <sys/mount.h>

// From here on this test mounts in a list of its own, so that the machine's stays as it is. False: not
// allowed.
inline bool hasPrivateMounts()
{
    return ::unshare(CLONE_NEWNS) == 0 && ::mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
}
