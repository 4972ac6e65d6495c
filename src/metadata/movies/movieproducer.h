#pragma once

#include "metadata/client/helperprotocol.h"

// How Glintwick replies to requests about videos.

// Always returns 0. If the video cannot be read, the result has no media information, only what the sidecars
// contain.
int trThumbGetVideoThumbAndMetaData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
QByteArray movieProperties(const QString &path); // encoded MovieFacts; empty if there is no video track
QByteArray movieFrame(const QString &path, double seconds, quint32 longestSide); // JPEG
