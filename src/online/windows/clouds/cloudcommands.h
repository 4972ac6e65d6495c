#pragma once

#include "catalog/items/clouditems.h"
#include "cataloging/request/cloudcatalogs.h"
#include "controls/commands/itemcommands.h"

class CloudService;

// The online services that keep catalogues, for commands on their items. Main thread.

CloudService *cloudServiceOf(quint32 catalog); // null: the catalogue is that of a volume
QHash<CloudService *, ItemList> itemsByService(const ItemList &items); // passes over what lies in no cloud
void downloadFromClouds(const ItemList &items, const QString &folder); // passes over all others

std::span<const ItemCommand> cloudCommands();

class ServicesOfClouds : public CloudCatalogs {
public:
    std::optional<int> updateCloudCatalog(quint32 catalog, bool unattended) override;
};
