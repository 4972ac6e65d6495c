#pragma once

#include "core/web/webrequest.h"
#include "online/clouds/cloudstore.h"

#include <QJsonObject>
#include <mutex>

// An account at Backblaze B2, identified by the ID of one of its application keys. Can be used on any thread.
// Functions with a Progress wait for the service.
class BackblazeAccount {
public:
    struct Bucket {
        QString id, name;
    };
    struct Reply {
        CloudOutcome outcome;
        QJsonObject values;
        QHash<QByteArray, QByteArray> headers;
    };

    static QString storedKey(bool *isLocked = nullptr); // see securityLoadPassword()
    // Sets the key that people typed. It is saved in the keyring after the service has accepted it.
    void setKey(const QString &keyID, const QString &key);
    // True if the key couldn't be saved in the keyring, so it lasts only until the program quits.
    bool isKeyOnlyKeptForNow() const;

    // `mayAsk` allows asking people to unlock the keyring.
    CloudOutcome connect(Progress &progress, bool mayAsk = true);
    CloudOutcome listBuckets(QList<Bucket> *buckets, Progress &progress);
    // Connects first if necessary, and reconnects once if the service no longer accepts the connection.
    Reply call(
        const QString &name, const QJsonObject &values, Progress &progress, ArrivingFile *target = nullptr);

private:
    struct Connection {
        QByteArray token;
        QString accountID; // the account's ID, which may differ from that of the key
        QString onlyBucket; // the only bucket that the key can access; empty for all
        QString apiAddress, downloadAddress;
    };

    CloudOutcome authorize(const QString &keyID, const QString &key, Progress &progress);
    void storeKey(const QString &keyID, const QString &key);

    mutable std::mutex m_mutex; // protects everything below; never held while waiting for the service
    QString m_keyID, m_key;
    bool m_isKeyTyped = false, m_isKeyOnlyKeptForNow = false;
    Connection m_connection; // there is no connection if the token is empty
};

class BackblazeBucket final : public CloudStore {
public:
    BackblazeBucket(BackblazeAccount &account, const BackblazeAccount::Bucket &bucket)
        : m_account(account)
        , m_bucket(bucket)
    {
    }

    CloudIdentity identity() const override;
    CloudOutcome connect(Progress &progress) override { return m_account.connect(progress); }
    CloudOutcome list(CloudListing &listing, Progress &progress) override;
    CloudOutcome download(const CloudItem &file, ArrivingFile &target, Progress &progress) override;
    CloudOutcome remove(const CloudItem &item, Progress &progress) override;

private:
    BackblazeAccount &m_account;
    const BackblazeAccount::Bucket m_bucket;
};
