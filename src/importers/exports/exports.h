#pragma once

#include "importers/request/importrequest.h"

// The text files that other cataloguers and image databases export, most with a line of titles and tabs
// between the values.
ImportOutcome readCumulus(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readPortfolio(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readFileFinder(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readDiskCatalogMaker(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readSuperCat(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
