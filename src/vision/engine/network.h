#pragma once

#include "core/base/pool.h"

#include <QImage>
#include <opencv2/dnn.hpp>

// The path of a file that is installed with the models; null if it's missing.
QString modelPath(const char *name);

// A model. Use it for pictures of about the same size, because a new size takes extra time.
class Network {
public:
    // `layer` is the end of the name of the layer at which to stop. By default, the model runs completely.
    explicit Network(const char *model, const char *layer = "");

    bool isInstalled() const { return !modelPath(m_model).isNull(); }

    // Returns the model's outputs for a picture, as channels of rows of cells. Throws a cv::Exception if the
    // model can't be run.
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

// Returns red, green and blue as numbers from 0 to 255. Transparent areas become white.
cv::Mat colorsOf(const QImage &picture, QSize size);
// Returns a size whose longer side is about `longerSide`. Both sides are multiples of what the models need.
QSize sizeForModels(const QImage &picture, int longerSide);
