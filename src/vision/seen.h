#pragma once

#include "vision/engine/visionengine.h"

// How catalogs store what was recognized in a picture: as these bits of ItemDetail::MoreFlags, as text in
// ItemDetail::AutomaticTags, and as a FeaturePrint in ItemDetail::AnalysisCache.
namespace Seen {
enum Flag : quint64 {
    AFace = 1,
    LookedForFaces = 2,
    LookedForText = 4,
    LookedForTags = 8,
    All = AFace | LookedForFaces | LookedForText | LookedForTags,
};

QString tagLines(const QList<PictureLabel> &labels); // one tag per line, followed by a tab and its confidence
QList<PictureLabel> tagsIn(const QString &lines);
}
