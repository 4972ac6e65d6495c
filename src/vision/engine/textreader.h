#pragma once

#include "core/base/pool.h"

#include <QImage>
#include <QStringList>

namespace tesseract {
class TessBaseAPI;
}

// Tesseract. It reads English only.
class TextReader {
public:
    TextReader();

    bool isInstalled(); // including its language file
    QStringList read(const QImage &picture, float least);
    void freeMemory() { m_readers.clear(); }

private:
    Pool<tesseract::TessBaseAPI> m_readers;
};
