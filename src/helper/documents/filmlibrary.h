#pragma once

#include "metadata/client/helperprotocol.h"

// The Info.fcpxml of a Final Cut Pro X library: its keywords, and as a text its version and the paths of the
// files that it uses.
cgSimpleResult filmLibraryRecords(const QString &path);
