#pragma once

#include "vision/featureprint.h"

// Descriptions of pictures for comparing them. They never change, so threads can share them.

// Compares light and dark areas. Used if the model for KVImageComparisonVision isn't installed.
class KVImageComparison {
public:
    static KVImageComparison comparisonForImage(const QImage &picture);

    // True if fewer than `factor` of the 4096 points differ.
    bool sameImage(const KVImageComparison &other, double factor) const;

private:
    static constexpr int side = 64;
    std::array<quint8, side * side> m_rawData;
};

// Compares what pictures show, so it also recognizes cropped, mirrored and brightened copies.
class KVImageComparisonVision {
public:
    explicit KVImageComparisonVision(const FeaturePrint &observationResult)
        : m_observationResult(observationResult)
    {
    }

    // True if the distance is below factor / 2000. `similarityPercent` gets the similarity.
    bool sameImage(
        const KVImageComparisonVision &other, double factor, float *similarityPercent = nullptr) const;

private:
    FeaturePrint m_observationResult;
};
