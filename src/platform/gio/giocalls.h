#pragma once

#include <QString>

// Functions that need the GNOME libraries. They are in a module that is loaded when first needed, because it
// would slow down every start. All of them wait for a result, with a time limit, so don't call them on the
// main thread. They return 0 or errno.
class GioCalls {
public:
    // Whether a service has one password, or one for each account.
    enum class PasswordOf { Service, Account };

    virtual int storePassword(
        PasswordOf kind, const QString &service, const QString &account, const QString &password) = 0;
    virtual QString loadPassword(
        PasswordOf kind, const QString &service, const QString &account, bool *isLocked) = 0;
    virtual int mountShare(const QString &url, const QString &user, const QString &password) = 0;

protected:
    ~GioCalls() = default;
};

GioCalls *gioCalls(); // null if the module is missing
