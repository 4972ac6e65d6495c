#pragma once

#include "metadata/readers/mediareader.h"

// The readers of all families. Any thread may call this.
const std::vector<MediaReader> &allReaders();
// All readers that match the name or type of a file or folder, whether or not they are switched on.
std::vector<const MediaReader *> readersOfFile(
    const QString &name, const ItemRecord &record, const ReaderSettings &wanted);

bool isSwitchedOn(ReaderStep step, const ReaderSettings &wanted);
bool makesThumbnailsAnew(ReaderStep step, const ReaderSettings &wanted);
