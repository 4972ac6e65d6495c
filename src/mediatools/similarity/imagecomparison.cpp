/*
 * Decides whether two pictures look the same, in two independent ways. One shrinks each picture to
 * a small gray square and counts the points that differ clearly; the other measures the distance
 * between two feature prints. Both take a factor, and a larger one accepts more.
 */
#include "mediatools/similarity/imagecomparison.h"

KVImageComparison KVImageComparison::comparisonForImage(const QImage &picture)
{
    KVImageComparison made;
    const QImage small = picture.scaled(side, side, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                             .convertToFormat(QImage::Format_Grayscale8);
    // A null picture has no lines to copy, so it stays all black.
    made.m_rawData.fill(0);
    for (int y = 0; y < small.height(); ++y)
        std::copy_n(small.constScanLine(y), side, made.m_rawData.begin() + y * side);
    return made;
}

bool KVImageComparison::sameImage(const KVImageComparison &other, double factor) const
{
    constexpr int unnoticed = 20; // out of 255
    int different = 0;
    for (size_t place = 0; place < m_rawData.size(); ++place)
        different += std::abs(m_rawData[place] - other.m_rawData[place]) > unnoticed;
    return factor > different;
}

bool KVImageComparisonVision::sameImage(
    const KVImageComparisonVision &other, double factor, float *similarityPercent) const
{
    constexpr double factorOfWholeDistance = 2000;
    const double distance = m_observationResult.distanceTo(other.m_observationResult);
    if (similarityPercent)
        *similarityPercent = float(qMax(0.0, 100 - distance * 100));
    // A factor of 700 accepts distances below 0.35.
    return factor / factorOfWholeDistance > distance;
}
