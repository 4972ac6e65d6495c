#pragma once

#include "vision/engine/network.h"

// BlazeFace. It searches each picture twice, for large faces and for small ones.
class FaceFinder {
public:
    bool isInstalled() const { return m_near.isInstalled(); }
    QList<QRect> find(const QImage &picture);
    void freeMemory()
    {
        m_near.freeMemory();
        m_far.freeMemory();
    }

private:
    Network m_near{"faces.onnx"};
    Network m_far{"faces.onnx"};
};
