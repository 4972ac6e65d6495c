#pragma once

#include "catalog/items/itemref.h"
#include "mediatools/analysis/picturefacts.h"
#include "mediatools/analysis/picturewalk.h"

// What to find out about photos, using the pictures stored in the catalogs.
struct AnalysisOrder {
    std::vector<PictureSource> sources;
    PictureAspects aspects;
    bool isNewLook = false; // also analyze what is already known
};

// Collects the given files, the contents of folders, and whole catalogs. Skips locked catalogs, because
// results can't be saved in them.
std::vector<PictureSource> picturesAmong(const ItemList &items);

// Analyzes photos in the background, one order after another, and pauses during searches. Canceling drops all
// waiting orders, but keeps the results so far. Shows a message if there was nothing to analyze. Call this on
// the main thread.
void analyzeImages(AnalysisOrder order);
bool isAnalyzingImages(); // can be called on any thread

// Returns the number of deleted prints.
int deleteFeaturePrints(quint32 catalog);
