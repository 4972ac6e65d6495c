#pragma once

#include <QString>

// What only the GNOME libraries can do for us. They lie in a module that is loaded when one of these is first
// called, for they would make every start of the program longer. All wait for their answer, within a time
// limit, so call them on a thread that may wait; they answer 0 or errno.
class GioCalls {
public:
    // How passwords are told apart: a service has one, or one for each account.
    enum class PasswordOf { Service, Account };

    virtual int storePassword(
        PasswordOf kind, const QString &service, const QString &account, const QString &password) = 0;
    virtual QString loadPassword(
        PasswordOf kind, const QString &service, const QString &account, bool *isLocked) = 0;
    virtual int mountShare(const QString &url, const QString &user, const QString &password) = 0;

protected:
    ~GioCalls() = default;
};

GioCalls *gioCalls(); // null without the module
