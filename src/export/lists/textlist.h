#pragma once

#include "export/lists/listsettings.h"
#include "export/lists/listsource.h"

// Lists as text: a row for each item, its values separated by tabs. Jobs, for any thread.

// The items in the order of their folders. Stop leaves no file.
ListOutcome exportManyCatalogs(const std::vector<quint32> &catalogs, const ListSettings &settings,
    const QString &path, Progress &progress);

enum class AfterStop { KeepPart, KeepNothing }; // a part never takes the place of an older file
ListOutcome exportMembersToText(const ListMembers &members, const ListSettings &settings, const QString &path,
    AfterStop afterStop, Progress &progress);
