#pragma once

#include "core/text/textid.h"

// The words for one thing, and those for several, which hold their number.
struct CountedText {
    TextID one, several;

    QString operator()(qsizetype count) const { return count == 1 ? one() : several(count); }
};
