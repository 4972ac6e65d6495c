#pragma once

#include "core/web/webrequest.h"
#include "online/clouds/cloudstore.h"

#include <QJsonObject>
#include <mutex>

// An account of Backblaze B2, known by the ID of one of its application keys. Any thread; the calls that take
// a Progress wait for the service.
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

    static QString storedKey(bool *isLocked = nullptr); // as securityLoadPassword() answers
    // What people have typed. The keyring takes the key once the service has.
    void setKey(const QString &keyID, const QString &key);
    bool isKeyOnlyKeptForNow() const; // the keyring could not take it: it lasts until the program ends

    CloudOutcome connect(Progress &progress, bool mayAsk = true); // people, to unlock the keyring
    CloudOutcome listBuckets(QList<Bucket> *buckets, Progress &progress);
    // Connects first, and once more when the service has forgotten it since.
    Reply call(
        const QString &name, const QJsonObject &values, Progress &progress, ArrivingFile *target = nullptr);

private:
    struct Connection {
        QByteArray token;
        QString accountID; // of the account, where the key has one of its own
        QString onlyBucket; // for which the key is good; empty: all
        QString apiAddress, downloadAddress;
    };

    CloudOutcome authorize(const QString &keyID, const QString &key, Progress &progress);
    void storeKey(const QString &keyID, const QString &key);

    mutable std::mutex m_mutex; // for all of these; never held while the service is asked
    QString m_keyID, m_key;
    bool m_isKeyTyped = false, m_isKeyOnlyKeptForNow = false;
    Connection m_connection; // without a token: none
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
