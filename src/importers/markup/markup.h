#pragma once

#include "importers/request/importrequest.h"

// Foreign catalogues in XML and property lists. Each of these is a ReadForeignFile.
ImportOutcome readIView(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readDeliciousLibrary(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readWhereIsIt(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readBrokenCross(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readAdc(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
ImportOutcome readToast(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);
