#pragma once

#include "online/clouds/cloudservice.h"

// For services that support renaming. The catalog shows the new name after the service has confirmed it.
void renameItemInStore(CloudService &service, const VextalItem &item, const QString &name);

// Creates a link that opens the file for anyone who has it, for a few hours.
void makeLinkInStore(
    CloudService &service, const VextalItem &file, std::function<void(const QString &link)> done);
