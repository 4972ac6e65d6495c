#pragma once

#include "core/base/pool.h"

#include <QImage>
#include <opencv2/dnn.hpp>

// The path of a file that is installed with the models; null when it is missing.
QString modelPath(const char *name);

// A model, for pictures of about one size: another size costs each of its networks some time.
class Network {
public:
    // `layer` is the end of the name of the layer at which it stops; by default it runs to its ends.
    explicit Network(const char *model, const char *layer = "");

    bool isInstalled() const { return !modelPath(m_model).isNull(); }

    // What the picture gives, as channels of rows of cells. Throws a cv::Exception when the model can't be
    // run.
    std::vector<cv::Mat> run(const cv::Mat &picture);
    void freeMemory() { m_pool.clear(); }

private:
    struct Loaded {
        cv::dnn::Net net;
        std::vector<cv::String> ends;
    };
    std::unique_ptr<Loaded> load() const;

    const char *const m_model;
    const std::string m_layer;
    Pool<Loaded> m_pool;
};

// Red, green and blue as numbers from 0 to 255; white is behind what is transparent.
cv::Mat colorsOf(const QImage &picture, QSize size);
// With this longer side, and both a multiple of the models' coarsest step.
QSize sizeForModels(const QImage &picture, int longerSide);
