#pragma once

#include "metadata/movies/movie.h"
#include "metadata/movies/movierecords.h"

// The ways of reading a film (MovieFormat::Way), each with the sidecars that such a film may have.

// What the QuickTime way takes: a film of another format is read as a container, whatever its name.
bool hasQuickTimeFormat(const Movie &movie);
void takeSizeOfTrackHeader(Movie &movie);
void miReadAVFoundationMetadata(const Movie &movie, MovieRecords &records);

// Without a film there are still its sidecars.
void getContainerMetadata(const Movie *movie, const QString &path, MovieRecords &records);

// Clips of cinema cameras. Only their makers' closed kits decode them, so the preview that exiftool finds in
// some is their only picture.
void miSimpleReadREDVideoFileInfo(const QString &path, MovieRecords &records);
void miSimpleReadBRAWVideoFileInfo(const QString &path, MovieRecords &records);
QByteArray miReadEXIFToolVideoFiles(const QString &path, MovieRecords &records); // the preview
