#pragma once

#include "metadata/movies/movieitems.h"
#include "metadata/movies/movierecords.h"

// Copy a video's metadata items into the records. Later items replace earlier ones.
void readQuickTimeItems(const QList<MovieItem> &items, MovieRecords &records); // except for XMP
void readXmpItems(const QList<MovieItem> &items, const QString &path, MovieRecords &records);
void readBlackmagicRawItems(const QList<MovieItem> &items, MovieRecords &records);
