#pragma once

#include "vision/engine/visionengine.h"

// Returns the engine for recognizing pictures, and loads its library when first called. Programs don't link
// OpenCV or Tesseract directly, because that would slow down every start. If the library is missing, the
// engine can't do anything and says so.
VisionEngine &vision();

// Call this after working on many pictures. Does nothing if neither vision() nor a tagging plug-in has loaded
// the library.
void freeVisionMemory();
