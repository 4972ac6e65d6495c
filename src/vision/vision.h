#pragma once

#include "vision/engine/visionengine.h"

// What looks at pictures, loaded when first asked for: no program links OpenCV or Tesseract, which would make
// every start longer. Without the library it can do nothing, and answers so.
VisionEngine &vision();

// At the end of work on many pictures: does nothing when no one has loaded it, also no tagging plug-in.
void freeVisionMemory();
