#pragma once

#include "core/preferences/pref.h"
#include "core/web/web.texts.h"

#include <QHash>
#include <QUrl>
#include <chrono>
#include <functional>

class QNetworkAccessManager;
class QObject;

namespace Prefs {
// Where the people who run a service can reach us, for its log.
inline const Pref<QString> webContactAddress{"webContactAddress"}; // empty: our own page
}

// A GET request. Only http and https are ever asked, also after a redirection.
struct WebRequest {
    QUrl url;
    std::chrono::milliseconds timeLimit = std::chrono::seconds(20); // for all of the answer
    qint64 sizeLimit = 4 << 20;
    bool namesProgram = true; // in the header "User-Agent"
    QList<std::pair<QByteArray, QByteArray>> headers; // further ones
    // For many requests to one server, whose connections it keeps; it outlives their context.
    QNetworkAccessManager *network = nullptr;
};

struct WebAnswer {
    int status = 0; // of HTTP; 0: nobody answered
    QByteArray body; // of a refusal too
    QString error; // empty: the answer came whole, and is no refusal
    QHash<QByteArray, QByteArray> headers; // their names in small letters

    bool isGood() const { return error.isEmpty(); }
};

// The one way to ask a server. Answers once and later, on this thread, unless the context has gone by then,
// which also ends the request.
void askWeb(const WebRequest &request, QObject *context, std::function<void(const WebAnswer &)> answered);

// The same for threads that may wait, never the main one. Ends soon after `isWanted` says no.
WebAnswer waitForWeb(const WebRequest &request, const std::function<bool()> &isWanted);
