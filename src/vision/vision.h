#pragma once

#include "vision/engine/visionengine.h"

// What looks at pictures, loaded when first asked for: no program links OpenCV or Tesseract, which would make
// every start longer. Without the library it can do nothing, and answers so.
VisionEngine &vision();
