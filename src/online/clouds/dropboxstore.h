#pragma once

#include "online/clouds/cloudstore.h"

class DropboxClient;

// Everything in one Dropbox account. All functions fail while another account is connected.
class DropboxStore : public CloudStore {
public:
    explicit DropboxStore(const QString &account); // the account's email address

    CloudIdentity identity() const override;
    CloudOutcome connect(Progress &progress) override;
    CloudOutcome list(CloudListing &listing, Progress &progress) override;
    CloudOutcome download(const CloudItem &file, ArrivingFile &target, Progress &progress) override;
    CloudOutcome remove(const CloudItem &item, Progress &progress) override;
    CloudOutcome rename(
        const CloudItem &item, const QString &name, TMTime *modified, Progress &progress) override;
    CloudOutcome makeLink(const CloudItem &file, QUrl *link, Progress &progress) override;

private:
    CloudOutcome checkAccount(DropboxClient &client) const;

    const QString m_account;
};
