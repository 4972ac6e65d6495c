#include "platform/files/othernames.h"

#include "platform/files/filelayer.h"

#include <fcntl.h>
#include <sys/stat.h>

platform::FileNames platform::namesOfFile(const QByteArray &path)
{
    struct statx found;
    if (fileLayer().look(
            AT_FDCWD, path.constData(), AT_SYMLINK_NOFOLLOW, STATX_TYPE | STATX_NLINK | STATX_CTIME, &found)
        != 0)
        return {};
    // A folder has only one name. Its links are those from its subfolders and itself.
    const bool areSeveral = found.stx_nlink > 1 && !S_ISDIR(found.stx_mode);
    return {areSeveral, qint64(found.stx_ctime.tv_sec) * 1'000'000'000 + found.stx_ctime.tv_nsec};
}
