#pragma once

#include "online/clouds/cloudqueue.h"
#include "online/clouds/cloudstore.h"

#include <map>

// An online service as the commands see it: what they want of it happens in its queue, and its window asks
// and tells people. Main thread.
class CloudService {
public:
    virtual ~CloudService() = default;

    // Answers in words of its own, and never connects. Null: the catalogue is none of this service.
    virtual std::shared_ptr<CloudStore> storeOf(quint32 catalog) = 0;
    // Where people connect; then comes `again`. It is forgotten when they give up.
    virtual void askToConnect(const CloudOutcome &why, std::function<void()> again) = 0;
    virtual void tell(const QString &message) = 0;
    virtual void workBegins() = 0; // for people who wait in front of it: the window shows how far it is

    CloudQueue &queue() { return m_queue; }

private:
    CloudQueue m_queue;
};

// Makes a catalogue of a store in the background. Where there is one, people are asked what to do.
void catalogStore(CloudService &service, const std::shared_ptr<CloudStore> &store);

// Updates one of its catalogues, and answers as caDoUpdate() does. Both end as every run (cataloging.h): they
// are counted, and post Notify::CatalogingDone. An update that did not list everything changes nothing.
Result updateStoreCatalog(CloudService &service, quint32 catalog, bool unattended);

// Files, and folders with all they hold. They get names that are free; nothing half stays.
void downloadItems(CloudService &service, const ItemList &items, const QString &folder);

// Without a question. An item leaves its catalog when the service has confirmed that it is gone. One that
// is listed in `copies` goes only when one of those files on disk has the same bytes; it is downloaded for
// that.
using CopiesOnDisk = std::map<std::pair<quint32, quint32>, QStringList>; // by catalog and item
void deleteItemsInStore(CloudService &service, const ItemList &items, const CopiesOnDisk &copies = {});
