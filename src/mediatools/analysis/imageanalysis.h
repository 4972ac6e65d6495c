#pragma once

#include "catalog/items/itemref.h"
#include "mediatools/analysis/picturefacts.h"
#include "mediatools/analysis/picturewalk.h"

// What people want to know of photos, by the pictures that the catalogues keep of them.
struct AnalysisOrder {
    std::vector<PictureSource> sources;
    PictureAspects aspects;
    bool isNewLook = false; // also at what is known already
};

// Files, what lies in folders, and whole catalogues. Locked ones are left out: they could keep nothing.
std::vector<PictureSource> picturesAmong(const ItemList &items);

// Beside people's other work, one order after the other, and not while a search runs. Cancel drops them all;
// what was seen by then stays. People hear when there was nothing to find out. Main thread.
void analyzeImages(AnalysisOrder order);
bool isAnalyzingImages(); // any thread

// Answers how many there were.
int deleteFeaturePrints(quint32 catalog);
