#pragma once

#include "metadata/images/imagedecoder.h"

class QIODevice;

// What the heads of these formats tell, without decoding: depth, colours and resolution. What they do not
// tell is left at 0.
ImageFacts jpegFacts(QIODevice &file);
ImageFacts pngFacts(QIODevice &file);
ImageFacts bmpFacts(QIODevice &file);
