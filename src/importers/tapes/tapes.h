#pragma once

#include "importers/request/importrequest.h"

// Read the indexes of data tapes. Each file describes one tape.
ImportOutcome readLtfs(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readProMax(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readCacheA(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readBru(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

ListEdition ltfsEdition(const QString &path); // the number is the index's generation
// If the tape's catalog was made from a newer index, asks people. The older one lacks the files that were
// written later, and what people wrote about them. Main thread.
bool mayReplaceNewerCatalog(const ListEdition &index, const QString &fileName);
