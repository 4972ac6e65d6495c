#pragma once

#include <sched.h>
#include <sys/mount.h>

// Gives this test its own list of mounts, so that it doesn't change the computer's. Returns false if that
// isn't allowed.
inline bool hasPrivateMounts()
{
    return ::unshare(CLONE_NEWNS) == 0 && ::mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
}
