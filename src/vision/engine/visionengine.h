#pragma once

#include <QImage>
#include <QList>
#include <QRect>
#include <QStringList>
#include <optional>

// A thing that was recognized in a picture, with a confidence from 0 to 1.
struct PictureLabel {
    QString name;
    float confidence = 0;
};

// Recognizes what a picture shows. Any number of threads can call this at once, and each call uses only its
// own thread. If a model is missing or can't be run, the result is nothing, which isn't the same as an empty
// list.
class VisionEngine {
public:
    enum Skill { Faces, Labels, Text, Features };

    virtual bool can(Skill skill) = 0; // whether its model or language is installed

    // In pixels of the picture, the clearest face first.
    virtual std::optional<QList<QRect>> faces(const QImage &picture) = 0;
    virtual std::optional<QList<PictureLabel>> labels(
        const QImage &picture) = 0; // with a confidence of 0.5 or more, the highest first
    // Returns lines in reading order. `least` is the minimum confidence of a line.
    virtual std::optional<QStringList> text(const QImage &picture, float least = 0.5f) = 0;
    virtual std::optional<QList<float>> features(const QImage &picture) = 0; // for a FeaturePrint

    // Each thread that uses this needs about 100 MB for the models. This frees those that aren't in use. They
    // are loaded again when needed.
    virtual void freeMemory() = 0;

protected:
    ~VisionEngine() = default;
};

// Exported by the library that runs the models. Programs call vision() instead, which loads this library.
extern "C" Q_DECL_EXPORT VisionEngine *tavrolindVision();
