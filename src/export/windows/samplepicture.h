#pragma once

#include <QImage>

// A landscape on which a watermark can be tried: light and dark, plain and rough.
QImage samplePicture();
