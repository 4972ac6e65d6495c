#pragma once

#include "online/clouds/cloudstore.h"

#include <QJsonObject>

struct WebRequest;

struct DropboxReply {
    CloudOutcome outcome;
    QJsonObject values;
    QString refusal; // in the service's words, as "path/not_found/."
};

// The HTTP interface of Dropbox, for one thread that may wait. It renews the access when that has expired.
// When people connect anew meanwhile, and perhaps with another account, what it is asked is cancelled.
class DropboxClient {
public:
    // Link 0: what there is when it is first asked. People may be asked to unlock the keyring.
    explicit DropboxClient(Progress &progress, int link = 0, bool mayAsk = true)
        : m_progress(progress)
        , m_link(link)
        , m_mayAsk(mayAsk)
    {
    }

    DropboxReply call(const QByteArray &route, const QJsonObject &arguments); // as "files/list_folder"
    DropboxReply download(const QString &path, ArrivingFile &target);
    // The e-mail address of the account, by which its catalogue is known; asked for once in each link.
    QString accountName(CloudOutcome *outcome);
    int link() const { return m_link; }

private:
    DropboxReply ask(WebRequest request, ArrivingFile *target = nullptr);

    Progress &m_progress;
    int m_link;
    const bool m_mayAsk;
};
