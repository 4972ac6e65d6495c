#pragma once

#include "metadata/client/helperprotocol.h"

// What the two property lists in the bundle of an EyeTV recording say of the programme and of the film.
cgSimpleResult recordingRecords(const QString &bundle);
