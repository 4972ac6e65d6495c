#pragma once

#include "core/text/textid.h"

// A text for one thing, and a text for several, with a placeholder for their number.
struct CountedText {
    TextID one, several;

    QString operator()(qsizetype count) const { return count == 1 ? one() : several(count); }
};
