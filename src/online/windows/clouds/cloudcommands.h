#pragma once

#include "catalog/items/clouditems.h"
#include "cataloging/request/cloudcatalogs.h"
#include "controls/commands/itemcommands.h"

class CloudService;

// Finds the online service for a catalog or item, for use by commands. Call these on the main thread.

CloudService *cloudServiceOf(quint32 catalog); // null if the catalog doesn't belong to an online service
QHash<CloudService *, ItemList> itemsByService(const ItemList &items); // skips items that aren't in the cloud
void downloadFromClouds(const ItemList &items, const QString &folder); // skips all other items

std::span<const ItemCommand> cloudCommands();

class ServicesOfClouds : public CloudCatalogs {
public:
    std::optional<int> updateCloudCatalog(quint32 catalog, bool unattended) override;
};
