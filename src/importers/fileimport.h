#pragma once

#include "importers/importformat.h"

// Imports one file in one format, saves the new catalogs and shows any errors. Main thread only; a progress
// panel is shown.
//
// Returns false if the file has another format. `message` is then the text for people who chose this format.
bool importFileAs(const ImportFormat &format, const ImportRequest &request, QString *message);
