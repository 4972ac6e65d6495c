#pragma once

#include "metadata/client/helperprotocol.h"

// Reads the Info.fcpxml of a Final Cut Pro X library: its keywords and, as text, its version and the paths of
// the files that it uses.
cgSimpleResult filmLibraryRecords(const QString &path);
