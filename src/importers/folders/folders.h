#pragma once

#include "importers/request/importrequest.h"

// What earlier generations of this program, and one of its neighbours, keep of their catalogues.

// A folder that has the folders and files of one volume as empty ones.
ImportOutcome readCanister(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

ImportOutcome readPellimorCatalog(const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

// Copies the catalogue files of a whole database, in their folders.
ImportOutcome copyPellimorDatabase(const ImportRequest &request, ListedVolumes &, Progress &progress);
