// Preload this library to let months pass between the steps of a test. TAVROLIND_CALENDAR names a file with
// pairs of numbers, in nanoseconds: a moment since 1970, and how far the clock is ahead from then on. The
// dates of files follow that clock, except for older ones. With TAVROLIND_NO_BIRTHS, files have no creation
// dates, as on NTFS disks that are mounted through FUSE.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <ctime>
#include <dlfcn.h>
#include <fcntl.h>
#include <span>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <unistd.h>

namespace {
constexpr int64_t second = 1'000'000'000;

struct Change {
    int64_t from, ahead;
};

// The file is larger than its contents, so that the test can add to them. Zeros follow.
std::span<const Change> openCalendar()
{
    const char *const path = std::getenv("TAVROLIND_CALENDAR");
    const int file = path ? ::open(path, O_RDONLY | O_CLOEXEC) : -1;
    if (file < 0)
        return {};
    const auto size = size_t(::lseek(file, 0, SEEK_END));
    void *const data = ::mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0);
    ::close(file);
    return data == MAP_FAILED ? std::span<const Change>()
                              : std::span(static_cast<const Change *>(data), size / sizeof(Change));
}

template <typename Time>
void change(Time &seconds, auto &nanoseconds)
{
    static const std::span<const Change> calendar = openCalendar();
    const int64_t time = int64_t(seconds) * second + nanoseconds;
    const auto later = std::ranges::partition_point(
        calendar, [time](const Change &change) { return change.from && change.from <= time; });
    const int64_t now = later == calendar.begin() ? time : time + std::prev(later)->ahead;
    seconds = Time(now / second);
    nanoseconds = now % second;
}

void change(statx_timestamp &time)
{
    change(time.tv_sec, time.tv_nsec);
}

int changed(int result, struct statx *found)
{
    static const bool hasBirths = !std::getenv("TAVROLIND_NO_BIRTHS");
    if (result != 0)
        return result;
    change(found->stx_mtime);
    change(found->stx_ctime);
    change(found->stx_btime);
    if (!hasBirths) {
        found->stx_mask &= ~unsigned(STATX_BTIME);
        found->stx_btime = {};
    }
    return 0;
}

template <typename Facts>
int changed(int result, Facts *found)
{
    if (result == 0) {
        change(found->st_mtim.tv_sec, found->st_mtim.tv_nsec);
        change(found->st_ctim.tv_sec, found->st_ctim.tv_nsec);
    }
    return result;
}

template <typename Function, typename... Arguments>
auto callSystem(Function *, const char *name, Arguments... arguments)
{
    return reinterpret_cast<Function *>(dlsym(RTLD_NEXT, name))(arguments...);
}
}

extern "C" {
int clock_gettime(clockid_t clock, timespec *now) noexcept
{
    static const auto system = reinterpret_cast<decltype(&clock_gettime)>(dlsym(RTLD_NEXT, "clock_gettime"));
    const int result = system(clock, now);
    if (result == 0 && (clock == CLOCK_REALTIME || clock == CLOCK_REALTIME_COARSE))
        change(now->tv_sec, now->tv_nsec);
    return result;
}

int gettimeofday(timeval *now, void *) noexcept
{
    timespec exact;
    const int result = clock_gettime(CLOCK_REALTIME, &exact);
    *now = {exact.tv_sec, exact.tv_nsec / 1000};
    return result;
}

time_t time(time_t *copy) noexcept
{
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    if (copy)
        *copy = now.tv_sec;
    return now.tv_sec;
}

int statx(int folder, const char *name, int flags, unsigned wanted, struct statx *found) noexcept
{
    return changed(callSystem(&statx, "statx", folder, name, flags, wanted, found), found);
}
int stat(const char *path, struct stat *found) noexcept
{
    return changed(callSystem(&stat, "stat", path, found), found);
}
int lstat(const char *path, struct stat *found) noexcept
{
    return changed(callSystem(&lstat, "lstat", path, found), found);
}
int fstat(int file, struct stat *found) noexcept
{
    return changed(callSystem(&fstat, "fstat", file, found), found);
}
int stat64(const char *path, struct stat64 *found) noexcept
{
    return changed(callSystem(&stat64, "stat64", path, found), found);
}
int lstat64(const char *path, struct stat64 *found) noexcept
{
    return changed(callSystem(&lstat64, "lstat64", path, found), found);
}
int fstat64(int file, struct stat64 *found) noexcept
{
    return changed(callSystem(&fstat64, "fstat64", file, found), found);
}
}
