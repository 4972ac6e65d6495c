#include "platform/desktop/passwords.h"

#include "platform/gio/giocalls.h"

#include <cerrno>

namespace platform {

using PasswordOf = GioCalls::PasswordOf;

int securityStorePassword(const QString &service, const QString &account, const QString &password)
{
    return gioCalls() ? gioCalls()->storePassword(PasswordOf::Service, service, account, password) : ENOSYS;
}

QString securityLoadPassword(const QString &service, bool *isLocked)
{
    return gioCalls() ? gioCalls()->loadPassword(PasswordOf::Service, service, {}, isLocked) : QString();
}

int securityStorePasswordInKeychain(const QString &service, const QString &account, const QString &password)
{
    return gioCalls() ? gioCalls()->storePassword(PasswordOf::Account, service, account, password) : ENOSYS;
}

QString securityLoadPasswordFromKeychain(const QString &service, const QString &account, bool *isLocked)
{
    return gioCalls() ? gioCalls()->loadPassword(PasswordOf::Account, service, account, isLocked) : QString();
}
}
