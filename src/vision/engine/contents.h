#pragma once

#include "vision/engine/network.h"
#include "vision/engine/visionengine.h"

// NanoDet, which recognizes 80 kinds of things. The output of one of its inner layers is used to compare
// pictures.
class Contents {
public:
    bool isInstalled() const { return m_things.isInstalled() && !modelPath(namesFile).isNull(); }
    QList<PictureLabel> labels(const QImage &picture);
    QList<float> features(const QImage &picture); // a vector of length 1
    void freeMemory()
    {
        m_things.freeMemory();
        m_features.freeMemory();
    }

private:
    static constexpr const char *namesFile = "contents.txt";

    Network m_things{"contents.onnx"};
    Network m_features{"contents.onnx", "/onnx_tf_prefix_LeakyRelu_44"};
};
