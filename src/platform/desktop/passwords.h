#pragma once

#include <QString>

// Passwords are stored only in the desktop's keyring (the Secret Service). It may ask people to unlock it,
// and these functions wait for that, so never call them on the main thread. Storing returns 0 or errno,
// ENOSYS if there is no keyring. Loading returns null if there is no password. If you pass `isLocked`,
// loading doesn't ask people, and sets it to true if the password can't be read because the keyring is
// locked.
namespace platform {
// One password for the whole service. A new one replaces it, even if it's for another account.
[[nodiscard]] int securityStorePassword(
    const QString &service, const QString &account, const QString &password);
QString securityLoadPassword(const QString &service, bool *isLocked = nullptr);

// One password for each account of a service.
[[nodiscard]] int securityStorePasswordInKeychain(
    const QString &service, const QString &account, const QString &password);
QString securityLoadPasswordFromKeychain(
    const QString &service, const QString &account, bool *isLocked = nullptr);
}
