#pragma once

#include "metadata/movies/movie.h"
#include "metadata/movies/movierecords.h"

// The ways of reading a video (MovieFormat::Way), each with the sidecars that such a video may have.

// Whether the content is really in QuickTime format. All other videos are read as containers, whatever their
// names.
bool hasQuickTimeFormat(const Movie &movie);
void takeSizeOfTrackHeader(Movie &movie);
void miReadAVFoundationMetadata(const Movie &movie, MovieRecords &records);

// `movie` may be null: then only the sidecars are read.
void getContainerMetadata(const Movie *movie, const QString &path, MovieRecords &records);

// Clips from cinema cameras. Only closed kits from the makers can decode them, so the preview that exiftool
// finds in some clips is the only picture.
void miSimpleReadREDVideoFileInfo(const QString &path, MovieRecords &records);
void miSimpleReadBRAWVideoFileInfo(const QString &path, MovieRecords &records);
QByteArray miReadEXIFToolVideoFiles(const QString &path, MovieRecords &records); // returns the preview
