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
class DropboxClient {
public:
    explicit DropboxClient(Progress &progress)
        : m_progress(progress)
    {
    }

    DropboxReply call(const QByteArray &route, const QJsonObject &arguments); // as "files/list_folder"
    DropboxReply download(const QString &path, ArrivingFile &target);
    // The e-mail address of the account, by which its catalogue is known; asked for once in each link.
    QString accountName(CloudOutcome *outcome);

private:
    DropboxReply ask(WebRequest request, ArrivingFile *target = nullptr);

    Progress &m_progress;
};
