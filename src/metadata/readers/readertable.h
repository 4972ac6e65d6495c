#pragma once

#include "metadata/readers/mediareader.h"

// The rows of all families together. Any thread may ask.
const std::vector<MediaReader> &allReaders();
// Those that know a file or folder by its name or type, whether or not they are switched on.
std::vector<const MediaReader *> readersOfFile(
    const QString &name, const ItemRecord &record, const ReaderSettings &wanted);

bool isSwitchedOn(ReaderStep step, const ReaderSettings &wanted);
bool makesThumbnailsAnew(ReaderStep step, const ReaderSettings &wanted);
