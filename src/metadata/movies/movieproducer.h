#pragma once

#include "metadata/client/helperprotocol.h"

// What Glintwick answers about films.

// Always 0: of a film that cannot be read there is no media information, but what its sidecars say.
int trThumbGetVideoThumbAndMetaData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
QByteArray movieProperties(const QString &path); // MovieFacts; none without a video track
QByteArray movieFrame(const QString &path, double seconds, quint32 longestSide); // JPEG
