#pragma once

#include "metadata/client/helperprotocol.h"

// Reads everything that a catalog stores about a song of the format `param.songFormat`, with its cover as the
// thumbnail. Returns 0, or Result::Failed if the file has another format.
int readSongRecords(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
