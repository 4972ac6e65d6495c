#pragma once

#include "core/base/results.h"

#include <QString>

// Why something failed, as a sentence for people. Numbers that several results share, such as -5 and -7,
// are just "An unexpected error occurred." Functions that return them have callers with their own texts.
QString resultText(Result result);
// The same for a file or folder. Names that aren't UTF-8 are shown with U+FFFD and can't be opened, although
// nothing is missing.
QString resultText(Result result, const QString &path);
// For a log line with the number of an error: adds ": " and what the number means, if there are words for it.
QString withReason(const QString &line, Result result);

// Whether people can put it right and try again, for instance by freeing space on the disk. Undo keeps what
// has failed for such a reason.
bool mayWorkLater(Result result);

quint32 ioGetErrorStringID(qint32 code); // the index in text table 1006
