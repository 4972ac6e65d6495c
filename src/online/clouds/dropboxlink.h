#pragma once

#include "core/base/notification.h"
#include "core/preferences/pref.h"

#include <QMutex>
#include <optional>

class Progress;

extern const char *const builtInDropboxAppKey; // the build option TAVROLIND_DROPBOX_APP_KEY

namespace Prefs {
// Identifies this program to Dropbox. If the program was built without a key, people can create their own in
// Dropbox's app console.
inline const Pref<QString> dropboxAppKey{"dropboxAppKey", builtInDropboxAppKey};
// If an address is empty, the service is never contacted.
inline const Pref<QString> dropboxPageAddress{"dropboxPageAddress", "https://www.dropbox.com"};
inline const Pref<QString> dropboxApiAddress{"dropboxApiAddress", "https://api.dropboxapi.com"};
inline const Pref<QString> dropboxContentAddress{"dropboxContentAddress", "https://content.dropboxapi.com"};
}

namespace Notify {
// Posted on the main thread after connecting and disconnecting. The text is null, or says why connecting
// failed.
inline constexpr Notification<QString> DropboxStatusChanged{"dbstatchngd"};
}

// The permission to access someone's Dropbox. People grant it in their browser (OAuth with PKCE), which sends
// us a code in a link such as "db-KEY://2/token". We exchange the code for a permanent token, which is saved
// in the keyring. That token gets us short-lived tokens, which last for hours and are kept only in memory.
class DropboxLink {
public:
    static DropboxLink &singleton();
    static bool hasAppKey();
    static bool isRedirect(const QString &address);

    bool isLinked() const; // can be called on any thread
    bool isKept() const; // false if there is no keyring, so the connection is lost when the program quits

    // Call these functions on the main thread.
    QString begin(); // returns the address of the page where people grant access
    // Opens the page in the browser, and makes the desktop send links from it to us.
    void showPage(const QString &page) const;
    bool isUnderWay() const { return m_attempt.has_value(); }
    void cancel() { m_attempt.reset(); }
    void unlink();
    // Ignored unless we are waiting for an answer and the link proves that it belongs to our request.
    void handleRedirect(const QString &address);

    struct Access {
        QByteArray token;
        QString trouble; // a message for people if there is no token
        bool needsPeople = false; // true if people must connect first
        int link = 0; // the number of the connection
    };
    // Waits, so call this on a worker thread. Fails if the keyring is locked and `mayAsk` is false.
    Access access(Progress &progress, bool mayAsk = true);
    // The connected account. Can be called on any thread.
    struct Account {
        QString name; // empty until setAccountName() is called
        // The number of the connection; it changes each time people connect, because they may choose another
        // account.
        int link = 0;
    };
    Account account() const;
    void setAccountName(int link, const QString &name);
    void forgetAccess(const QByteArray &token); // call this when it has expired

private:
    struct Attempt {
        QByteArray appKey, state, verifier;
        QString scheme() const { return "db-" + appKey; }
        QString redirect() const { return scheme() + "://2/token"; }
    };
    struct Tokens {
        QByteArray appKey; // the app key that the tokens were issued for
        QByteArray lasting;
        QByteArray access;
        QString accountName;
        int link = 0;
    };

    DropboxLink() = default;
    void exchange(const Attempt &attempt, const QString &code);
    void keep(Tokens tokens);
    Tokens tokens(bool *isLocked);

    std::optional<Attempt> m_attempt; // used only on the main thread

    QMutex m_renewing;
    mutable QMutex m_mutex; // protects everything below; never held while waiting
    Tokens m_tokens;
    int m_lastLink = 0;
    bool m_isKept = true;
    bool m_isMissing = false; // the keyring has no token, or people didn't unlock it
};
