#pragma once

#include <clocale>

// Qt applies the desktop's locale to C functions, too. If that has a decimal comma, libraries such as the XMP
// toolkit read and write wrong numbers, for example "49,24,5N" for a position. Call this after creating the
// application object. Numbers for people are formatted by QLocale.
namespace platform {
inline void keepDecimalPoint()
{
    std::setlocale(LC_NUMERIC, "C");
}
}
