#pragma once

#include "cataloging/discs/audiocd.h"
#include "cataloging/walk/scan.h"

// The long part of cataloging an audio CD. Runs on its own thread: reads the disc, asks the online services,
// and asks people if the disc is already cataloged. If people cancel while previews are made, everything
// found so far is kept.
ScanResult scanAudioDisc(const catSettingsBlock &request, Progress &progress);

std::optional<quint32> catalogOfDisc(const caAudioCD &disc); // or of another pressing of it

// If the disc is already cataloged, the request decides whether to make a second catalog, or people are
// asked. Main thread.
bool mayCatalogDisc(const caAudioCD &disc, const catSettingsBlock &request);
