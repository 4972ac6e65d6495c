#pragma once

#include "mediatools/analysis/picturewalk.h"
#include "vision/featureprint.h"

#include <QFlags>

// What an analysis can find out about a picture.
enum class PictureAspect { Faces = 1, Tags = 2, Text = 4, Print = 8 };
Q_DECLARE_FLAGS(PictureAspects, PictureAspect)
Q_DECLARE_OPERATORS_FOR_FLAGS(PictureAspects)

PictureAspects possibleAspects(); // whose models and languages are installed
PictureAspects knownAspects(const ItemDetails &details); // already stored in the catalog

// The results of an analysis. Missing values weren't asked for or couldn't be determined.
struct PictureFacts {
    std::optional<bool> hasFace;
    std::optional<QString> tags; // in the format of ItemDetail::AutomaticTags
    std::optional<QString> text;
    std::optional<FeaturePrint> print;

    bool isEmpty() const { return !hasFace && !tags && !text && !print; }
    // Empty results replace stored values only if `isNewLook` is true. An existing text excerpt may be all
    // that is known about a document, so it is replaced only if `isNewLook` is true and the item is a photo.
    int store(ItemEditor &item, bool isNewLook) const;
    PictureNews asNews(bool isHit, bool isNewLook = false) const; // for walkPictures()
};
PictureFacts imageEngineAnalyseOneImage(const QImage &picture, PictureAspects aspects); // any thread
PictureFacts tagsOfActiveEngine(const QImage &picture); // any thread; empty if no engine can run

// Returns how much two encoded pictures differ, see FeaturePrint.
inline constexpr float photosCannotBeCompared = 99;
float imageEngineComparePhotos(const QByteArray &one, const QByteArray &other);
