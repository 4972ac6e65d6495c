#pragma once

#include "export/lists/listsettings.h"
#include "export/lists/listsource.h"

// Lists as XML, each in a new file, with thumbnails in a folder next to it. If people press Stop, the file
// ends early but is still valid XML. These functions can run on any thread.

// `basePath` has no suffix. Several catalogs, or one with thumbnails, go into a new folder of that name.
ListOutcome exportCatalogsToXML(const std::vector<quint32> &catalogs, const ListSettings &settings,
    const QString &basePath, Progress &progress);

ListOutcome exportMembersToXML(
    const ListMembers &members, const ListSettings &settings, const QString &folder, Progress &progress);
