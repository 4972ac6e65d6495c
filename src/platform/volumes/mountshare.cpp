/*
 * Mounts a share through the test table if one is set, otherwise through the desktop's GIO calls.
 */
#include "platform/gio/giocalls.h"
#include "platform/mounts/volumetable.h"
#include "platform/volumes/volumes.h"

#include <cerrno>

namespace platform {

int mountShare(const QString &url, const QString &user, const QString &password)
{
    // Without GIO calls the answer is ENOSYS.
    if (!volumeTablePath().isEmpty())
        return mountInTable(url);
    return gioCalls() ? gioCalls()->mountShare(url, user, password) : ENOSYS;
}
}
