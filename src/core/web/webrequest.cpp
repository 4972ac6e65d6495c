#include "core/web/webrequest.h"

#include "core/base/format.h"

#include <QEventLoop>
#include <QHostAddress>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

static QString programAndContact()
{
    const QString contact = Prefs::webContactAddress.get().simplified();
    return formatText("%@ %@ Linux (%@)",
        {"Tavrolind", TAVROLIND_VERSION, contact.isEmpty() ? Text::WebPageAddress() : contact});
}

enum class Ended { ByServer, TooLate, TooMuch, BySink };

// Whether the same request may succeed in a moment.
static bool isPassing(const QNetworkReply &reply, int status, Ended ended)
{
    constexpr int requestTimeout = 408, tooManyRequests = 429, firstServerError = 500;
    if (ended != Ended::ByServer)
        return ended == Ended::TooLate;
    if (status >= 400)
        return status == requestTimeout || status == tooManyRequests || status >= firstServerError;
    return reply.error() == QNetworkReply::RemoteHostClosedError
        || reply.error() == QNetworkReply::TimeoutError
        || reply.error() == QNetworkReply::TemporaryNetworkFailureError
        || reply.error() == QNetworkReply::UnknownNetworkError;
}

static QString whyItFailed(const QNetworkReply &reply, const WebAnswer &answer, Ended ended)
{
    constexpr qsizetype longestReason = 300; // the text can come from the server
    if (ended != Ended::ByServer)
        return Text::AnswerBeyondLimits();
    if (answer.isRefusal()) {
        const QString words = reply.attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString();
        return Text::RefusedWithStatus(answer.status, words.left(longestReason)).replace(" )", ")");
    }
    if (reply.error() == QNetworkReply::NoError)
        return {};
    return reply.errorString().remove(reply.url().toString()).left(longestReason);
}

static WebAnswer answerOf(QNetworkReply &reply, qint64 sizeLimit, Ended ended)
{
    WebAnswer answer;
    answer.status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    for (const auto &[name, value] : reply.rawHeaderPairs())
        answer.headers.insert(name.toLower(), value);
    if (reply.isOpen()) // it is closed after abort(), which only our limits call
        answer.body = reply.read(std::min(sizeLimit, reply.bytesAvailable()));
    answer.error = whyItFailed(reply, answer, ended);
    answer.mayPass = !answer.isGood() && isPassing(reply, answer.status, ended);
    return answer;
}

static QNetworkRequest requestFor(const WebRequest &request)
{
    QNetworkRequest asked(request.url);
    if (request.namesProgram)
        asked.setHeader(QNetworkRequest::UserAgentHeader, programAndContact());
    if (request.carriesSecrets)
        asked.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    else if (!request.hosts.isEmpty())
        asked.setAttribute(
            QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::UserVerifiedRedirectPolicy);
    if (request.sink) {
        asked.setRawHeader("Accept-Encoding", "identity");
        asked.setAttribute(QNetworkRequest::Http2AllowedAttribute, false); // HTTP/2 would fill the memory
    }
    for (const auto &[name, value] : request.headers)
        asked.setRawHeader(name, value);
    return asked;
}

// Returns false if the sink doesn't want more.
static bool passOn(QNetworkReply &reply, const std::function<bool(QByteArrayView)> &sink)
{
    constexpr qint64 portion = 1 << 18;
    while (reply.isOpen() && reply.bytesAvailable() > 0) {
        if (!sink(reply.read(portion)))
            return false;
    }
    return true;
}

static bool isGoodSoFar(const QNetworkReply &reply)
{
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() / 100 == 2;
}

static QString whyNotAsked(const WebRequest &request)
{
    const QString scheme = request.url.scheme();
    if (scheme != "http" && scheme != "https")
        return "no web address";
    const bool isSafe = scheme == "https" || QHostAddress(request.url.host()).isLoopback();
    return request.carriesSecrets && !isSafe ? Text::SecretsNeedHttps() : QString();
}

void askWeb(const WebRequest &request, QObject *context, std::function<void(const WebAnswer &)> answered)
{
    if (const QString refusal = whyNotAsked(request); !refusal.isEmpty()) {
        QTimer::singleShot(0, context, [=] { answered({0, {}, refusal}); });
        return;
    }
    QNetworkAccessManager *network = request.network ? request.network : new QNetworkAccessManager(context);
    const QNetworkRequest asked = requestFor(request);
    QNetworkReply *reply = request.method == "GET"
        ? network->get(asked)
        : network->sendCustomRequest(asked, request.method, request.body);
    QObject *used = network; // to be deleted afterwards
    if (request.network) {
        reply->setParent(context);
        used = reply;
    }
    if (!request.hosts.isEmpty()) {
        QObject::connect(
            reply, &QNetworkReply::redirected, reply, [reply, hosts = request.hosts](const QUrl &url) {
                if (hosts.contains(url.host()))
                    Q_EMIT reply->redirectAllowed();
                else
                    reply->abort();
            });
    }
    const auto ended = std::make_shared<Ended>(Ended::ByServer);
    const auto end = [=](Ended how) {
        *ended = how;
        reply->abort();
    };
    auto *tooLate = new QTimer(reply);
    tooLate->setSingleShot(true);
    QObject::connect(tooLate, &QTimer::timeout, reply, [=] { end(Ended::TooLate); });
    tooLate->start(request.timeLimit);
    if (request.sink) // only after the request has begun, because Qt forgets a limit that is set earlier
        QTimer::singleShot(0, reply, [reply] { reply->setReadBufferSize(1 << 20); });
    const auto takeWhatCame = [=, limit = request.sizeLimit, sink = request.sink] {
        if (sink && isGoodSoFar(*reply)) {
            tooLate->start();
            if (!passOn(*reply, sink))
                end(Ended::BySink);
        } else if (reply->bytesAvailable() > limit) {
            end(Ended::TooMuch);
        }
    };
    QObject::connect(reply, &QNetworkReply::readyRead, reply, takeWhatCame);
    QObject::connect(
        reply, &QNetworkReply::finished, context, [=, limit = request.sizeLimit, sink = request.sink] {
            if (sink && isGoodSoFar(*reply) && *ended == Ended::ByServer && !passOn(*reply, sink))
                *ended = Ended::BySink;
            used->deleteLater();
            answered(answerOf(*reply, limit, *ended));
        });
}

WebAnswer waitForWeb(const WebRequest &request, const std::function<bool()> &isWanted)
{
    constexpr std::chrono::milliseconds betweenLooks(50);
    WebAnswer answer{0, {}, "cancelled"};
    QEventLoop events;
    QObject context; // when destroyed, ends a request that is no longer wanted
    QTimer looks;
    QObject::connect(&looks, &QTimer::timeout, &context, [&] {
        if (!isWanted())
            events.quit();
    });
    looks.start(betweenLooks);
    askWeb(request, &context, [&](const WebAnswer &found) {
        answer = found;
        events.quit();
    });
    events.exec();
    return answer;
}
