#pragma once

#include "metadata/images/imagedecoder.h"

class QIODevice;

// Read color depth, color model and resolution from a file's header, without decoding the picture. Unknown
// values stay 0.
ImageFacts jpegFacts(QIODevice &file);
ImageFacts pngFacts(QIODevice &file);
ImageFacts bmpFacts(QIODevice &file);
