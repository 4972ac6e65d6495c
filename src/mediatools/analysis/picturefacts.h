#pragma once

#include "mediatools/analysis/picturewalk.h"
#include "vision/featureprint.h"

#include <QFlags>

// What can be told of a picture by looking at it.
enum class PictureAspect { Faces = 1, Tags = 2, Text = 4, Print = 8 };
Q_DECLARE_FLAGS(PictureAspects, PictureAspect)
Q_DECLARE_OPERATORS_FOR_FLAGS(PictureAspects)

PictureAspects possibleAspects(); // whose models and languages are installed
PictureAspects knownAspects(const ItemDetails &details); // that the catalogue has already

// What a look at a picture has told. None: it was not asked for, or could not be told.
struct PictureFacts {
    std::optional<bool> hasFace;
    std::optional<QString> tags; // as ItemDetail::AutomaticTags
    std::optional<QString> text;
    std::optional<FeaturePrint> print;

    bool isEmpty() const { return !hasFace && !tags && !text && !print; }
    // Where nothing was found, only a new look clears what stands. A text excerpt that stands may be all that
    // is known of a document: it is replaced by a new look at a photo alone.
    int store(ItemEditor &item, bool isNewLook) const;
    PictureNews asNews(bool isHit, bool isNewLook = false) const; // for a walk
};
PictureFacts imageEngineAnalyseOneImage(const QImage &picture, PictureAspects aspects); // any thread
PictureFacts tagsOfActiveEngine(const QImage &picture); // any thread; empty when none can run

// How unlike two encoded pictures are: see FeaturePrint.
inline constexpr float photosCannotBeCompared = 99;
float imageEngineComparePhotos(const QByteArray &one, const QByteArray &other);
