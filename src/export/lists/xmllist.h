#pragma once

#include "export/lists/listsettings.h"
#include "export/lists/listsource.h"

// Lists as XML. Jobs, for any thread. The thumbnails of a list lie in a folder beside it. After Stop a list
// is closed properly, and ends there.

// `basePath` is without suffix. One document for each catalogue, all in one file; with thumbnails each has a
// file of its own, in a folder at `basePath`. They go behind an earlier export, but never into another file.
ListOutcome exportCatalogsToXML(const std::vector<quint32> &catalogs, const ListSettings &settings,
    const QString &basePath, Progress &progress);

// Replaces an earlier export, unless it is stopped, and never another file.
ListOutcome exportMembersToXML(
    const ListMembers &members, const ListSettings &settings, const QString &folder, Progress &progress);
