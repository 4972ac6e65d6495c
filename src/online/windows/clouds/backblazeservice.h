#pragma once

#include "online/clouds/backblaze.h"
#include "online/windows/clouds/cloudwindow.h"

// The one connected Backblaze B2 account. Schedules use it without opening its window.
class BackblazeService final : public ShownCloudService {
public:
    using Connected = std::function<void(const CloudOutcome &, const QList<BackblazeAccount::Bucket> &)>;

    static BackblazeService &singleton();

    std::shared_ptr<CloudStore> storeOf(quint32 catalog) override;
    void askToConnect(const CloudOutcome &why, std::function<void()> again) override;

    void connect(const QString &keyID, const QString &key, Connected answered);
    void catalogBucket(const BackblazeAccount::Bucket &bucket);
    const BackblazeAccount &account() const { return m_account; }

private:
    BackblazeService();

    BackblazeAccount m_account;
};
