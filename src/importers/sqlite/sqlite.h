#pragma once

#include "importers/request/importrequest.h"

// The libraries of other cataloguers that are SQLite databases.
ImportOutcome readDiskLibrary(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readWinCatalog(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
