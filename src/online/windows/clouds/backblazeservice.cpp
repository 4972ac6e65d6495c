#include "online/windows/clouds/backblazeservice.h"

#include "catalog/library/catalogdata.h"
#include "online/clouds/clouds.texts.h"
#include "online/windows/clouds/backblazecataloger.h"
#include "online/windows/clouds/clouds.texts.h"

BackblazeService &BackblazeService::singleton()
{
    // Never deleted, because work may still be running when the program exits.
    static auto *service = new BackblazeService;
    return *service;
}

BackblazeService::BackblazeService()
    : ShownCloudService("catalogB2Storage")
{
}

std::shared_ptr<CloudStore> BackblazeService::storeOf(quint32 catalog)
{
    const QString bucket = dbGetCatalogString(catalog, CatalogString::BackblazeId);
    if (bucket.isEmpty())
        return nullptr;
    const QString volume = dbGetCatalogString(catalog, CatalogString::VolumeName);
    const QString name = volume.isEmpty() ? dbGetCatalogString(catalog, CatalogString::Name) : volume;
    return std::make_shared<BackblazeBucket>(m_account, BackblazeAccount::Bucket{bucket, name});
}

void BackblazeService::askToConnect(const CloudOutcome &why, std::function<void()> again)
{
    ShownCloudService::askToConnect(why, std::move(again));
    if (auto *shown = dynamic_cast<VXBackblazeB2Cataloger *>(window()))
        shown->askForKey(why.text());
}

void BackblazeService::connect(const QString &keyID, const QString &key, Connected answered)
{
    struct Found {
        CloudOutcome outcome = CloudOutcome::cancelled();
        QList<BackblazeAccount::Bucket> buckets;
    };
    m_account.setKey(keyID, key);
    const auto found = std::make_shared<Found>();
    queue().add({{Text::Backblaze(), Text::Connecting, 0, Text::Cancel},
        [=, this](Progress &progress) { found->outcome = m_account.listBuckets(&found->buckets, progress); },
        [=, this](bool isQuitting) {
            if (isQuitting)
                return;
            answered(found->outcome, found->buckets);
            if (found->outcome.isDone())
                connected();
        }});
}

void BackblazeService::catalogBucket(const BackblazeAccount::Bucket &bucket)
{
    catalogStore(*this, std::make_shared<BackblazeBucket>(m_account, bucket));
}
