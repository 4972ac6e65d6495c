#pragma once

#include <QImage>
#include <QList>
#include <QRect>
#include <QStringList>
#include <optional>

// A thing that a picture shows, and how certain that is, from 0 to 1.
struct PictureLabel {
    QString name;
    float confidence = 0;
};

// What can be told of a picture by looking at it. Every call works on the calling thread alone, and any
// number of threads may call at once. They answer nothing when their model is missing or could not be run,
// which is not the same as an empty list.
class VisionEngine {
public:
    enum Skill { Faces, Labels, Text, Features };

    virtual bool can(Skill skill) = 0; // its model or language is installed

    virtual std::optional<QList<QRect>> faces(const QImage &picture) = 0; // in its pixels, the clearest first
    virtual std::optional<QList<PictureLabel>> labels(
        const QImage &picture) = 0; // from 0.5, the surest first
    // By lines, as people read them. `least` is how certain a line must be.
    virtual std::optional<QStringList> text(const QImage &picture, float least = 0.5f) = 0;
    virtual std::optional<QList<float>> features(const QImage &picture) = 0; // for a FeaturePrint

    // Each thread that looks needs some 100 MB for the models. This gives back what is idle; the next look
    // loads them again.
    virtual void freeMemory() = 0;

protected:
    ~VisionEngine() = default;
};

// Of the library that holds the models' programs. Programs ask vision() for it, which loads that library.
extern "C" Q_DECL_EXPORT VisionEngine *tavrolindVision();
