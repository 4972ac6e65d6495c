#pragma once

#include <QString>

// Layout tokens such as "##12" or "!#5..." become the texts they stand for.
QString translateAString(const QString &text, quint32 table);
QString translateADialogString(const QString &text);
