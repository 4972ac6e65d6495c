#include "platform/files/othernames.h"

#include "platform/files/filelayer.h"

#include <fcntl.h>
#include <sys/stat.h>

platform::FileNames platform::namesOfFile(const QByteArray &path)
{
    struct statx found;
    if (fileLayer().look(AT_FDCWD, path.constData(), AT_SYMLINK_NOFOLLOW, STATX_NLINK | STATX_CTIME, &found)
        != 0)
        return {};
    return {found.stx_nlink > 1, qint64(found.stx_ctime.tv_sec) * 1'000'000'000 + found.stx_ctime.tv_nsec};
}
