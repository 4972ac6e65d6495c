#pragma once

#include "export/lists/listsettings.h"
#include "export/lists/listsource.h"

// Lists as XML, each in a new file. Jobs, for any thread. The thumbnails of a list lie in a folder beside it.
// After Stop a list is closed properly, and ends there.

// `basePath` is without suffix. Several catalogs, or one with thumbnails, come into a new folder there.
ListOutcome exportCatalogsToXML(const std::vector<quint32> &catalogs, const ListSettings &settings,
    const QString &basePath, Progress &progress);

ListOutcome exportMembersToXML(
    const ListMembers &members, const ListSettings &settings, const QString &folder, Progress &progress);
