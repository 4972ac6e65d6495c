#pragma once

#include "core/base/results.h"
#include "core/text/textid.h"

struct ItemChange;

QString typedTextIn(const ItemChange &change); // everything that people typed, such as captions and keywords
// Tells people that something they typed couldn't be saved. The message shows the text and offers to copy it,
// because they can't see it anywhere else. If the text is empty, it's the usual message for a failure.
void tellUnsavedText(TextID operation, Result result, const QString &name, const QString &text);
