#pragma once

#include "vision/engine/pool.h"

#include <QImage>
#include <QStringList>

namespace tesseract {
class TessBaseAPI;
}

// Tesseract, reading English.
class TextReader {
public:
    TextReader();

    bool isInstalled(); // with its language
    QStringList read(const QImage &picture, float least);

private:
    Pool<tesseract::TessBaseAPI> m_readers;
};
