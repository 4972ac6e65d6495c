#pragma once

#include "importers/request/importrequest.h"

// CSV files with one file per line, including its path.
ImportOutcome readYoyotta(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readPreRollPost(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readStorageDna(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readMediaCatalog(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
