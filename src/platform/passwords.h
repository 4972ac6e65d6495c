#pragma once

#include <QString>

// Passwords, which lie in the desktop's keyring (the Secret Service) and nowhere else. It may ask people to
// unlock it, and these wait for that: never call them on the main thread. Storing answers 0 or errno, ENOSYS
// where there is no keyring; loading answers null for no password. With `isLocked` loading asks nobody, and
// tells there whether the password stays unknown for that.
namespace platform {
// A service has one password, whoever's it is: a new one takes its place.
[[nodiscard]] int securityStorePassword(
    const QString &service, const QString &account, const QString &password);
QString securityLoadPassword(const QString &service, bool *isLocked = nullptr);

// Each account of a service has its own.
[[nodiscard]] int securityStorePasswordInKeychain(
    const QString &service, const QString &account, const QString &password);
QString securityLoadPasswordFromKeychain(
    const QString &service, const QString &account, bool *isLocked = nullptr);
}
