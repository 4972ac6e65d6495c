#pragma once

#include "cataloging/discs/audiocd.h"
#include "cataloging/walk/scan.h"

// The long part of a run on an audio CD, for a thread of its own: reads it, asks the services and, when there
// is a catalogue of the disc already, people. What was found until people cancelled the previews is kept.
ScanResult scanAudioDisc(const catSettingsBlock &request, Progress &progress);

std::optional<quint32> catalogOfDisc(const caAudioCD &disc); // or of another pressing

// When there is a catalogue of the disc already, the request says whether there may be a second one, or
// people do. Main thread.
bool mayCatalogDisc(const caAudioCD &disc, const catSettingsBlock &request);
