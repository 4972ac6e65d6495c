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
// How the people who run a web service can contact us if they find us in their log.
inline const Pref<QString> webContactAddress{"webContactAddress"}; // empty: our own web page
}

// Only http and https are allowed, also after a redirect.
struct WebRequest {
    QUrl url;
    std::chrono::milliseconds timeLimit = std::chrono::seconds(20); // for the whole answer
    qint64 sizeLimit = 4 << 20;
    bool namesProgram = true; // in the header "User-Agent"
    QList<std::pair<QByteArray, QByteArray>> headers; // additional ones
    // Set this for many requests to one server, so that they share its connections. It must outlive the
    // context.
    QNetworkAccessManager *network = nullptr;
    QByteArray method = "GET";
    QByteArray body; // name its type in one of the headers
    // For passwords, keys and tokens: the request is sent only over HTTPS or to this computer, and follows no
    // redirects.
    bool carriesSecrets = false;
    QStringList hosts = {}; // the only hosts that a redirect can lead to; empty: any
    // Gets the body of a good answer piece by piece, exactly as the server stores it and with no limit on
    // size. The time limit then applies to each pause between pieces. Return false to stop the request.
    std::function<bool(QByteArrayView)> sink = {};
};

struct WebAnswer {
    int status = 0; // the HTTP status; 0: nobody answered
    QByteArray body; // also set if the server refuses
    QString error; // empty if the whole answer arrived and isn't a refusal; never contains an address
    QHash<QByteArray, QByteArray> headers; // with lower-case names
    bool mayPass = false; // the server is busy or failed, or the connection did, so trying again may help

    bool isGood() const { return error.isEmpty(); }
    bool isRefusal() const { return status >= 300; } // includes redirects that were not followed
};

// The one way to ask a server. Calls `answered` once, later, on this thread. If the context is deleted first,
// the request ends and `answered` isn't called.
void askWeb(const WebRequest &request, QObject *context, std::function<void(const WebAnswer &)> answered);

// The same for threads that can wait, so never call it on the main thread. Stops soon after `isWanted`
// returns false.
WebAnswer waitForWeb(const WebRequest &request, const std::function<bool()> &isWanted);
