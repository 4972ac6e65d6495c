#pragma once

#include "catalog/hooks/metadatatool.h"

// Whether a file still has the cataloged photo or film. People may have edited it in another program. Any
// thread.
bool isSamePhoto(const PhotoFacts &now, const PhotoFacts &cataloged);
