#pragma once

// The library's headers use what the language has left behind.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
#include <exiv2/exiv2.hpp>
#pragma GCC diagnostic pop

void prepareExivLibrary(); // before anything else of it, on any thread
