#pragma once

#include "importers/request/importrequest.h"

// Read other programs' catalogs in XML and in property lists. Each function is a ReadForeignFile.
ImportOutcome readIView(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readDeliciousLibrary(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readWhereIsIt(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readBrokenCross(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readAdc(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readToast(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
