#pragma once

#include "importers/request/importrequest.h"

// Libraries of other cataloging programs that are SQLite databases.
ImportOutcome readDiskLibrary(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readWinCatalog(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
