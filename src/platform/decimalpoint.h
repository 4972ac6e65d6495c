#pragma once

#include <clocale>

// Qt takes the locale of the desktop over for C functions, too. With a decimal comma there, libraries such as
// the XMP toolkit read and write wrong numbers: "49,24,5N" for a position. To be called after the application
// object is made; what people see is formatted by QLocale.
namespace platform {
inline void keepDecimalPoint()
{
    std::setlocale(LC_NUMERIC, "C");
}
}
