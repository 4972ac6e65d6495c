#pragma once

#include "vision/engine/visionengine.h"

// How a catalog keeps what was seen in a picture: these bits of ItemDetail::MoreFlags, the text of
// ItemDetail::AutomaticTags, and a FeaturePrint as ItemDetail::AnalysisCache.
namespace Seen {
enum Flag : quint64 {
    AFace = 1,
    LookedForFaces = 2,
    LookedForText = 4,
    LookedForTags = 8,
    All = AFace | LookedForFaces | LookedForText | LookedForTags,
};

QString tagLines(const QList<PictureLabel> &labels); // a tag, a tab and how certain it is
QList<PictureLabel> tagsIn(const QString &lines);
}
