#pragma once

#include "importers/request/importrequest.h"

// Text files exported by other cataloging programs and image databases. Most have a line with titles, and
// tabs between the values.
ImportOutcome readCumulus(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readPortfolio(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readFileFinder(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readDiskCatalogMaker(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readSuperCat(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
