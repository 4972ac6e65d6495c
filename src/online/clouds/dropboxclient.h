#pragma once

#include "online/clouds/cloudstore.h"

#include <QJsonObject>

struct WebRequest;

struct DropboxReply {
    CloudOutcome outcome;
    QJsonObject values;
    QString refusal; // the service's error code, such as "path/not_found/."
};

// The HTTP interface of Dropbox, for use on one worker thread. Renews expired access automatically. If people
// connect again meanwhile, perhaps to another account, requests return as canceled.
class DropboxClient {
public:
    // If `link` is 0, uses the account that is connected at the first request. `mayAsk` allows asking people
    // to unlock the keyring.
    explicit DropboxClient(Progress &progress, int link = 0, bool mayAsk = true)
        : m_progress(progress)
        , m_link(link)
        , m_mayAsk(mayAsk)
    {
    }

    // A route such as "files/list_folder".
    DropboxReply call(const QByteArray &route, const QJsonObject &arguments);
    DropboxReply download(const QString &path, ArrivingFile &target);
    // Returns the account's email address, which identifies its catalog. Asks Dropbox only once per
    // connection.
    QString accountName(CloudOutcome *outcome);
    int link() const { return m_link; }

private:
    DropboxReply ask(WebRequest request, ArrivingFile *target = nullptr);

    Progress &m_progress;
    int m_link;
    const bool m_mayAsk;
};
