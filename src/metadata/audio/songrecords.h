#pragma once

#include "metadata/client/helperprotocol.h"

// Everything that is kept of a song of `param.songFormat`, with its cover as the thumbnail. 0; Result::Failed
// when the file is not of that format.
int readSongRecords(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
