#pragma once

#include "online/clouds/cloudservice.h"

// For services that can do it. The entry gets the name when the service has confirmed it.
void renameItemInStore(CloudService &service, const VextalItem &item, const QString &name);

// A link that opens the file for everybody who has it, for some hours.
void makeLinkInStore(
    CloudService &service, const VextalItem &file, std::function<void(const QString &link)> done);
