#include "online/clouds/dropboxclient.h"

#include "core/feedback/progress.h"
#include "online/clouds/arrivingfile.h"
#include "online/clouds/cloudrequests.h"
#include "online/clouds/clouds.texts.h"
#include "online/clouds/dropbox.texts.h"
#include "online/clouds/dropboxhash.h"
#include "online/clouds/dropboxlink.h"

#include <QJsonDocument>

static constexpr int unauthorized = 401, routeRefuses = 409;

// HTTP headers must be ASCII. Other characters become "\uXXXX", and those beyond U+FFFF two of these.
static QByteArray inHeader(const QJsonObject &arguments)
{
    constexpr char16_t firstEscaped = 0x7F;
    QByteArray ascii;
    for (const QChar c : QString::fromUtf8(QJsonDocument(arguments).toJson(QJsonDocument::Compact)))
        ascii += c < firstEscaped ? QByteArray(1, c.toLatin1())
                                  : "\\u" + QByteArray::number(c.unicode(), 16).rightJustified(4, '0');
    return ascii;
}

static CloudOutcome outcomeOfRefusal(const QString &refusal)
{
    static const std::pair<const char *, int> known[] = {
        {"/not_found/", Result::FileNotFound},
        {"/conflict/", Result::FileExistsAlready},
        {"/no_write_permission/", Result::WritePermission},
        {"/insufficient_space/", Result::DiskFull},
    };
    for (const auto &[part, result] : known) {
        if (refusal.contains(part))
            return {result};
    }
    if (refusal.contains("path/") || refusal.contains("_lookup/") || refusal.startsWith("to/"))
        return CloudOutcome::failed(Text::DropboxRefusesPath(refusal));
    return CloudOutcome::failed(
        refusal.isEmpty() ? Text::DropboxNotUnderstood() : Text::DropboxRefuses(refusal));
}

static CloudOutcome outcomeOf(const WebAnswer &answer, const QString &refusal)
{
    if (answer.isGood())
        return {};
    if (answer.status == routeRefuses)
        return outcomeOfRefusal(refusal);
    CloudOutcome outcome =
        CloudOutcome::failed(refusal.isEmpty() ? answer.error : answer.error + " – " + refusal);
    outcome.concernsAll = answer.mayPass; // a temporary problem, but retrying didn't help
    return outcome;
}

DropboxReply DropboxClient::ask(WebRequest request, ArrivingFile *target)
{
    request.method = "POST";
    request.carriesSecrets = true;
    const auto headers = request.headers;
    for (bool isSecond = false;; isSecond = true) {
        const DropboxLink::Access access = DropboxLink::singleton().access(m_progress, m_mayAsk);
        if (m_progress.isCancelled())
            return {CloudOutcome::cancelled()};
        if (access.token.isEmpty())
            return {{Result::Failed, access.trouble, access.needsPeople}};
        if (m_link && m_link != access.link)
            return {CloudOutcome::cancelled()};
        m_link = access.link;
        request.headers = headers;
        request.headers.append({"Authorization", "Bearer " + access.token});
        const WebAnswer answer = askPatiently(request, m_progress, target);
        if (m_progress.isCancelled())
            return {CloudOutcome::cancelled()};
        if (target && target->error())
            return {{target->error()}};
        const QByteArray json =
            target && answer.isGood() ? answer.headers.value("dropbox-api-result") : answer.body;
        const QJsonDocument reply = QJsonDocument::fromJson(json);
        const QString refusal = reply["error_summary"].toString().left(200);
        if (const QString scope = reply["error"]["required_scope"].toString(); !scope.isEmpty()) {
            DropboxReply lacking{CloudOutcome::failed(Text::DropboxKeyLacksPermission(scope.left(100)))};
            lacking.outcome.concernsAll = true;
            return lacking;
        }
        if (answer.status == unauthorized && !isSecond) {
            DropboxLink::singleton().forgetAccess(access.token);
            continue;
        }
        if (answer.isGood() && !reply.isObject())
            return {CloudOutcome::failed(Text::DropboxNotUnderstood())};
        return {outcomeOf(answer, refusal), reply.object(), refusal};
    }
}

DropboxReply DropboxClient::call(const QByteArray &route, const QJsonObject &arguments)
{
    // Routes without arguments expect the word "null" and reject an empty object.
    const QByteArray body =
        arguments.isEmpty() ? "null" : QJsonDocument(arguments).toJson(QJsonDocument::Compact);
    return ask({.url = QUrl(Prefs::dropboxApiAddress.get() + "/2/" + route),
        .sizeLimit = 64 << 20,
        .headers = {{"Content-Type", "application/json"}},
        .body = body});
}

DropboxReply DropboxClient::download(const QString &path, ArrivingFile &target)
{
    const auto hash = std::make_shared<DropboxHash>();
    target.arrives = [hash](quint64 position, QByteArrayView bytes) { hash->add(position, bytes); };
    DropboxReply reply = ask({.url = QUrl(Prefs::dropboxContentAddress.get() + "/2/files/download"),
                                 .headers = {{"Content-Type", "application/octet-stream"},
                                     {"Dropbox-API-Arg", inHeader({{"path", path}})}}},
        &target);
    const bool isWhole = quint64(reply.values["size"].toInteger(-1)) == target.size()
        && (target.size() == 0 || reply.values["content_hash"].toString().toLatin1() == hash->result());
    if (reply.outcome.isDone() && !isWhole)
        reply.outcome = CloudOutcome::failed(Text::ArrivedDamaged(path.section('/', -1)));
    const QDateTime modified = QDateTime::fromString(reply.values["client_modified"].toString(), Qt::ISODate);
    target.setModified(modified.isValid() ? modified.toMSecsSinceEpoch() : 0);
    return reply;
}

QString DropboxClient::accountName(CloudOutcome *outcome)
{
    DropboxLink &link = DropboxLink::singleton();
    if (const DropboxLink::Account known = link.account(); !known.name.isEmpty()) {
        m_link = known.link;
        return known.name;
    }
    const DropboxReply reply = call("users/get_current_account", {});
    *outcome = reply.outcome;
    const QString name = reply.values["email"].toString();
    if (reply.outcome.isDone() && name.isEmpty())
        *outcome = CloudOutcome::failed(Text::DropboxNotUnderstood());
    if (!name.isEmpty())
        link.setAccountName(m_link, name);
    return name;
}
