#pragma once

#include "importers/request/importrequest.h"

// Catalogs of earlier versions of this program and of a related one.

// Reads a folder that mirrors a volume with empty files and folders.
ImportOutcome readCanister(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

ImportOutcome readPellimorCatalog(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

// Copies the catalog files of a whole database, including their folders.
ImportOutcome copyPellimorDatabase(const ImportRequest &request, ListedVolumes &, Progress &progress);
