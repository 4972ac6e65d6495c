#pragma once

#include "core/base/pool.h"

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
    void freeMemory() { m_readers.clear(); }

private:
    Pool<tesseract::TessBaseAPI> m_readers;
};
