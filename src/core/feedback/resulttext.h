#pragma once

#include "core/base/results.h"

#include <QString>

// Why something failed, as a sentence for people. Of the names that share -5 and -7, those of saving a
// catalogue are meant: the others reach people only through callers that have their own words for them.
QString resultText(Result result);

quint32 ioGetErrorStringID(qint32 code); // the index of the general reason in text table 1006
