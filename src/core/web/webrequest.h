#pragma once

#include "core/preferences/pref.h"
#include "core/web/web.texts.h"

#include <QByteArrayView>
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

// Only http and https are ever asked, also after a redirection.
struct WebRequest {
    QUrl url;
    std::chrono::milliseconds timeLimit = std::chrono::seconds(20); // for all of the answer
    qint64 sizeLimit = 4 << 20;
    bool namesProgram = true; // in the header "User-Agent"
    QList<std::pair<QByteArray, QByteArray>> headers; // further ones
    // For many requests to one server, whose connections it keeps; it outlives their context.
    QNetworkAccessManager *network = nullptr;
    QByteArray method = "GET";
    QByteArray body; // its type is one of the headers
    // Passwords, keys and tokens: they go only over HTTPS or to this machine, and follow no redirection.
    bool carriesSecrets = false;
    QStringList hosts = {}; // the only ones to which a redirection may lead; empty: to any
    // Takes the body of a good answer as it comes, of any size and as the server keeps it; the time limit
    // then holds for each pause in it. False ends the request.
    std::function<bool(QByteArrayView)> sink = {};
};

struct WebAnswer {
    int status = 0; // of HTTP; 0: nobody answered
    QByteArray body; // of a refusal too
    QString error; // empty: the answer came whole, and is no refusal. Never holds an address
    QHash<QByteArray, QByteArray> headers; // their names in small letters
    bool mayPass = false; // the server is busy or failed, or the connection did: asking again can help

    bool isGood() const { return error.isEmpty(); }
    bool isRefusal() const { return status >= 300; } // also a redirection that was not followed
};

// The one way to ask a server. Answers once and later, on this thread, unless the context has gone by then,
// which also ends the request.
void askWeb(const WebRequest &request, QObject *context, std::function<void(const WebAnswer &)> answered);

// The same for threads that may wait, never the main one. Ends soon after `isWanted` says no.
WebAnswer waitForWeb(const WebRequest &request, const std::function<bool()> &isWanted);
