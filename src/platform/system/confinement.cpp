/*
 * Restricts the calling thread with two independent features of the kernel. denyNetwork() loads a
 * seccomp filter that makes certain system calls fail, and denyWritingExceptTo() builds a Landlock
 * ruleset in which allowWritingTo() adds one exception per path. Both prepare everything first and
 * apply it in a last step.
 */
#include "platform/system/confinement.h"

#include <cerrno>
#include <fcntl.h>
#include <linux/landlock.h>
#include <seccomp.h>
#include <sys/ioctl.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace platform {

// Also blocks io_uring, which can create sockets without a system call, and TIOCSTI, which can run commands
// in the terminal that started us.
bool denyNetwork(Sockets left)
{
    const scmp_filter_ctx filter = seccomp_init(SCMP_ACT_ALLOW);
    if (!filter)
        return false;
    const scmp_arg_cmp isNotLocal = {.arg = 0, .op = SCMP_CMP_NE, .datum_a = AF_UNIX};
    // Compares only the lower 32 bits, because the kernel ignores the upper half of the command.
    const scmp_arg_cmp isTyping = {
        .arg = 1, .op = SCMP_CMP_MASKED_EQ, .datum_a = 0xFFFF'FFFF, .datum_b = TIOCSTI};
    // Without conditions, the rule matches every socket() call. With one, it matches only other
    // families than AF_UNIX, so AF_INET fails with EACCES.
    const unsigned conditions = left == Sockets::Local ? 1 : 0;
    const bool isDenied =
        seccomp_rule_add_array(filter, SCMP_ACT_ERRNO(EACCES), SCMP_SYS(socket), conditions, &isNotLocal) == 0
        && seccomp_rule_add(filter, SCMP_ACT_ERRNO(ENOSYS), SCMP_SYS(io_uring_setup), 0) == 0
        && seccomp_rule_add_array(filter, SCMP_ACT_ERRNO(EPERM), SCMP_SYS(ioctl), 1, &isTyping) == 0
        && seccomp_load(filter) == 0;
    // Frees only our description of the filter; the loaded one stays in the kernel.
    seccomp_release(filter);
    return isDenied;
}

static bool allowWritingTo(const QByteArray &path, int rules, quint64 inFolders, quint64 inFiles)
{
    const int file = ::open(path.constData(), O_PATH | O_CLOEXEC);
    if (file < 0)
        return errno == ENOENT; // if the path doesn't exist, nobody can write there anyway
    struct stat item = {};
    // Landlock rejects a rule that gives folder rights, such as creating files, to a single file.
    // Files therefore get the smaller set.
    const bool isFolder = ::fstat(file, &item) == 0 && S_ISDIR(item.st_mode);
    const landlock_path_beneath_attr rule = {isFolder ? inFolders : inFiles, file};
    const bool isAllowed = ::syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0) == 0;
    ::close(file);
    return isAllowed;
}

bool denyWritingExceptTo(const QByteArrayList &paths)
{
    // The newer features of Landlock. Without "refer", files can't be moved between folders.
    constexpr int knowsRefer = 2, knowsTruncate = 3;
    constexpr quint64 truncate = 1 << 14; // not defined in older headers
    // With this flag, the call creates nothing and returns the supported version, or -1 without
    // Landlock. Older kernels reject rights they don't know, so "refer" is added from version 2
    // and "truncate" from version 3.
    const long version = ::syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION);
    const quint64 inFiles = LANDLOCK_ACCESS_FS_WRITE_FILE | (version >= knowsTruncate ? truncate : 0);
    const quint64 inFolders = inFiles | LANDLOCK_ACCESS_FS_REMOVE_DIR | LANDLOCK_ACCESS_FS_REMOVE_FILE
        | LANDLOCK_ACCESS_FS_MAKE_CHAR | LANDLOCK_ACCESS_FS_MAKE_DIR | LANDLOCK_ACCESS_FS_MAKE_REG
        | LANDLOCK_ACCESS_FS_MAKE_SOCK | LANDLOCK_ACCESS_FS_MAKE_FIFO | LANDLOCK_ACCESS_FS_MAKE_BLOCK
        | LANDLOCK_ACCESS_FS_MAKE_SYM | (version >= knowsRefer ? LANDLOCK_ACCESS_FS_REFER : 0);
    // What is listed here is denied unless a rule allows it. Reading isn't listed and stays
    // possible.
    const landlock_ruleset_attr denied = {.handled_access_fs = inFolders};
    const int rules =
        version > 0 ? int(::syscall(SYS_landlock_create_ruleset, &denied, sizeof denied, 0)) : -1;
    if (rules < 0)
        return false;
    bool isDone = true;
    // The call comes before `isDone`, so the remaining paths still get their rules after one has
    // failed. /dev/null is added because children get it as a standard file.
    for (const QByteArray &path : paths + QByteArrayList{"/dev/null"})
        isDone = allowWritingTo(path, rules, inFolders, inFiles) && isDone;
    // The kernel demands the first call from processes without special privileges. The restriction
    // is applied even if a rule is missing, so after false it may still be in force.
    isDone = ::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0
        && ::syscall(SYS_landlock_restrict_self, rules, 0) == 0 && isDone;
    ::close(rules);
    return isDone;
}
}
