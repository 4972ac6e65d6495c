/*
 * Recognizes things in pictures and describes pictures as vectors that can be compared. Both ways
 * scale the picture with colorsOf() and pass it through normalized() to a network of the same
 * model file. labels() reads the model's complete outputs, while features() condenses those of an
 * inner layer. Line n of the names file belongs to channel n, so its order must match the model.
 */
#include "vision/engine/contents.h"

#include <QFile>
#include <cmath>
#include <opencv2/imgproc.hpp>

// Converts the colors to those used for training the model.
static cv::Mat normalized(const cv::Mat &colors)
{
    cv::Mat result;
    cv::cvtColor(colors, result, cv::COLOR_RGB2BGR);
    // The conversion has to come first, as these numbers are in the order blue, green, red. A blue
    // of 255 becomes (255 - 103.53) / 57.375, about 2.64.
    cv::subtract(result, cv::Scalar(103.53, 116.28, 123.675), result);
    cv::divide(result, cv::Scalar(57.375, 57.12, 58.395), result);
    return result;
}

static QStringList linesOf(const QString &path)
{
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return {};
    return QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts);
}

QList<PictureLabel> Contents::labels(const QImage &picture)
{
    static const QStringList names = linesOf(modelPath(namesFile));
    const std::vector<cv::Mat> outputs =
        m_things.run(normalized(colorsOf(picture, sizeForModels(picture, 416))));
    QList<PictureLabel> labels;
    for (int kind = 0; kind < names.size(); ++kind) {
        float highest = -INFINITY;
        for (const cv::Mat &output : outputs) {
            const float *cells = output.ptr<float>(0, kind);
            highest = qMax(highest, *std::max_element(cells, cells + output.size[2] * output.size[3]));
        }
        // Maps the best cell to a number from 0 to 1; a highest value of 0 gives exactly 0.5 and
        // just passes.
        const float confidence = 1 / (1 + std::exp(-highest));
        if (confidence >= 0.5f)
            labels << PictureLabel{names[kind], confidence};
    }
    std::stable_sort(labels.begin(), labels.end(),
        [](const PictureLabel &a, const PictureLabel &b) { return a.confidence > b.confidence; });
    return labels;
}

QList<float> Contents::features(const QImage &picture)
{
    // Shrink the picture to less than the model needs, so that a large picture isn't sharper than its small
    // copy.
    cv::Mat squeezed;
    cv::resize(normalized(colorsOf(picture, {96, 96})), squeezed, {128, 128});
    const std::vector<cv::Mat> outputs = m_features.run(squeezed);
    const cv::Mat &seen = outputs.at(0);
    const int cells = seen.size[2] * seen.size[3];
    QList<float> features(seen.size[1]);
    for (int channel = 0; channel < features.size(); ++channel) {
        const float *values = seen.ptr<float>(0, channel);
        const auto addPositive = [](float sum, float value) { return sum + qMax(0.f, value); };
        // Negative cells add nothing but still count in the average: -1, 3, 0 and 1 have the sum
        // 4, the average 1 and the result 1.
        features[channel] = std::sqrt(std::accumulate(values, values + cells, 0.f, addPositive) / cells);
    }
    const float length =
        std::sqrt(std::inner_product(features.begin(), features.end(), features.begin(), 0.f));
    // The lower limit keeps a vector of zeros as it is, instead of dividing 0 by 0.
    for (float &feature : features)
        feature /= qMax(length, 1e-9f);
    return features;
}
