#include "core/web/webrequest.h"

#include "core/base/format.h"

#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

static QString programAndContact()
{
    const QString contact = Prefs::webContactAddress.get().simplified();
    return formatText("%@ %@ Linux (%@)",
        {"Tavrolind", TAVROLIND_VERSION, contact.isEmpty() ? Text::WebPageAddress() : contact});
}

static WebAnswer answerOf(QNetworkReply &reply, qint64 sizeLimit)
{
    constexpr qsizetype longestReason = 300; // it quotes the server
    WebAnswer answer;
    answer.status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    for (const auto &[name, value] : reply.rawHeaderPairs())
        answer.headers.insert(name.toLower(), value);
    if (reply.isOpen()) // not after abort(), which only our limits call
        answer.body = reply.read(sizeLimit);
    if (reply.error() == QNetworkReply::OperationCanceledError)
        answer.error = Text::AnswerBeyondLimits();
    else if (reply.error() != QNetworkReply::NoError)
        answer.error = reply.errorString().left(longestReason);
    return answer;
}

void askWeb(const WebRequest &request, QObject *context, std::function<void(const WebAnswer &)> answered)
{
    if (request.url.scheme() != "http" && request.url.scheme() != "https") {
        QTimer::singleShot(0, context, [=] { answered({0, {}, "no web address"}); });
        return;
    }
    QNetworkRequest get(request.url);
    if (request.namesProgram)
        get.setHeader(QNetworkRequest::UserAgentHeader, programAndContact());
    for (const auto &[name, value] : request.headers)
        get.setRawHeader(name, value);
    QNetworkAccessManager *network = request.network ? request.network : new QNetworkAccessManager(context);
    QNetworkReply *reply = network->get(get);
    QObject *used = network; // what is no longer needed afterwards
    if (request.network) {
        reply->setParent(context);
        used = reply;
    }
    QTimer::singleShot(request.timeLimit, reply, &QNetworkReply::abort);
    QObject::connect(reply, &QNetworkReply::readyRead, reply, [reply, limit = request.sizeLimit] {
        if (reply->bytesAvailable() > limit)
            reply->abort();
    });
    QObject::connect(reply, &QNetworkReply::finished, context, [=, limit = request.sizeLimit] {
        used->deleteLater();
        answered(answerOf(*reply, limit));
    });
}

WebAnswer waitForWeb(const WebRequest &request, const std::function<bool()> &isWanted)
{
    constexpr std::chrono::milliseconds betweenLooks(50);
    WebAnswer answer{0, {}, "cancelled"};
    QEventLoop events;
    QObject context; // ends a request that is no longer wanted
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
