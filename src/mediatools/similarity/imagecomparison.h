#pragma once

#include "vision/featureprint.h"

// What a picture looks like, to be compared with others. It never changes, so any number of threads may share
// one.

// By light and dark places: for a computer that lacks the model for the other one.
class KVImageComparison {
public:
    static KVImageComparison comparisonForImage(const QImage &picture);

    // Whether fewer than `factor` of the 4096 places differ.
    bool sameImage(const KVImageComparison &other, double factor) const;

private:
    static constexpr int side = 64;
    std::array<quint8, side * side> m_rawData;
};

// By what it shows, also when it was cropped, mirrored or made brighter.
class KVImageComparisonVision {
public:
    explicit KVImageComparisonVision(const FeaturePrint &observationResult)
        : m_observationResult(observationResult)
    {
    }

    // Whether their distance is below factor / 2000. The percentage is that of the likeness.
    bool sameImage(
        const KVImageComparisonVision &other, double factor, float *similarityPercent = nullptr) const;

private:
    FeaturePrint m_observationResult;
};
