#pragma once

#include "mediatools/analysis/picturewalk.h"

// What people look for when they look for photos that are similar to one.
struct SimilarPhotos {
    enum Kind { Content, Colors, Tags }; // places in the window's pop-up

    QImage reference;
    Kind kind = Content;
    double factor = 700; // how unlike the content may be
    bool mostUsedColors = false; // else the one that all together make
    bool exactColors = false;
    int tagMatches = 1; // so many tags in common; no more than the reference has

    // For findPictures(). None: the reference has no tags to compare.
    std::optional<PictureTask> task() const;
};
