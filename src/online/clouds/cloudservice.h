#pragma once

#include "online/clouds/cloudqueue.h"
#include "online/clouds/cloudstore.h"

#include <map>

// An online service that stores files. Commands add their work to its queue; its window shows messages and
// questions. Use this on the main thread.
class CloudService {
public:
    virtual ~CloudService() = default;

    // Returns immediately without connecting. Null if the catalog doesn't belong to this service.
    virtual std::shared_ptr<CloudStore> storeOf(quint32 catalog) = 0;
    // Shows where people can connect. Calls `again` once they have, and never if they give up.
    virtual void askToConnect(const CloudOutcome &why, std::function<void()> again) = 0;
    virtual void tell(const QString &message) = 0;
    // Called when people are waiting for the work; shows its progress in the window.
    virtual void workBegins() = 0;

    CloudQueue &queue() { return m_queue; }

private:
    CloudQueue m_queue;
};

// Catalogs a store in the background. If there is already a catalog of it, asks people what to do.
void catalogStore(CloudService &service, const std::shared_ptr<CloudStore> &store);

// Updates a catalog of the store, and returns the same values as caDoUpdate(). Like all cataloging (see
// cataloging.h), this and catalogStore() are counted as running and post Notify::CatalogingDone. If the
// listing is incomplete, the update changes nothing.
Result updateStoreCatalog(CloudService &service, quint32 catalog, bool unattended);

// Downloads files, and folders with everything in them. Never overwrites existing files or leaves incomplete
// ones behind.
void downloadItems(CloudService &service, const ItemList &items, const QString &folder);

// Deletes without asking. An item is removed from its catalog after the service has confirmed that the file
// is gone. If an item is in `copies`, it is downloaded and compared first, and deleted only if one of those
// files on the disk is identical.
using CopiesOnDisk = std::map<std::pair<quint32, quint32>, QStringList>; // the key is the catalog and item ID
void deleteItemsInStore(CloudService &service, const ItemList &items, const CopiesOnDisk &copies = {});
