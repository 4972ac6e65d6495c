/*
 * Mounts a network share through the gio program, or in the table of volumes if one is set.
 */
#include "platform/childprocess.h"
#include "platform/volumes.h"
#include "platform/volumetable.h"

#include <cerrno>

namespace platform {

int mountShare(const QString &url)
{
    constexpr int patienceMs = 15000;
    if (!volumeTablePath().isEmpty())
        return mountInTable(url);
    const QString program = findProgram("gio");
    if (program.isNull())
        return ENOSYS;
    // "--" ends the options, so a URL can't be taken for one.
    return runChild(program, {"mount", "--", url}, patienceMs).exitCode == 0 ? 0 : EHOSTUNREACH;
}
}
