#pragma once

#include "core/base/notification.h"
#include "core/preferences/pref.h"

#include <QMutex>
#include <optional>

class Progress;

extern const char *const builtInDropboxAppKey; // the build option TAVROLIND_DROPBOX_APP_KEY

namespace Prefs {
// By which Dropbox knows this program. People without one get their own from its app console.
inline const Pref<QString> dropboxAppKey{"dropboxAppKey", builtInDropboxAppKey};
// Without an address the service is never asked.
inline const Pref<QString> dropboxPageAddress{"dropboxPageAddress", "https://www.dropbox.com"};
inline const Pref<QString> dropboxApiAddress{"dropboxApiAddress", "https://api.dropboxapi.com"};
inline const Pref<QString> dropboxContentAddress{"dropboxContentAddress", "https://content.dropboxapi.com"};
}

namespace Notify {
// Linked, or no longer. The text says why linking failed; else it is null. Main thread.
inline constexpr Notification<QString> DropboxStatusChanged{"dbstatchngd"};
}

// The permission to use somebody's Dropbox. People give it in their browser (OAuth with PKCE), which hands us
// a code in a link "db-KEY://2/token". The lasting token for which it is exchanged lies in the keyring; those
// that this one brings last some hours and stay in memory.
class DropboxLink {
public:
    static DropboxLink &singleton();
    static bool hasAppKey();
    static bool isRedirect(const QString &address);

    bool isLinked() const; // any thread
    bool isKept() const; // else it ends with the program, for want of a keyring

    // Main thread.
    QString begin(); // the page on which people agree
    void showPage(const QString &page) const; // in their browser, from which links then come to us
    bool isUnderWay() const { return m_attempt.has_value(); }
    void cancel() { m_attempt.reset(); }
    void unlink();
    // Counts only while linking is under way, and when it proves that it answers that.
    void handleRedirect(const QString &address);

    struct Access {
        QByteArray token;
        QString trouble; // why there is none, for people
        bool needsPeople = false; // who have to connect
        int link = 0; // its number
    };
    // For threads that may wait; unless it may ask people, it leaves a locked keyring alone.
    Access access(Progress &progress, bool mayAsk = true);
    // Whose Dropbox it is. Any thread.
    struct Account {
        QString name; // empty until somebody has asked Dropbox for it
        int link = 0; // each has a number of its own: the next one can be to another account
    };
    Account account() const;
    void setAccountName(int link, const QString &name);
    void forgetAccess(const QByteArray &token); // it has expired

private:
    struct Attempt {
        QByteArray appKey, state, verifier;
        QString scheme() const { return "db-" + appKey; }
        QString redirect() const { return scheme() + "://2/token"; }
    };
    struct Tokens {
        QByteArray appKey; // to which they belong
        QByteArray lasting;
        QByteArray access;
        QString accountName;
        int link = 0;
    };

    DropboxLink() = default;
    void exchange(const Attempt &attempt, const QString &code);
    void keep(Tokens tokens);
    Tokens tokens(bool *isLocked);

    std::optional<Attempt> m_attempt; // main thread

    QMutex m_renewing;
    mutable QMutex m_mutex; // of what follows; never held while somebody waits
    Tokens m_tokens;
    int m_lastLink = 0;
    bool m_isKept = true;
    bool m_isMissing = false; // the keyring has none, or stayed closed
};
