#include "online/clouds/dropboxlink.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/progress.h"
#include "core/feedback/webpage.h"
#include "core/text/common.texts.h"
#include "online/clouds/cloudrequests.h"
#include "online/clouds/clouds.texts.h"
#include "online/clouds/dropbox.texts.h"
#include "platform/desktop/linkhandler.h"
#include "platform/desktop/passwords.h"

#include <QCryptographicHash>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QUrlQuery>
#include <thread>

const char *const builtInDropboxAppKey = TAVROLIND_DROPBOX_APP_KEY;

namespace {
const QString keyringService = "Dropbox";
// The app key whose token is in the keyring. Lets us know that there is a token without unlocking the
// keyring.
const Pref<QString> keptAppKey{"dropboxLinkedAppKey"};

QByteArray appKey()
{
    // The key becomes part of links and of a file name.
    static const QRegularExpression form("^[a-z0-9]{15}$");
    const QString key = Prefs::dropboxAppKey.get().trimmed();
    return form.match(key).hasMatch() ? key.toLatin1() : QByteArray();
}

QByteArray randomText()
{
    std::array<quint32, 16> numbers;
    QRandomGenerator::system()->fillRange(numbers.data(), numbers.size());
    const QByteArrayView bytes(reinterpret_cast<const char *>(numbers.data()), sizeof numbers);
    return bytes.toByteArray().toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals);
}

QByteArray formData(const QList<std::pair<QString, QString>> &values)
{
    QByteArrayList fields;
    for (const auto &[name, value] : values)
        fields << name.toUtf8() + '=' + QUrl::toPercentEncoding(value);
    return fields.join('&');
}

struct TokenAnswer {
    QByteArray access, lasting;
    QString trouble;
    bool isRefused = false; // permanently
};

TokenAnswer askForTokens(const QList<std::pair<QString, QString>> &question, Progress &progress)
{
    const WebAnswer answer =
        askPatiently({.url = QUrl(Prefs::dropboxApiAddress.get() + "/oauth2/token"),
                         .headers = {{"Content-Type", "application/x-www-form-urlencoded"}},
                         .method = "POST",
                         .body = formData(question),
                         .carriesSecrets = true},
            progress);
    constexpr int badRequest = 400, unauthorized = 401;
    if (!answer.isGood())
        return {{}, {}, answer.error, answer.status == badRequest || answer.status == unauthorized};
    const QJsonObject reply = QJsonDocument::fromJson(answer.body).object();
    const QByteArray access = reply["access_token"].toString().toLatin1();
    return {access, reply["refresh_token"].toString().toLatin1(),
        access.isEmpty() ? Text::DropboxNotUnderstood() : QString()};
}

// People may take a while to unlock the keyring, and connect again meanwhile. Storing one token at a time
// makes sure that the latest one stays.
int storeInKeyring(const QString &appKey, const QString &token)
{
    static QMutex oneAfterTheOther;
    const QMutexLocker lock(&oneAfterTheOther);
    return platform::securityStorePassword(keyringService, appKey, token);
}

// Can be called on any thread.
void tellThatItFailed(const QString &why)
{
    TavForceLog(formatText("Dropbox Authorization Error: %@", {why}));
    RunLoop::onMain([why] { Notifications::center().post(Notify::DropboxStatusChanged, why); }, false);
}
}

DropboxLink &DropboxLink::singleton()
{
    // Never deleted, because threads may still use it when the program exits.
    static auto *link = new DropboxLink;
    return *link;
}

bool DropboxLink::hasAppKey()
{
    return !appKey().isEmpty();
}

bool DropboxLink::isRedirect(const QString &address)
{
    return address.startsWith("db-", Qt::CaseInsensitive) && address.contains("://");
}

bool DropboxLink::isLinked() const
{
    const QMutexLocker lock(&m_mutex);
    return !m_tokens.lasting.isEmpty() || (!m_isMissing && !keptAppKey.get().isEmpty());
}

bool DropboxLink::isKept() const
{
    const QMutexLocker lock(&m_mutex);
    return m_isKept;
}

QString DropboxLink::begin()
{
    m_attempt = Attempt{appKey(), randomText(), randomText()};
    const QByteArray challenge =
        QCryptographicHash::hash(m_attempt->verifier, QCryptographicHash::Sha256)
            .toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals);
    return Prefs::dropboxPageAddress.get() + "/oauth2/authorize?"
        + formData({{"client_id", m_attempt->appKey}, {"response_type", "code"},
            {"code_challenge", challenge}, {"code_challenge_method", "S256"}, {"state", m_attempt->state},
            {"token_access_type", "offline"}, {"redirect_uri", m_attempt->redirect()}});
}

void DropboxLink::showPage(const QString &page) const
{
    std::thread([page, scheme = m_attempt->scheme()] {
        if (const int error = platform::openLinksWithUs(
                scheme, "de.kestrovel.tavrolind.dropbox.desktop", Text::ProgramName()))
            TavForceLog(
                formatText("Links from Dropbox may not come back to this program (error %i)", {error}));
        RunLoop::onMain([page] { openWebPage(page); }, false);
    }).detach();
}

// `address` is a text, because QUrl turns its host "2" into 0.0.0.2. Qt-based desktops even send it that way.
void DropboxLink::handleRedirect(const QString &address)
{
    const QUrlQuery values(address.section('?', 1).section('#', 0, 0));
    const auto value = [&](const char *name) { return values.queryItemValue(name, QUrl::FullyDecoded); };
    if (!m_attempt || !address.startsWith(m_attempt->scheme() + "://", Qt::CaseInsensitive)
        || value("state") != m_attempt->state)
        return TavForceLog("Ignored a link from Dropbox that doesn't answer the latest request");
    const Attempt attempt = *m_attempt;
    m_attempt.reset();
    if (const QString code = value("code"); !code.isEmpty())
        return exchange(attempt, code);
    if (value("error") != "access_denied")
        return tellThatItFailed(Text::DropboxRefuses(value("error").left(100)));
    TavForceLog("Dropbox Authorization flow was manually canceled by user!");
    Notifications::center().post(Notify::DropboxStatusChanged, {});
}

void DropboxLink::exchange(const Attempt &attempt, const QString &code)
{
    std::thread([=, this] {
        UnseenProgress progress;
        const TokenAnswer answer =
            askForTokens({{"grant_type", "authorization_code"}, {"code", code}, {"client_id", attempt.appKey},
                             {"code_verifier", attempt.verifier}, {"redirect_uri", attempt.redirect()}},
                progress);
        if (answer.lasting.isEmpty())
            return tellThatItFailed(answer.trouble.isEmpty() ? Text::DropboxNotUnderstood() : answer.trouble);
        keep({attempt.appKey, answer.lasting, answer.access});
        RunLoop::onMain([] { Notifications::center().post(Notify::DropboxStatusChanged, {}); }, false);
    }).detach();
}

void DropboxLink::keep(Tokens tokens)
{
    const QString key = QString::fromLatin1(tokens.appKey);
    const int error = storeInKeyring(key, QString::fromLatin1(tokens.lasting));
    keptAppKey.set(error ? QString() : key);
    const QMutexLocker lock(&m_mutex);
    tokens.link = ++m_lastLink;
    m_tokens = tokens;
    m_isKept = error == 0;
    m_isMissing = false;
}

void DropboxLink::unlink()
{
    m_attempt.reset();
    const QString key = keptAppKey.get();
    keptAppKey.set({}); // do this first, because tokens() checks it
    {
        const QMutexLocker lock(&m_mutex);
        m_tokens = {};
        m_isKept = true;
    }
    if (!key.isEmpty())
        std::thread([key] {
            if (const int error = storeInKeyring(key, {}))
                TavLog(
                    formatText("Could not remove the key for Dropbox from the keyring (error %i)", {error}));
        }).detach();
    Notifications::center().post(Notify::DropboxStatusChanged, {});
}

DropboxLink::Tokens DropboxLink::tokens(bool *isLocked)
{
    {
        const QMutexLocker lock(&m_mutex);
        if (!m_tokens.lasting.isEmpty())
            return m_tokens;
    }
    const QByteArray key = keptAppKey.get().toLatin1();
    const QByteArray kept =
        key.isEmpty() ? key : platform::securityLoadPassword(keyringService, isLocked).toLatin1();
    const QMutexLocker lock(&m_mutex);
    // False if people disconnected while the keyring was waiting for them.
    const bool isStillLinked = keptAppKey.get().toLatin1() == key;
    if (m_tokens.lasting.isEmpty() && !kept.isEmpty() && isStillLinked)
        m_tokens = {key, kept, {}, {}, ++m_lastLink};
    if (!isLocked || !*isLocked)
        m_isMissing = m_tokens.lasting.isEmpty();
    return m_tokens;
}

DropboxLink::Access DropboxLink::access(Progress &progress, bool mayAsk)
{
    const QMutexLocker oneAtATime(&m_renewing);
    bool isLocked = false;
    const Tokens tokens = this->tokens(mayAsk ? nullptr : &isLocked);
    if (!tokens.access.isEmpty())
        return {tokens.access, {}, false, tokens.link};
    if (tokens.lasting.isEmpty())
        return {{}, isLocked ? Text::KeyringIsLocked() : Text::ConnectToDropboxFirst(), !isLocked};
    const TokenAnswer answer = askForTokens(
        {{"grant_type", "refresh_token"}, {"refresh_token", tokens.lasting}, {"client_id", tokens.appKey}},
        progress);
    const QMutexLocker lock(&m_mutex);
    const bool isCurrent = m_tokens.lasting == tokens.lasting; // false if people connected again meanwhile
    const auto unlinkIt = [this, link = tokens.link] {
        if (account().link == link)
            unlink();
    };
    if (answer.isRefused && isCurrent)
        RunLoop::onMain(unlinkIt, false);
    if (answer.isRefused)
        return {{}, Text::ConnectToDropboxFirst(), true};
    if (isCurrent)
        m_tokens.access = answer.access;
    return {answer.access, answer.trouble, false, tokens.link};
}

DropboxLink::Account DropboxLink::account() const
{
    const QMutexLocker lock(&m_mutex);
    return {m_tokens.accountName, m_tokens.link};
}

void DropboxLink::setAccountName(int link, const QString &name)
{
    const QMutexLocker lock(&m_mutex);
    if (m_tokens.link == link)
        m_tokens.accountName = name;
}

void DropboxLink::forgetAccess(const QByteArray &token)
{
    const QMutexLocker lock(&m_mutex);
    if (m_tokens.access == token)
        m_tokens.access.clear();
}
