#pragma once

#include "importers/request/importrequest.h"

// Read the indexes of data tapes. Each file describes one tape.
ImportOutcome readLtfs(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readProMax(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readCacheA(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readBru(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
