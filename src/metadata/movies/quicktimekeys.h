#pragma once

#include "metadata/movies/movieitems.h"
#include "metadata/movies/movierecords.h"

// What the items of a film say; a later one replaces what an earlier one said.
void readQuickTimeItems(const QList<MovieItem> &items, const QString &path, MovieRecords &records);
void readBlackmagicRawItems(const QList<MovieItem> &items, MovieRecords &records);
