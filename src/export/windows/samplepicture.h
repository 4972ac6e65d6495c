#pragma once

#include <QImage>

// A landscape for previewing watermarks, with light, dark, smooth and detailed areas.
QImage samplePicture();
