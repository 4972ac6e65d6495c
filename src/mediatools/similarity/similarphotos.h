#pragma once

#include "mediatools/analysis/picturewalk.h"

// The options for finding photos similar to a reference photo.
struct SimilarPhotos {
    enum Kind { Content, Colors, Tags }; // indexes in the window's menu

    QImage reference;
    Kind kind = Content;
    double factor = 700; // the largest difference in content
    bool mostUsedColors = false; // otherwise, only the average color is compared
    bool exactColors = false;
    int tagMatches = 1; // how many tags must match, at most as many as the reference has

    // Returns the task for findPictures(), or nothing if the reference has no tags to compare.
    std::optional<PictureTask> task() const;
};
