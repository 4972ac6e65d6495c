#pragma once

#include "export/lists/listsettings.h"
#include "export/lists/listsource.h"

// Lists as text: one row per item, with values separated by tabs. These functions can run on any thread.

// Lists the items folder by folder. If people press Stop, no file is written.
ListOutcome exportManyCatalogs(const std::vector<quint32> &catalogs, const ListSettings &settings,
    const QString &path, Progress &progress);

enum class AfterStop { KeepPart, KeepNothing }; // KeepPart never replaces an existing file
ListOutcome exportMembersToText(const ListMembers &members, const ListSettings &settings, const QString &path,
    AfterStop afterStop, Progress &progress);
