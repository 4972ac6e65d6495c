// Preload this library to make the folder TAVROLIND_SHARE behave like an sshfs mount on computers where
// nothing can be mounted: flock() always succeeds, a file's inode number depends on its path, and sizes and
// dates are cached for 20 s, unless the program itself opens or changes the file.
#include <chrono>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <fcntl.h>
#include <mutex>
#include <string>
#include <sys/stat.h>
#include <unistd.h>
#include <unordered_map>

namespace {
using Clock = std::chrono::steady_clock;

// The last answer for each path and when it was given. The mutex guards the map.
struct Memory {
    std::mutex mutex;
    std::unordered_map<std::string, std::pair<Clock::time_point, struct statx>> files;
};

Memory &memory()
{
    static auto *memory = new Memory; // never deleted, because threads may still run after main()
    return *memory;
}

// Forgets every path, because one change can affect several: a rename has two names, and a new
// file changes its folder's date.
void forgetAll()
{
    const std::lock_guard lock(memory().mutex);
    memory().files.clear();
}

// readlink() adds no final zero, so the length is needed. If it fails, the path is empty.
std::string pathOf(int file)
{
    char path[4096];
    const ssize_t length = readlink(("/proc/self/fd/" + std::to_string(file)).c_str(), path, sizeof path);
    return {path, length > 0 ? size_t(length) : 0};
}

bool isOnShare(const std::string &path)
{
    static const char *const share = std::getenv("TAVROLIND_SHARE");
    return share && path.starts_with(share);
}

// Only the type of the first argument is used. RTLD_NEXT finds the system's function behind ours;
// a direct call would end up in this library again.
template <typename Function, typename... Arguments>
auto callSystem(Function *, const char *name, Arguments... arguments)
{
    return reinterpret_cast<Function *>(dlsym(RTLD_NEXT, name))(arguments...);
}

void askServer(const std::string &path)
{
    if (isOnShare(path))
        usleep(3000);
}
void askServer(int file)
{
    askServer(pathOf(file));
}

// The place is a path or an open file, which selects the askServer() that waits 3 ms if it's on
// the share. The lock isn't held during the call, so another thread can store the old state
// meanwhile; the second forgetAll() drops that.
template <typename Function, typename Place, typename... Arguments>
auto change(Function *function, const char *name, Place place, Arguments... arguments)
{
    askServer(place);
    forgetAll();
    const auto result = callSystem(function, name, place, arguments...);
    forgetAll();
    return result;
}
}

extern "C" {
int flock(int, int) noexcept
{
    return 0;
}

int statx(int folder, const char *name, int flags, unsigned wanted, struct statx *found) noexcept
{
    // An empty name means the open file itself. Otherwise, the name "b" in an open folder
    // "/share/a" becomes "/share/a/b".
    const bool isOpenFile = *name == '\0';
    const std::string path = isOpenFile      ? pathOf(folder)
        : *name == '/' || folder == AT_FDCWD ? std::string(name)
                                             : pathOf(folder) + '/' + name;
    if (!isOnShare(path))
        return callSystem(&statx, "statx", folder, name, flags, wanted, found);
    const std::lock_guard lock(memory().mutex);
    const auto known = memory().files.find(path);
    // If another computer changes a file 5 s after we looked, we still see the old size at 19 s
    // and the new one at 20 s. Open files skip the cache, but their answers refresh it.
    if (!isOpenFile && known != memory().files.end()
        && Clock::now() - known->second.first < std::chrono::seconds(20)) {
        *found = known->second.second;
        return 0;
    }
    askServer(path);
    if (callSystem(&statx, "statx", folder, name, flags, wanted, found) != 0)
        return -1;
    // Renaming a file therefore changes its inode number.
    found->stx_ino = std::hash<std::string>()(path);
    found->stx_dev_major = 0; // the device number of files that aren't on a disk
    found->stx_btime = {};
    memory().files[path] = {Clock::now(), *found};
    return 0;
}

int open(const char *path, int flags, ...)
{
    va_list more;
    va_start(more, flags);
    // The mode is an optional argument that matters only for new files.
    const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(more, mode_t) : 0;
    va_end(more);
    using Open = int(const char *, int, mode_t);
    return change(static_cast<Open *>(nullptr), "open", path, flags, mode);
}

ssize_t pwrite(int file, const void *data, size_t length, off_t offset)
{
    return change(&pwrite, "pwrite", file, data, length, offset);
}

int ftruncate(int file, off_t length) noexcept
{
    return change(&ftruncate, "ftruncate", file, length);
}

int futimens(int file, const timespec times[2]) noexcept
{
    return change(&futimens, "futimens", file, times);
}

int rename(const char *old, const char *fresh) noexcept
{
    return change(&rename, "rename", old, fresh);
}

int renameat2(int from, const char *old, int to, const char *fresh, unsigned flags) noexcept
{
    // change() waits only for the folder `from`. If that is AT_FDCWD, it has no path and causes no
    // wait, so the new name is checked here.
    askServer(fresh);
    return change(&renameat2, "renameat2", from, old, to, fresh, flags);
}

int remove(const char *path) noexcept
{
    return change(&remove, "remove", path);
}
}
