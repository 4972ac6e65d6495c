#pragma once

#include <QString>

// Replace layout tokens such as "##12" or "!#5..." with the texts they stand for.
QString translateAString(const QString &text, quint32 table);
QString translateADialogString(const QString &text);
