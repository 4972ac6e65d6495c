#pragma once

#include "importers/importformat.h"

// Reads one file as one format, saves what it holds, and tells people of trouble. Main thread, behind the
// panel.
//
// Answers false when the file is of another format; `message` is then what to tell people who chose this one.
bool importFileAs(const ImportFormat &format, const ImportRequest &request, QString *message);
